import type { ChannelPair } from '../../../bridge/audioPlans.ts'
import { readLocal, writeLocal } from '../../services/app/localValues.ts'
import {
  defaultMixAssignment,
  destinationAudioSupport,
  inputDeviceSourceId,
  mixChannelCountOptions,
  readAudioRoutes,
  routeOf,
  type AudioInputDevice,
  type AudioRoutes,
  type DestinationAudioRoute,
} from '../../services/audio/audioRoutes.ts'
import type { EditorGet, EditorSet, SliceCreator } from './state.ts'

interface RouteActions {
  audioSetDestinationSource(destinationId: string, sourceId: string, isOn: boolean): void
  audioSetDestinationSources(destinationId: string, sourceIds: readonly string[]): void
  audioSetDestinationMuted(destinationId: string, isMuted: boolean): void
  audioSetDestinationGain(destinationId: string, gain: number): void
  audioSetDestinationSinkDevice(destinationId: string, deviceId: string | null): void
  audioSetChannelMap(destinationId: string, sourceId: string, pairs: ChannelPair[]): void
  /** By every output that can carry sound. */
  audioEnsureSourceCarried(sourceId: string): void
}
interface MixActions {
  audioSetMixChannelCount(count: number): void
  audioSetSourceMixPairs(sourceId: string, pairs: ChannelPair[]): void
  audioSetOutputMixPairs(sinkId: string, pairs: ChannelPair[]): void
  audioRemoveOutputMixPairs(sinkId: string): void
  audioEnsureSourceMixAssignment(sourceId: string, channelCount?: number): void
  audioForgetSource(sourceId: string): void
}
/** Who hears what. It names devices, so it belongs to this computer and to no workspace. */
export interface AudioSlice extends RouteActions, MixActions {
  audioRoutes: AudioRoutes
  /** Null is the system's default. */
  audioMonitorDeviceId: string | null
  guestPreviewDeviceId: string | null
  audioAddInputDevice(device: AudioInputDevice): void
  audioRemoveInputDevice(deviceId: string): void
  audioSetNarrationInputDevice(deviceId: string): void
  audioSetMonitorDevice(deviceId: string | null): void
  audioSetGuestPreviewDevice(deviceId: string | null): void
}

const keys = {
  routes: 'hesk.audio.routes',
  monitor: 'hesk.audio.monitorDevice',
  preview: 'hesk.audio.guestPreviewDevice',
}
const readDevice = (key: string) => [readLocal<unknown>(key)].find((id) => typeof id === 'string') ?? null

type Change = (patch: Partial<AudioRoutes>) => void
const changing =
  (set: EditorSet, get: EditorGet): Change =>
  (patch) => {
    const audioRoutes = { ...get().audioRoutes, ...patch }
    writeLocal(keys.routes, audioRoutes)
    set({ audioRoutes })
  }

function routeActions(get: EditorGet, change: Change): RouteActions {
  const destinations = () => get().ovcWorkspace?.destinations ?? []
  const read = (id: string) =>
    routeOf(get().audioRoutes, destinations().find((one) => one.id === id) ?? { id, kind: 'popout' })
  const write = (id: string, patch: Partial<DestinationAudioRoute>) => {
    const others = get().audioRoutes.routes.filter(({ destinationId }) => destinationId !== id)
    change({ routes: [...others, { ...read(id), ...patch }] })
  }
  return {
    audioSetDestinationSource(id, sourceId, isOn) {
      const sources = new Set(read(id).audioSourceIds)
      sources[isOn ? 'add' : 'delete'](sourceId)
      write(id, { audioSourceIds: [...sources] })
    },
    audioSetDestinationSources: (id, sourceIds) => write(id, { audioSourceIds: [...sourceIds] }),
    audioSetDestinationMuted: (id, audioMuted) => write(id, { audioMuted }),
    audioSetDestinationGain: (id, gain) =>
      write(id, Number.isFinite(gain) ? { audioGain: Math.min(1, Math.max(0, gain)) } : {}),
    audioSetDestinationSinkDevice: (id, audioSinkDeviceId) => write(id, { audioSinkDeviceId }),
    audioSetChannelMap: (id, sourceId, pairs) =>
      write(id, { channelMap: { ...read(id).channelMap, [sourceId]: pairs } }),
    audioEnsureSourceCarried(sourceId) {
      for (const { id, kind } of destinations())
        if (destinationAudioSupport(kind) !== 'unsupported') get().audioSetDestinationSource(id, sourceId, true)
    },
  }
}

function mixActions(get: EditorGet, change: Change): MixActions {
  return {
    audioSetMixChannelCount(mixChannelCount) {
      if (mixChannelCountOptions.includes(mixChannelCount)) change({ mixChannelCount })
    },
    audioSetSourceMixPairs: (id, pairs) => change({ sourceToMix: { ...get().audioRoutes.sourceToMix, [id]: pairs } }),
    audioSetOutputMixPairs: (id, pairs) =>
      change({ outputFromMix: { ...get().audioRoutes.outputFromMix, [id]: pairs } }),
    audioRemoveOutputMixPairs(id) {
      const { [id]: removed, ...outputFromMix } = get().audioRoutes.outputFromMix
      if (removed) change({ outputFromMix })
    },
    audioEnsureSourceMixAssignment(id, channelCount = 2) {
      const { audioRoutes } = get()
      if (!audioRoutes.sourceToMix[id])
        get().audioSetSourceMixPairs(id, defaultMixAssignment(audioRoutes, channelCount))
    },
    audioForgetSource(id) {
      const { routes } = get().audioRoutes
      const { [id]: assigned, ...sourceToMix } = get().audioRoutes.sourceToMix
      if (!assigned && !routes.some(({ audioSourceIds }) => audioSourceIds.includes(id))) return
      const without = (route: DestinationAudioRoute) => ({
        ...route,
        audioSourceIds: route.audioSourceIds.filter((one) => one !== id),
      })
      change({ sourceToMix, routes: routes.map(without) })
    },
  }
}

export const createAudioSlice: SliceCreator<AudioSlice> = (set, get) => {
  const change = changing(set, get)
  const inputs = () => get().audioRoutes.inputDevices
  const inputsBut = (id: string) => inputs().filter(({ deviceId }) => deviceId !== id)
  return {
    audioRoutes: readAudioRoutes(readLocal(keys.routes)),
    audioMonitorDeviceId: readDevice(keys.monitor),
    guestPreviewDeviceId: readDevice(keys.preview),
    ...routeActions(get, change),
    ...mixActions(get, change),
    audioAddInputDevice(device) {
      const sourceId = inputDeviceSourceId(device.deviceId)
      change({ inputDevices: [...inputsBut(device.deviceId), device] })
      get().audioEnsureSourceMixAssignment(sourceId, device.channelCount)
      get().audioEnsureSourceCarried(sourceId)
    },
    audioRemoveInputDevice(deviceId) {
      if (inputsBut(deviceId).length === inputs().length) return
      change({ inputDevices: inputsBut(deviceId) })
      get().audioForgetSource(inputDeviceSourceId(deviceId))
    },
    audioSetNarrationInputDevice: (id) =>
      change({ inputDevices: inputs().map((one) => ({ ...one, narration: one.deviceId === id })) }),
    audioSetMonitorDevice(audioMonitorDeviceId) {
      writeLocal(keys.monitor, audioMonitorDeviceId)
      set({ audioMonitorDeviceId })
    },
    audioSetGuestPreviewDevice(guestPreviewDeviceId) {
      writeLocal(keys.preview, guestPreviewDeviceId)
      set({ guestPreviewDeviceId })
    },
  }
}
