import type { ChannelPair } from '../../../bridge/audioPlans.ts'

export const slideMediaSourceId = 'slide-media'
export const gameAudioSourceId = 'game-audio'
export const monitorSinkId = 'program-monitor'
export const guestPreviewSinkId = 'guest-preview'
/** With a device's id behind it: a further pair of the mix, played out of that device. */
export const auxDevicePrefix = 'aux-device:'
export const inputDeviceSourceId = (deviceId: string): string => `input:${deviceId}`

export const mixChannelCountOptions = [2, 4, 6, 8, 16]
/** Of every output and of the monitor. */
export const outputChannelCount = 2

export interface DestinationAudioRoute {
  destinationId: string
  audioSourceIds: string[]
  audioMuted: boolean
  audioGain: number
  /** Null: that of the Program monitor. */
  audioSinkDeviceId: string | null
  channelMap?: Record<string, ChannelPair[]>
}
export interface AudioInputDevice {
  deviceId: string
  label: string
  channelCount: number
  narration?: boolean
}
export interface AudioRoutes {
  routes: DestinationAudioRoute[]
  inputDevices: AudioInputDevice[]
  mixChannelCount: number
  sourceToMix: Record<string, ChannelPair[]>
  outputFromMix: Record<string, ChannelPair[]>
}
export interface AudioDestination {
  id: string
  kind: string
}

const wireKinds = ['ndi', 'decklink', 'rtmp', 'record']
/** "device": heard in the room. "wire": it leaves inside the output's signal. */
export const destinationAudioSupport = (kind: string): 'device' | 'wire' | 'unsupported' =>
  kind === 'popout' || kind === 'native-display' ? 'device' : wireKinds.includes(kind) ? 'wire' : 'unsupported'

/** One channel goes to both sides; several go to their own numbers, as far as there are any. */
export function defaultPairs(fromCount: number, toCount: number): ChannelPair[] {
  const count = Math.min(fromCount === 1 ? 2 : fromCount, toCount)
  return Array.from({ length: count }, (_, channel) => [fromCount === 1 ? 0 : channel, channel])
}
export const defaultMixAssignment = ({ mixChannelCount }: AudioRoutes, channelCount = 2): ChannelPair[] =>
  defaultPairs(channelCount, mixChannelCount)
export const sourceMixPairs = (registry: AudioRoutes, sourceId: string, channelCount = 2): ChannelPair[] =>
  registry.sourceToMix[sourceId] ?? defaultMixAssignment(registry, channelCount)
export const outputMixPairs = (registry: AudioRoutes, sinkId: string): ChannelPair[] =>
  registry.outputFromMix[sinkId] ?? defaultPairs(registry.mixChannelCount, outputChannelCount)

/** A new recording or stream has the microphones. A new screen has not: it would howl in the room. */
export function defaultDestinationRoute(
  { id, kind }: AudioDestination,
  inputs: AudioInputDevice[] = [],
): DestinationAudioRoute {
  const carried = destinationAudioSupport(kind) === 'wire' ? inputs : []
  const audioSourceIds = [slideMediaSourceId, ...carried.map(({ deviceId }) => inputDeviceSourceId(deviceId))]
  return { destinationId: id, audioSourceIds, audioMuted: false, audioGain: 1, audioSinkDeviceId: null }
}
export const routeOf = ({ routes, inputDevices }: AudioRoutes, destination: AudioDestination): DestinationAudioRoute =>
  routes.find(({ destinationId }) => destinationId === destination.id) ??
  defaultDestinationRoute(destination, inputDevices)

export const narrationInputOf = ({ inputDevices }: AudioRoutes): AudioInputDevice | undefined =>
  inputDevices.find(({ narration }) => narration) ?? inputDevices[0]

const isRecord = (value: unknown): value is Record<string, unknown> =>
  !!value && typeof value === 'object' && !Array.isArray(value)
/** The browser makes no node with more channels. */
const isChannel = (value: unknown) => Number.isInteger(value) && (value as number) >= 0 && (value as number) < 32
const isPair = (value: unknown) => Array.isArray(value) && value.length === 2 && value.every(isChannel)
const isPairMap = (value: unknown): value is Record<string, ChannelPair[]> =>
  isRecord(value) && Object.values(value).every((pairs) => Array.isArray(pairs) && pairs.every(isPair))

export function isDestinationAudioRoute(value: unknown): value is DestinationAudioRoute {
  if (!isRecord(value)) return false
  const {
    destinationId,
    audioSourceIds: ids,
    audioMuted,
    audioGain,
    audioSinkDeviceId: deviceId,
    channelMap = {},
  } = value
  const hasSources = Array.isArray(ids) && ids.every((id) => typeof id === 'string')
  const hasLevel = typeof audioMuted === 'boolean' && Number.isFinite(audioGain)
  const hasDevice = deviceId === null || typeof deviceId === 'string'
  return (
    typeof destinationId === 'string' &&
    destinationId !== '' &&
    hasSources &&
    hasLevel &&
    hasDevice &&
    isPairMap(channelMap)
  )
}
const isInputDevice = (value: unknown): value is AudioInputDevice =>
  isRecord(value) &&
  typeof value['deviceId'] === 'string' &&
  typeof value['label'] === 'string' &&
  Number(value['channelCount']) >= 1

/** Keeps of what was stored all that is sound. */
export function readAudioRoutes(stored: unknown): AudioRoutes {
  const { routes, inputDevices, mixChannelCount, sourceToMix, outputFromMix } = isRecord(stored) ? stored : {}
  return {
    routes: Array.isArray(routes) ? routes.filter(isDestinationAudioRoute) : [],
    inputDevices: Array.isArray(inputDevices) ? inputDevices.filter(isInputDevice) : [],
    mixChannelCount: mixChannelCountOptions.find((count) => count === mixChannelCount) ?? 2,
    sourceToMix: isPairMap(sourceToMix) ? sourceToMix : {},
    outputFromMix: isPairMap(outputFromMix) ? outputFromMix : {},
  }
}
