import type { SinkOpenResult } from '../../bridge/areas/outputs.ts'
import { DeviceProbe, publishMemoryDevice } from '../automation/memoryDevices.ts'
import { cameraName, idleStatus, type ExtensionStatus, type VirtualcamBridge } from './virtualcamAddon.ts'

/** A camera extension that waits for a test to approve it. */
export class MemoryCamera implements VirtualcamBridge {
  readonly probe = new DeviceProbe()
  state = 'not-installed'
  private isOpen = false

  constructor() {
    publishMemoryDevice('camera', this)
  }
  approve = (): void => void (this.state = 'activated')
  activateExtension = (): void => void (this.state = 'awaiting-approval')
  deactivateExtension = (): void => void (this.state = 'not-installed')
  closeSink = (): void => void (this.isOpen = false)

  openSink(): SinkOpenResult {
    const alreadyOpen = this.isOpen
    this.isOpen = this.state === 'activated'
    if (this.isOpen) return { ok: true, alreadyOpen, reason: '', message: '', streamName: cameraName }
    return { ok: false, reason: 'no-device', message: 'The camera is not switched on.', streamName: '' }
  }
  enqueueFrame(bgra: Uint8Array, width: number, height: number): boolean {
    if (this.isOpen) this.probe.notePicture(bgra, width, height)
    return this.isOpen
  }
  extensionStatus(): ExtensionStatus {
    const { state, isOpen: sinkOpen, probe } = this
    const feeding = sinkOpen && probe.frames > 0
    const fed = { feeding, sinkOpen, framesEnqueued: probe.frames, lastFrameAgeMs: feeding ? 0 : -1 }
    return { ...idleStatus, ...fed, state, deviceAvailable: state === 'activated' }
  }
}
