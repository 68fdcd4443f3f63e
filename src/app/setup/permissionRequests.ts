import { markLocalNetworkPrimed, readSetupAssistantState } from './setupState.ts'

export type PermissionId = 'microphone' | 'camera' | 'screen' | 'localNetwork'
export type PermissionStatuses = Record<PermissionId, string>

/** Only this run needs it: the next one has the permission, or must be asked again. */
let needsRestart = false
export const isRestartPending = (): boolean => needsRestart

export async function readPermissions(): Promise<PermissionStatuses> {
  const { platform, microphone, camera, screen } = await globalThis.desktopAPI!.permissions.getStatus()
  const asked = readSetupAssistantState().localNetworkPrimedAt ? 'requested' : 'not-determined'
  return { microphone, camera, screen, localNetwork: platform === 'darwin' ? asked : 'granted' }
}

async function request(id: PermissionId): Promise<string> {
  const { permissions } = globalThis.desktopAPI!
  if (id === 'localNetwork') {
    await permissions.primeLocalNetwork()
    markLocalNetworkPrimed()
    // The system tells nobody what was answered.
    return 'requested'
  }
  if ((await (id === 'screen' ? permissions.requestScreen() : permissions.requestMedia(id))) === 'granted')
    return 'granted'
  if (id === 'screen') {
    needsRestart = true
    await permissions.openSettings('screen')
  }
  return 'denied'
}
/** Answers the new status. */
export const requestPermission = (id: PermissionId): Promise<string> => request(id).catch(() => 'denied')
