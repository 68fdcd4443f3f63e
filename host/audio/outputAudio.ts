import type { AudioPlanPayload, AudioWireBlock, AudioWireStats } from '../../bridge/audioPlans.ts'
import { desktopApi } from '../../bridge/contract.ts'
import { publishForAutomation } from '../automation/publish.ts'
import type { Host } from '../host.ts'
import { broadcastToAllWindows, sendIfAlive } from '../ipc/router.ts'
import type { Bindings } from '../orvane/bindings.ts'
import { captureOfWindow } from '../orvane/renderWindows.ts'
import { NdiAudioWire, type SendAudio } from './ndiAudioWire.ts'
import { wireSinkGain } from './sinkGain.ts'

const api = desktopApi.orvanePopout
const AUDIO_WIRE_STATS_MS = 100
/** The browser hands its blocks over in bunches, 40 ms apart and further on a busy machine. Who isn't waited for is cut up. */
const patience = { waitMs: 160, depth: 25 }

const recordOr = <Value extends object>(value: Value | undefined, otherwise: Value): Value =>
  value && typeof value === 'object' && !Array.isArray(value) ? value : otherwise
const withDefaults = (posted: Partial<AudioPlanPayload> = {}): AudioPlanPayload => ({
  plans: recordOr(posted.plans, {}),
  guests: recordOr(posted.guests, {}),
  devices: recordOr(posted.devices, { monitorDeviceId: null, previewDeviceId: null }),
  mixChannelCount: typeof posted.mixChannelCount === 'number' ? posted.mixChannelCount : 2,
  sourceToMix: recordOr(posted.sourceToMix, {}),
  mixChannelMutes: Array.isArray(posted.mixChannelMutes) ? posted.mixChannelMutes : [],
})

const wires = new Map<string, { wire: NdiAudioWire; gain: () => number }>()
export const openWireOf = (destinationId: string) => wires.get(destinationId)
const hasOpenNdiAudioWires = () => wires.size > 0
const pushNdiAudioBlock = (block: AudioWireBlock) => wires.get(block.destinationId)?.wire.push(block)
function reportNdiAudioUnavailable(destinationId: string, reason: string | null): void {
  const open = wires.get(destinationId)
  if (open) open.wire.unavailable = reason || null
}

/** Keeps the editor's routing for every window, and mixes what they play for each output. */
export function registerOutputAudio({ shell, router, mainWindow, launch }: Host, bindings: Pick<Bindings, 'get'>) {
  let posted = withDefaults()
  let statsTimer: NodeJS.Timeout | undefined

  const annotatedAudioPlans = () =>
    Object.fromEntries(
      Object.entries(posted.plans).map(([id, plan]) => [id, { ...plan, windowKey: bindings.get(id)?.key ?? null }]),
    )
  const audioPlanPayload = (): AudioPlanPayload => ({ ...posted, plans: annotatedAudioPlans() })
  const broadcastAudioPlans = (): void => broadcastToAllWindows(shell, api.onAudioPlans, audioPlanPayload())
  const readNdiAudioStats = (): Record<string, AudioWireStats> =>
    Object.fromEntries(Array.from(wires, ([id, { wire }]) => [id, wire.readStats()]))

  router.handle(api.postAudioPlans, (_from, payload) => {
    posted = withDefaults(recordOr(payload, withDefaults()))
    broadcastAudioPlans()
    return { ok: true as const }
  })
  router.handle(api.requestAudioPlans, audioPlanPayload)
  router.listen(api.sendAudioBlock, ({ win }, block) => {
    if (!(block?.data instanceof Uint8Array)) return
    if (!captureOfWindow(win)) return pushNdiAudioBlock(block)
    // While one window takes over from another, both play the clip. The one that paints is heard, as one producer.
    if (bindings.get(block.destinationId)?.handle.win === win) pushNdiAudioBlock({ ...block, producerId: 'slides' })
  })
  router.listen(api.reportAudioUnavailable, (_from, id, reason) => reportNdiAudioUnavailable(id, reason))
  publishForAutomation(launch, {
    __heskE2EAudioWire: { getStats: readNdiAudioStats },
    __heskE2EAudioPlans: { getPlans: audioPlanPayload, wireGain: (id: string) => wireSinkGain(posted.plans[id]) },
  })

  return {
    broadcastAudioPlans,
    openNdiAudioWire(destinationId: string, sendAudio: SendAudio): void {
      const gain = () => wireSinkGain(posted.plans[destinationId])
      wires.set(destinationId, { wire: new NdiAudioWire(sendAudio, { ...patience, gain }), gain })
      const report = () => sendIfAlive(mainWindow(), api.onAudioWireStats, readNdiAudioStats())
      statsTimer ??= setInterval(report, AUDIO_WIRE_STATS_MS).unref()
    },
    closeNdiAudioWire(destinationId: string): void {
      wires.get(destinationId)?.wire.dispose()
      wires.delete(destinationId)
      if (hasOpenNdiAudioWires()) return
      clearInterval(statsTimer)
      statsTimer = undefined
    },
  }
}
export type OutputAudio = ReturnType<typeof registerOutputAudio>
