import type { SinkOpenResult, VirtualcamStatus } from '../../bridge/areas/outputs.ts'
import { usesMemoryDevices } from '../automation/memoryDevices.ts'
import type { Launch } from '../launch.ts'
import { loadNativeModule } from '../orvane/nativeModule.ts'

export const cameraName = 'Hesk Editor Camera'
export type ExtensionStatus = Omit<VirtualcamStatus, 'available'>

export interface VirtualcamBridge {
  /** Fails softly while the camera is not there yet. */
  openSink(): SinkOpenResult
  closeSink(): void
  /** Answers whether the camera took it. */
  enqueueFrame(bgra: Uint8Array, width: number, height: number): boolean
  extensionStatus(): ExtensionStatus
  /** What comes of these two shows in later statuses. */
  activateExtension(): void
  deactivateExtension(): void
}

export const idleStatus: ExtensionStatus = {
  state: 'unavailable',
  deviceAvailable: false,
  feeding: false,
  sinkOpen: false,
  sinkStreamName: '',
  lastFrameAgeMs: -1,
  enqueueAvgMicros: 0,
  enqueueMaxMicros: 0,
  message: '',
  errorCode: 0,
  unsupportedLocation: false,
  missingEntitlement: false,
  blockedReason: '',
  framesEnqueued: 0,
  framesDropped: 0,
}

async function findBridge(launch: Pick<Launch, 'isTest'>): Promise<VirtualcamBridge> {
  if (usesMemoryDevices(launch)) return new (await import('./memoryCamera.ts')).MemoryCamera()
  if (process.platform === 'linux') return new (await import('./loopbackCamera.ts')).LoopbackCamera()
  if (process.platform !== 'darwin') throw new Error('The virtual camera is macOS only')
  return loadNativeModule<VirtualcamBridge>('virtual-camera', 'native/virtualcam/addon', 'virtualcam')
}

export function createVirtualcamLoader(launch: Pick<Launch, 'isTest'>) {
  let loading: Promise<VirtualcamBridge> | null = null
  let virtualcamLoadFailure: Error | null = null
  function loadVirtualcam(): Promise<VirtualcamBridge> {
    loading ??= findBridge(launch).catch((error: Error) => {
      loading = null
      throw (virtualcamLoadFailure = error)
    })
    return loading
  }
  return {
    loadVirtualcam,
    /** The status is asked for again and again: after one failure it isn't looked for any more. */
    tryLoadVirtualcam: () =>
      virtualcamLoadFailure && !loading ? Promise.reject(virtualcamLoadFailure) : loadVirtualcam(),
  }
}
