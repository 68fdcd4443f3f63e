import type {
  AudioDevices,
  AudioSinkPlan,
  GuestAudioGate,
  MixFields,
  WindowAudioPlan,
} from '../../../bridge/audioPlans.ts'
import {
  auxDevicePrefix,
  destinationAudioSupport,
  gameAudioSourceId,
  guestPreviewSinkId,
  inputDeviceSourceId,
  monitorSinkId,
  outputMixPairs,
  routeOf,
  slideMediaSourceId,
  sourceMixPairs,
  type AudioDestination,
  type AudioRoutes,
} from './audioRoutes.ts'

export interface AudioRoutingInputs {
  destinations: readonly (AudioDestination & { status: string })[]
  registry: AudioRoutes
  monitorDeviceId: string | null
  /** A crowd game's sound is live. */
  gameAudio?: boolean
}

export function buildDestinationAudioPlan(
  inputs: AudioRoutingInputs,
  destination: AudioDestination,
): AudioSinkPlan | null {
  const support = destinationAudioSupport(destination.kind)
  if (support === 'unsupported') return null
  const route = routeOf(inputs.registry, destination)
  return {
    id: destination.id,
    sourceIds: [...route.audioSourceIds],
    gain: route.audioMuted ? 0 : route.audioGain,
    deviceId: route.audioSinkDeviceId ?? inputs.monitorDeviceId,
    roomAudible: support === 'device',
    ...(route.channelMap && { channelMaps: route.channelMap }),
    outputFromMix: outputMixPairs(inputs.registry, destination.id),
  }
}
/** Only of outputs that are on: one that is off must not play a microphone into the room. */
export const buildDestinationAudioPlans = (inputs: AudioRoutingInputs): AudioSinkPlan[] =>
  inputs.destinations
    .filter(({ status }) => status === 'armed' || status === 'arming')
    .flatMap((destination) => buildDestinationAudioPlan(inputs, destination) ?? [])

/** Of every source, whoever hears it: the console's meters show the whole mix. */
export function buildMixFields({ registry, gameAudio }: AudioRoutingInputs, sourceIds: readonly string[]): MixFields {
  const sourceToMix = Object.fromEntries(sourceIds.map((id) => [id, sourceMixPairs(registry, id)]))
  if (gameAudio) sourceToMix[gameAudioSourceId] = sourceMixPairs(registry, slideMediaSourceId)
  return { mixChannelCount: registry.mixChannelCount, sourceToMix }
}

/** Plays out of one device what an earlier output plays out of it already. */
export const isEchoOf = (earlier: AudioSinkPlan, plan: AudioSinkPlan): boolean =>
  earlier.roomAudible &&
  plan.roomAudible &&
  earlier.gain > 0 &&
  earlier.deviceId === plan.deviceId &&
  JSON.stringify(earlier.outputFromMix) === JSON.stringify(plan.outputFromMix)

/** The plans that carry any of these sources, with those alone, and each of them once for a device. */
function narrowed(plans: AudioSinkPlan[], wanted: readonly string[]): AudioSinkPlan[] {
  return plans.flatMap((plan, at) => {
    const earlier = plans.slice(0, at).filter((other) => isEchoOf(other, plan))
    const isOwn = (id: string) => wanted.includes(id) && !earlier.some(({ sourceIds }) => sourceIds.includes(id))
    const sourceIds = plan.sourceIds.filter(isOwn)
    const channelMaps = Object.fromEntries(
      Object.entries(plan.channelMaps ?? {}).filter(([id]) => sourceIds.includes(id)),
    )
    return sourceIds.length ? [{ ...plan, sourceIds, channelMaps }] : []
  })
}

/** A game sounds wherever the slides do. */
export function buildGameAudioSinks(inputs: AudioRoutingInputs): AudioSinkPlan[] {
  const heard = buildDestinationAudioPlans(inputs).filter(({ roomAudible, gain }) => !roomAudible || gain > 0)
  return narrowed(heard, [slideMediaSourceId]).flatMap(({ channelMaps, ...plan }) => {
    const map = channelMaps?.[slideMediaSourceId]
    const id = plan.roomAudible ? `${gameAudioSourceId}@${plan.id}` : plan.id
    const own = {
      ...plan,
      id,
      sourceIds: [gameAudioSourceId],
      ...(map && { channelMaps: { [gameAudioSourceId]: map } }),
    }
    return map?.length === 0 ? [] : [own]
  })
}

function mergeById(sinks: AudioSinkPlan[]): AudioSinkPlan[] {
  const merged = new Map<string, AudioSinkPlan>()
  for (const sink of sinks) {
    const { sourceIds = [], channelMaps } = merged.get(sink.id) ?? {}
    const maps = { ...channelMaps, ...sink.channelMaps }
    merged.set(sink.id, { ...sink, sourceIds: [...sourceIds, ...sink.sourceIds], channelMaps: maps })
  }
  return Array.from(merged.values())
}

/** The editor's own: the operator hears what the room doesn't, and its inputs go to the outputs that carry them. */
export function buildMonitorAudioSinkPlan(
  inputs: AudioRoutingInputs,
  allSourceIds: readonly string[],
): WindowAudioPlan {
  const { registry, monitorDeviceId, gameAudio } = inputs
  const plans = buildDestinationAudioPlans(inputs)
  const inRoom = plans.flatMap(({ roomAudible, sourceIds }) => (roomAudible ? sourceIds : []))
  const monitored = allSourceIds.filter((id) => !inRoom.includes(id))
  const game = gameAudio && !inRoom.includes(slideMediaSourceId) ? [gameAudioSourceId] : []
  const speaker = (id: string, deviceId: string | null, sourceIds: string[]): AudioSinkPlan => {
    return { id, deviceId, sourceIds, gain: 1, roomAudible: true, outputFromMix: outputMixPairs(registry, id) }
  }
  const auxKeys = Object.keys(registry.outputFromMix).filter(
    (key) => key.startsWith(auxDevicePrefix) && key !== auxDevicePrefix,
  )
  const local = registry.inputDevices.map(({ deviceId }) => inputDeviceSourceId(deviceId))
  return {
    ...buildMixFields(inputs, allSourceIds),
    sinks: [
      speaker(monitorSinkId, monitorDeviceId, [...monitored, ...game]),
      ...auxKeys.map((key) => speaker(key, key.slice(auxDevicePrefix.length), monitored)),
      ...mergeById([...(gameAudio ? buildGameAudioSinks(inputs) : []), ...narrowed(plans, local)]),
    ],
  }
}

/** That of a guest's window. Who waits to be admitted is heard by the operator at most. */
export function buildGuestAudioSinkPlan(
  plans: AudioSinkPlan[],
  sourceId: string,
  { previewDeviceId }: AudioDevices,
  gate: GuestAudioGate = { preview: false, admitted: false },
  mix?: MixFields,
): WindowAudioPlan {
  const pairs = mix?.sourceToMix[sourceId]
  const fields = pairs && { ...mix, sourceToMix: { [sourceId]: pairs } }
  const preview = {
    id: guestPreviewSinkId,
    sourceIds: [sourceId],
    gain: 1,
    deviceId: previewDeviceId,
    roomAudible: true,
  }
  const previews = gate.preview && previewDeviceId ? [preview] : []
  const carrying = gate.admitted ? narrowed(plans, [sourceId]) : []
  const inRoom = carrying.filter(({ roomAudible }) => roomAudible)
  return {
    ...fields,
    sinks: [...(inRoom.length ? inRoom : previews), ...carrying.filter(({ roomAudible }) => !roomAudible)],
  }
}
