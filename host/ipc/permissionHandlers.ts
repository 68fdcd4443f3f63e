import { desktopApi } from '../../bridge/contract.ts'
import type { Host } from '../host.ts'
import { createMacConsent, type SystemConsent } from '../permissions/macConsent.ts'
import { sendMdnsProbe } from '../permissions/mdnsProbe.ts'
import { codedScreenError } from '../permissions/screenPermissionError.ts'
import { relaunch } from '../relaunch.ts'

const SETTINGS_PANES: Record<string, string> = {
  microphone: 'com.apple.preference.security?Privacy_Microphone',
  camera: 'com.apple.preference.security?Privacy_Camera',
  screen: 'com.apple.preference.security?Privacy_ScreenCapture',
  localNetwork: 'com.apple.preference.security?Privacy_LocalNetwork',
  firewall: 'com.apple.preference.security?Firewall',
}

type PermissionHost = Pick<Host, 'router' | 'shell' | 'mainWindow' | 'leave'>
interface PermissionOptions {
  platform?: NodeJS.Platform
  consent?: SystemConsent
  startAgain?: (host: PermissionHost) => unknown
}

/** Only macOS asks its user for these; elsewhere every answer is "granted" and every request does nothing. */
export function createSystemPermissions(host: Pick<Host, 'shell' | 'mainWindow'>, options: PermissionOptions = {}) {
  const { platform = process.platform, consent = createMacConsent(host.mainWindow) } = options
  const isMac = platform === 'darwin'
  const openSettings = async (pane: string) => {
    if (!isMac) return
    if (!Object.hasOwn(SETTINGS_PANES, pane)) throw new Error(`Unknown settings pane: ${pane}`)
    await host.shell.system.openAddress(`x-apple.systempreferences:${SETTINGS_PANES[pane]}`)
  }
  return {
    platform,
    isMac,
    openSettings,
    status: async (kind: Parameters<SystemConsent['status']>[0]) => (isMac ? consent.status(kind) : 'granted'),
    ask: async (kind: Parameters<SystemConsent['ask']>[0]) => {
      // Whether it was refused shows in the state that is read next.
      if (isMac) await consent.ask(kind).catch(() => {})
    },
    /** For a failed look at the screens and windows: says what the person can do about it. */
    async screenPermissionError(failure: unknown): Promise<Error> {
      if (!isMac) return failure instanceof Error ? failure : new Error(String(failure))
      const error = codedScreenError(await consent.status('screen'))
      if (error.code === 'SCREEN_RECORDING_PERMISSION_DENIED') openSettings('screen').catch(() => {})
      return error
    },
  }
}

export function registerPermissionHandlers(host: PermissionHost, options: PermissionOptions = {}): void {
  const { router } = host
  const { permissions } = desktopApi
  const system = createSystemPermissions(host, options)
  router.handle(permissions.getStatus, async () => {
    const kinds = ['microphone', 'camera', 'screen'] as const
    const [microphone, camera, screen] = await Promise.all(kinds.map(system.status))
    return { platform: system.platform, microphone: microphone!, camera: camera!, screen: screen! }
  })
  router.handle(permissions.requestMedia, async (_from, kind) => {
    if (!system.isMac) return 'granted'
    if (kind !== 'microphone' && kind !== 'camera') throw new Error(`Unknown media kind: ${kind}`)
    await system.ask(kind)
    return system.status(kind)
  })
  router.handle(permissions.requestScreen, async () => {
    await system.ask('screen')
    return system.status('screen')
  })
  router.handle(permissions.primeLocalNetwork, () => (system.isMac ? sendMdnsProbe() : undefined))
  router.handle(permissions.openSettings, (_from, pane) => system.openSettings(pane))
  router.handle(permissions.relaunch, () => void (options.startAgain ?? relaunch)(host))
}
