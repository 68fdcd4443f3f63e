import type { AudioPlanPayload, AudioWireStats } from '../../../../bridge/audioPlans.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { audioEngine } from '../../../services/audio/AudioEngine.ts'
import { syncInputCaptures } from '../../../services/audio/audioInputs.ts'
import {
  buildDestinationAudioPlans,
  buildMixFields,
  buildMonitorAudioSinkPlan,
} from '../../../services/audio/audioPlanBuilders.ts'
import { configurePageSound } from '../../../services/audio/pageSound.ts'
import { consolePorts } from '../ports.ts'
import { listAudioSources, passingSound } from './audioSources.ts'

/** An output counts as sounding for so long after its last sound: speech has pauses. */
const flowingMs = 3000
/** The host reports ten times a second, and not at all without a wire. */
const staleMs = 1000
/** Without the host's word on muted channels, the outputs get their sound after so long, with none muted. */
const mutesWaitMs = 1000

type OutputsApi = NonNullable<typeof globalThis.desktopAPI>['orvanePopout']

let wires = { at: 0, stats: {} as Record<string, AudioWireStats> }
const soundedAt = new Map<string, number>()
export const wireStatsOf = (destinationId: string): AudioWireStats | undefined =>
  Date.now() - wires.at < staleMs ? wires.stats[destinationId] : undefined

function readRouting() {
  const {
    ovcWorkspace,
    audioRoutes: registry,
    audioMonitorDeviceId: monitorDeviceId,
    guestPreviewDeviceId,
  } = useEditorStore.getState()
  const { guests, gameAudio } = passingSound()
  const inputs = { destinations: ovcWorkspace?.destinations ?? [], registry, monitorDeviceId, gameAudio }
  const sourceIds = listAudioSources(registry, guests).map(({ id }) => id)
  const payload: AudioPlanPayload = {
    plans: Object.fromEntries(buildDestinationAudioPlans(inputs).map((plan) => [plan.id, plan])),
    guests: Object.fromEntries(guests.map(({ id, gate }) => [id, gate])),
    devices: { monitorDeviceId, previewDeviceId: guestPreviewDeviceId },
    ...buildMixFields(inputs, sourceIds),
    mixChannelMutes: Array.from({ length: registry.mixChannelCount }, (_, at) => audioEngine.mixChannelMuted(at)),
  }
  return { own: buildMonitorAudioSinkPlan(inputs, sourceIds), payload, inputDevices: registry.inputDevices }
}

let tellRouting = () => {}
/** In every window: most of what the room hears plays in those of the outputs. */
export function muteMixChannel(channel: number, isMuted: boolean): void {
  audioEngine.setMixChannelMuted(channel, isMuted)
  tellRouting()
}

/** What was muted stays so when this page is loaded anew, as after a crash. */
async function takeUpMutes(outputs: OutputsApi): Promise<void> {
  const { mixChannelMutes = [] } = await outputs.requestAudioPlans()
  for (const [channel, isMuted] of mixChannelMutes.entries()) if (isMuted) audioEngine.setMixChannelMuted(channel, true)
}

/** Plays this window's share of the routing. The editor that drives the outputs also tells all others theirs. */
export async function startEditorSound({ drivesOutputs }: { drivesOutputs: boolean }): Promise<void> {
  if (!audioEngine.available) return
  const outputs = drivesOutputs ? globalThis.desktopAPI?.orvanePopout : undefined
  const takingUpMutes =
    outputs &&
    takeUpMutes(outputs).catch((error: unknown) => console.error('[audio] No muted channels were found:', error))
  if (takingUpMutes) await Promise.race([takingUpMutes, new Promise((resolve) => setTimeout(resolve, mutesWaitMs))])
  let digest = ''
  const follow = () => {
    const routing = readRouting()
    if (digest === (digest = JSON.stringify(routing))) return
    if (drivesOutputs) syncInputCaptures(routing.inputDevices)
    configurePageSound(routing.own)
    outputs?.postAudioPlans(routing.payload).catch((error: unknown) => {
      digest = ''
      console.error('[audio] The routing did not reach the outputs:', error)
    })
  }
  const fields = ['ovcWorkspace', 'audioRoutes', 'audioMonitorDeviceId', 'guestPreviewDeviceId'] as const
  useEditorStore.subscribe((state, before) => fields.some((field) => state[field] !== before[field]) && follow())
  passingSound.subscribe(follow)
  tellRouting = follow
  follow()
  void takingUpMutes?.then(follow)

  outputs?.onAudioWireStats((stats) => {
    wires = { at: Date.now(), stats }
    for (const [id, { audioPeakDbfs }] of Object.entries(stats))
      if (audioPeakDbfs > -Infinity) soundedAt.set(id, wires.at)
  })
  consolePorts.outputs.isAudioFlowing = (id) => Date.now() - (soundedAt.get(id) ?? 0) < flowingMs
}
