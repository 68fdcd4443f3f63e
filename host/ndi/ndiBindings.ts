import type { SinkAudioBlock } from '../audio/ndiAudioWire.ts'
import { usesMemoryDevices } from '../automation/memoryDevices.ts'
import type { Launch } from '../launch.ts'

export interface NdiPicture {
  xres: number
  yres: number
  fourCC: number
  lineStrideBytes: number
  data: Uint8Array
}
export interface NdiVideoFrame extends NdiPicture {
  frameRateN: number
  frameRateD: number
  pictureAspectRatio: number
}
export interface NdiAddress {
  name: string
  urlAddress: string
}

/** All that the program asks of NDI. What is destroyed first lets its calls that are under way end. */
export interface NdiBindings {
  /** The bytes of a frame are free again when its promise has settled. */
  createSender(name: string): Promise<{
    video(frame: NdiVideoFrame): Promise<unknown>
    audio: (block: SinkAudioBlock) => Promise<unknown>
    destroy(): Promise<void>
  }>
  /** Finds the sources of this machine too. */
  createFinder(): Promise<{ sources(): NdiAddress[]; destroy(): void }>
  /** Delivers UYVY, and BGRA for pictures with alpha. `video` fails when none came in time. */
  createReceiver(
    source: NdiAddress,
    name: string,
  ): Promise<{ video(timeoutMs: number): Promise<NdiPicture>; destroy(): Promise<void> }>
}
export type LoadNdi = () => Promise<NdiBindings>

let loading: Promise<NdiBindings> | null = null
/** On first use. After a failure it is tried again: the runtime may have been installed meanwhile. */
export function loadNdi(launch: Pick<Launch, 'isTest'>): Promise<NdiBindings> {
  loading ??= usesMemoryDevices(launch)
    ? import('./memoryNdi.ts').then(({ memoryNdi }) => memoryNdi)
    : import('./ndiRuntime.ts').then(({ openNdiRuntime }) => openNdiRuntime())
  loading.catch(() => (loading = null))
  return loading
}

const ownSenders = new Map<string, number>()
export const registerLocalNdiSender = (name: string): void => void ownSenders.set(name, (ownSenders.get(name) ?? 0) + 1)
export function unregisterLocalNdiSender(name: string): void {
  const left = (ownSenders.get(name) ?? 0) - 1
  if (left > 0) ownSenders.set(name, left)
  else ownSenders.delete(name)
}
/** "STUDIO-PC (Slides)" is sent by "Slides". */
export const senderNameOf = (sourceName: string): string => (/\((.*)\)/s.exec(sourceName)?.[1] ?? sourceName).trim()
export const isOwnNdiSource = (sourceName: string): boolean => ownSenders.has(senderNameOf(sourceName))
