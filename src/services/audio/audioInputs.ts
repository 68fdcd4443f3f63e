import { audioEngine } from './AudioEngine.ts'
import { inputDeviceSourceId, type AudioInputDevice } from './audioRoutes.ts'

/** What is made for calls ruins music. */
const untouched = { echoCancellation: false, noiseSuppression: false, autoGainControl: false }
/** The browser's own names for whichever device the system has chosen; that one is in the list anyway. */
const standIns = ['default', 'communications']

async function listDevices(kind: MediaDeviceKind): Promise<MediaDeviceInfo[]> {
  const all = (await globalThis.navigator?.mediaDevices?.enumerateDevices().catch(() => [])) ?? []
  const own = all.filter((device) => device.kind === kind && device.deviceId)
  const named = own.filter(({ deviceId }) => !standIns.includes(deviceId))
  return named.length ? named : own
}

export async function listAudioInputDevices(): Promise<AudioInputDevice[]> {
  return (await listDevices('audioinput')).map((device, index) => ({
    deviceId: device.deviceId,
    label: device.label || `Input ${index + 1}`,
    channelCount: (device as InputDeviceInfo).getCapabilities?.().channelCount?.max ?? 1,
  }))
}
export async function listAudioOutputDevices(): Promise<{ deviceId: string; label: string }[]> {
  return (await listDevices('audiooutput')).map(({ deviceId, label }, index) => ({
    deviceId,
    label: label || `Output ${index + 1}`,
  }))
}

/** Itself, or the only one that has its name now: in another socket a device can get another id. */
export function findInput<Device extends Pick<AudioInputDevice, 'deviceId' | 'label'>>(
  { deviceId, label }: AudioInputDevice,
  present: readonly Device[],
  added: readonly AudioInputDevice[],
): Device | undefined {
  const isIn = (list: readonly { deviceId: string }[], id: string) => list.some((one) => one.deviceId === id)
  const itself = present.find((device) => device.deviceId === deviceId)
  const alike = present.filter((device) => device.label === label && !isIn(added, device.deviceId))
  const missing = added.filter((device) => device.label === label && !isIn(present, device.deviceId))
  return itself ?? (alike.length === 1 && missing.length === 1 ? alike[0] : undefined)
}

/** A device that has just been plugged in, or that another program lets go of, takes a moment. */
const tryAgainMs = 3000
/** Without a stream: reserved, and still being opened. */
const captures = new Map<string, { stream?: MediaStream }>()
let wanted: readonly AudioInputDevice[] = []
let isWatching = false
let trying: ReturnType<typeof setTimeout> | undefined
const failed = new Set<string>()

/** Of those that are there: for all others the browser tells when they come. */
async function tryAgain(): Promise<void> {
  trying = undefined
  const present = await listDevices('audioinput')
  for (const device of wanted) if (findInput(device, present, wanted)) void openInputCapture(device)
}
const tryAgainSoon = (): void => void (trying ??= setTimeout(() => void tryAgain(), tryAgainMs))

function closeInputCapture(deviceId: string): void {
  const { stream } = captures.get(deviceId) ?? {}
  captures.delete(deviceId)
  if (!stream) return
  audioEngine.release(stream)
  for (const track of stream.getTracks()) track.stop()
}

async function openInputCapture(device: AudioInputDevice): Promise<void> {
  const { deviceId, label, channelCount } = device
  if (captures.has(deviceId)) return
  const own: { stream?: MediaStream } = {}
  captures.set(deviceId, own)
  try {
    const exact = findInput(device, await listDevices('audioinput'), wanted)?.deviceId ?? deviceId
    const audio = { deviceId: { exact }, channelCount, ...untouched }
    const stream = await navigator.mediaDevices.getUserMedia({ audio })
    if (captures.get(deviceId) !== own) return stream.getTracks().forEach((track) => track.stop())
    own.stream = stream
    failed.delete(deviceId)
    audioEngine.attachStream(stream, inputDeviceSourceId(deviceId))
    // Unplugged, or its cable is loose: it is opened again when it is back.
    stream.getAudioTracks()[0]?.addEventListener('ended', () => {
      if (captures.get(deviceId) !== own) return
      closeInputCapture(deviceId)
      tryAgainSoon()
    })
  } catch (error) {
    if (captures.get(deviceId) !== own) return
    captures.delete(deviceId)
    if (!failed.has(deviceId)) console.warn(`[audio] The input "${label}" could not be opened:`, error)
    failed.add(deviceId)
    tryAgainSoon()
  }
}

/** Exactly these inputs are open from now on, as far as they are plugged in. */
export function syncInputCaptures(devices: readonly AudioInputDevice[]): void {
  wanted = devices
  for (const deviceId of captures.keys())
    if (!devices.some((one) => one.deviceId === deviceId)) closeInputCapture(deviceId)
  for (const device of devices) void openInputCapture(device)
  if (isWatching || !devices.length) return
  isWatching = true
  navigator.mediaDevices.addEventListener('devicechange', () => syncInputCaptures(wanted))
}
