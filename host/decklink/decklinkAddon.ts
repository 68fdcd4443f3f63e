import type { DecklinkDevice } from '../../bridge/areas/outputs.ts'
import { usesMemoryDevices } from '../automation/memoryDevices.ts'
import type { Launch } from '../launch.ts'
import { loadNativeModule } from '../orvane/nativeModule.ts'
import type { SurfaceReader } from '../orvane/windowCapture.ts'
import type { NativeTimeline } from './timeline/records.ts'

type Soon<Value> = Value | Promise<Value>
export interface OpenedOutput {
  id: number
  width: number
  height: number
  frameDuration: number
  timeScale: number
}
export interface CardStats {
  dropped: number
  repeated: number
  late: number
  scheduleFailures: number
  buffered: number
  completed?: number
  audioBuffered?: number
  audioUnderruns?: number
  audioShed?: number
}

/** What a card is asked. Whatever it refuses, it throws; its callbacks run on the host's event loop. */
export interface DecklinkBridge {
  listDevices(): Soon<Omit<DecklinkDevice, 'modes'>[]>
  listSupportedModes(index: number): Soon<DecklinkDevice['modes']>
  openOutput(wanted: { persistentId: string; displayMode: string }): Soon<OpenedOutput>
  enableExternalKey(id: number, level: number): void
  closeOutput(id: number): Soon<void>
  setFrameTick(id: number, tick: () => void): void
  /** Answers how many frames wait. */
  scheduleFrame(id: number, bgra: Uint8Array): number
  startScheduledPlayback(id: number): void
  outputStats(id: number): CardStats
  scheduleFrameFromIOSurface?(id: number, surface: unknown, token: number, rowOffset: number): void
  /** The card no longer needs the surface of that token. */
  setFrameDone?(id: number, done: (token: number) => void): void
  enableAudio?(id: number): void
  scheduleAudio?(id: number, planar: Uint8Array, channels: number, samples: number): void
  getFrameTimeline?(id: number): NativeTimeline
  ioSurfaceRead?: SurfaceReader
}

async function findBridge(launch: Pick<Launch, 'isTest'>): Promise<DecklinkBridge> {
  if (usesMemoryDevices(launch)) return new (await import('./memoryCard.ts')).MemoryCard()
  try {
    return loadNativeModule<DecklinkBridge>('DeckLink', 'native/decklink', 'decklink')
  } catch (error) {
    const overFfmpeg = await (await import('./ffmpegCard.ts')).findFfmpegCard()
    if (overFfmpeg) return overFfmpeg
    throw error
  }
}

export function createDecklinkLoader(launch: Pick<Launch, 'isTest'>) {
  let loading: Promise<DecklinkBridge> | null = null
  let loaded: DecklinkBridge | null = null
  return {
    loadDecklink(this: void): Promise<DecklinkBridge> {
      loading ??= findBridge(launch)
      loading.then(
        (bridge) => (loaded = bridge),
        () => (loading = null),
      )
      return loading
    },
    resolveSurfaceReader: (): SurfaceReader | null => loaded?.ioSurfaceRead?.bind(loaded) ?? null,
  }
}
