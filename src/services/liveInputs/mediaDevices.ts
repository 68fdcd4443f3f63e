export interface MediaDevice {
  deviceId: string
  groupId: string
  label: string
}
export interface MediaDeviceList {
  audioInputs: MediaDevice[]
  videoInputs: MediaDevice[]
  /** Devices have no names until access to their kind is granted. */
  audioLabelsAvailable: boolean
  videoLabelsAvailable: boolean
}
type MediaPermission = 'absent' | 'granted' | 'denied'
export type MediaPermissionState = Record<'audio' | 'video', MediaPermission>

export async function enumerateMediaDevices(): Promise<MediaDeviceList> {
  let all: MediaDeviceInfo[] = []
  try {
    all = (await globalThis.navigator?.mediaDevices?.enumerateDevices?.()) ?? []
  } catch (error) {
    console.warn('[devices] enumerateDevices failed', error)
  }
  const ofKind = (wanted: MediaDeviceKind) =>
    all.filter(({ kind }) => kind === wanted).map(({ deviceId, groupId, label }) => ({ deviceId, groupId, label }))
  const [audioInputs, videoInputs] = [ofKind('audioinput'), ofKind('videoinput')]
  return {
    audioInputs,
    videoInputs,
    audioLabelsAvailable: audioInputs.some(({ label }) => label),
    videoLabelsAvailable: videoInputs.some(({ label }) => label),
  }
}

async function ask(kind: 'audio' | 'video', devices: readonly MediaDevice[]): Promise<MediaPermission> {
  if (!devices.length || !navigator.mediaDevices.getUserMedia) return 'absent'
  try {
    for (const track of (await navigator.mediaDevices.getUserMedia({ [kind]: true })).getTracks()) track.stop()
    return 'granted'
  } catch (error) {
    if ((error as Error).name === 'NotFoundError') return 'absent'
    console.warn(`[devices] ${kind === 'audio' ? 'microphone' : 'camera'} permission not granted`, error)
    return 'denied'
  }
}

/** One after the other: the system shows one question at a time. */
export async function probeMediaPermissions(): Promise<MediaPermissionState> {
  const { audioInputs, videoInputs } = await enumerateMediaDevices()
  return { audio: await ask('audio', audioInputs), video: await ask('video', videoInputs) }
}
