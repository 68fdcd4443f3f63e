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

export const createPermit =
  (cdp: CdpPipe): Shell['permit'] =>
  async (origin, permission, answer) => {
    const everybody = origin === '*'
    await cdp.send('Browser.setPermission', {
      permission: descriptors[permission],
      setting: answer,
      ...(!everybody && { origin }),
    })
  }

/** The program's own pages may use every device; an outside page is refused what could spy on the room. */
export async function setFirstPermissions(permit: Shell['permit']): Promise<void> {
  const forEverybody: Permission[] = ['local-fonts', 'midi', 'midi-sysex']
  const all = Object.keys(descriptors) as Permission[]
  await Promise.all(all.map((name) => permit('*', name, forEverybody.includes(name) ? 'granted' : 'denied')))
  await Promise.all(all.map((name) => permit(ownOrigin, name, 'granted')))
}
