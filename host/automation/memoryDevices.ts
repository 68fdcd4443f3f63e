import type { Launch } from '../launch.ts'

/** A test asks for a network, a card and a camera that exist only in the host's memory. */
export const usesMemoryDevices = ({ isTest }: Pick<Launch, 'isTest'>): boolean =>
  isTest && process.env.HESK_TEST_DEVICES === '1'

/** The driver finds it under `__heskE2EDevices`. */
export function publishMemoryDevice(name: 'ndi' | 'card' | 'camera', device: object): void {
  const global = globalThis as { __heskE2EDevices?: object }
  global.__heskE2EDevices = { ...global.__heskE2EDevices, [name]: device }
}

/** What a driver can ask of the last picture and of all sound that such a device got. */
export class DeviceProbe {
  frames = 0
  peak = 0
  private picture = { width: 0, height: 0, bgra: new Uint8Array() }

  notePicture(bgra: Uint8Array, width: number, height: number): void {
    this.frames++
    this.picture = { width, height, bgra: Uint8Array.from(bgra) }
  }
  noteSound(data: Uint8Array): void {
    for (const sample of new Float32Array(Uint8Array.from(data).buffer))
      this.peak = Math.max(this.peak, Math.abs(sample))
  }
  /** Red, green, blue and alpha at these shares of the width and the height. */
  pixel(x: number, y: number): number[] {
    const { width, height, bgra } = this.picture
    const at = (Math.floor(y * height) * width + Math.floor(x * width)) * 4
    return [2, 1, 0, 3].map((part) => bgra[at + part] ?? -1)
  }
}
