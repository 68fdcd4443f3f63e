import { ownOrigin } from './addressServer.ts'
import type { CdpPipe } from './cdpPipe.ts'
import type { Permission, Shell } from './shell.ts'

const descriptors: Record<Permission, { name: string; sysex?: boolean }> = {
  camera: { name: 'camera' },
  microphone: { name: 'microphone' },
  midi: { name: 'midi' },
  'midi-sysex': { name: 'midi', sysex: true },
  'local-fonts': { name: 'local-fonts' },
  'clipboard-read': { name: 'clipboard-read' },
  'clipboard-write': { name: 'clipboard-write' },
  'window-management': { name: 'window-management' },
  notifications: { name: 'notifications' },
}

/** Nobody sets these one by one, but an outside page must not bring up the browser's question about them. */
const others = [
  'geolocation',
  'idle-detection',
  'display-capture',
  'speaker-selection',
  'screen-wake-lock',
  'local-network-access',
  'local-network',
  'loopback-network',
].map((name) => ({ name }))

/** Open to every page. */
const forEverybody: Permission[] = ['local-fonts', 'midi', 'midi-sysex']

const set = (cdp: CdpPipe, origin: string, permission: { name: string }, setting: 'granted' | 'denied') =>
  cdp.send('Browser.setPermission', { permission, setting, ...(origin !== '*' && { origin }) })

export const createPermit =
  (cdp: CdpPipe): Shell['permit'] =>
  async (origin, permission, answer) => {
    await set(cdp, origin, descriptors[permission], answer)
  }

/** The program's own pages may use every device; an outside page is refused what could spy on the room. */
export async function setFirstPermissions(cdp: CdpPipe): Promise<void> {
  const open = new Set(forEverybody.map((name) => descriptors[name]))
  const all = [...Object.values(descriptors), ...others]
  // Browsers differ in the names they know; an unknown one needs no rule.
  await Promise.allSettled(all.map((one) => set(cdp, '*', one, open.has(one) ? 'granted' : 'denied')))
  await Promise.allSettled(all.map((one) => set(cdp, ownOrigin, one, 'granted')))
}
