import type { PermissionStatus } from '../../bridge/areas/account.ts'

const sentences = {
  SCREEN_RECORDING_PERMISSION_STALE:
    'macOS reports permission is granted, but this process has a stale permission cache. Fully quit Hesk Editor and restart.',
  SCREEN_RECORDING_PERMISSION_DENIED:
    'macOS has not granted screen-recording permission. Enable Hesk Editor under Privacy & Security → Screen & System Audio Recording, then fully quit and restart.',
}

/** Pages tell by the code, with which the message begins, whether a new start or the settings help. */
export function codedScreenError(screen: PermissionStatus): Error & { code: keyof typeof sentences } {
  const code: keyof typeof sentences =
    screen === 'granted' ? 'SCREEN_RECORDING_PERMISSION_STALE' : 'SCREEN_RECORDING_PERMISSION_DENIED'
  return Object.assign(new Error(`${code}: ${sentences[code]}`), { code })
}
