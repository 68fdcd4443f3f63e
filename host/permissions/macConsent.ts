import type { PermissionStatus } from '../../bridge/areas/account.ts'
import { runProgram } from '../shell/runProgram.ts'
import type { Win } from '../shell/shell.ts'

export type ConsentKind = 'microphone' | 'camera' | 'screen'
/** What a system answers that lets its user decide what programs may see and hear. */
export interface SystemConsent {
  status(kind: ConsentKind): Promise<PermissionStatus>
  /** Brings up the system's question where it is still open. */
  ask(kind: ConsentKind): Promise<void>
}

const states: PermissionStatus[] = ['not-determined', 'restricted', 'denied', 'granted']
const mediaTypes = { microphone: 'soun', camera: 'vide' }
const screenCall = (name: string) => `ObjC.bindFunction('${name}', ['bool', []]); $.${name}() ? 3 : 2`

async function askSystem(script: string): Promise<PermissionStatus> {
  const { output } = await runProgram('osascript', ['-l', 'JavaScript', '-e', script])
  return states[Number.parseInt(output, 10)] ?? 'unknown'
}

/** Questions about sound and picture are raised by the page: the browser is the program that will use them. */
export const createMacConsent = (mainWindow: () => Win | null): SystemConsent => ({
  status: (kind) =>
    askSystem(
      kind === 'screen'
        ? screenCall('CGPreflightScreenCaptureAccess')
        : `ObjC.import('AVFoundation'); $.AVCaptureDevice.authorizationStatusForMediaType('${mediaTypes[kind]}')`,
    ).catch(() => 'unknown' as const),
  async ask(kind) {
    if (kind === 'screen') {
      await askSystem(screenCall('CGRequestScreenCaptureAccess'))
      return
    }
    const wanted = kind === 'microphone' ? '{ audio: true }' : '{ video: true }'
    await mainWindow()?.run(
      `navigator.mediaDevices.getUserMedia(${wanted}).then((stream) => stream.getTracks().forEach((track) => track.stop()))`,
    )
  },
})
