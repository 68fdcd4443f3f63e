import type { Shell } from './shell.ts'
import type { X11Desktop } from './x11Desktop.ts'

const modifiers: Record<string, number> = {
  shift: 1,
  control: 4,
  ctrl: 4,
  commandorcontrol: 4,
  cmdorctrl: 4,
  alt: 8,
  option: 8,
  super: 64,
  meta: 64,
}
const namedKeys: Record<string, number> = {
  space: 0x20,
  plus: 0x2b,
  escape: 0xff1b,
  esc: 0xff1b,
  enter: 0xff0d,
  return: 0xff0d,
  tab: 0xff09,
  backspace: 0xff08,
  delete: 0xffff,
  insert: 0xff63,
  home: 0xff50,
  left: 0xff51,
  up: 0xff52,
  right: 0xff53,
  down: 0xff54,
  pageup: 0xff55,
  pagedown: 0xff56,
  end: 0xff57,
}

/** "CommandOrControl+Shift+Escape" as the window system counts keys; null when it names no key. */
export function parseShortcut(keys: string): { keysym: number; modifiers: number } | null {
  const parts = keys.toLowerCase().split('+')
  const key = parts.pop() ?? ''
  const masks = parts.map((part) => modifiers[part])
  const functionKey = /^f([1-9]|1\d|2[0-4])$/.exec(key)
  const keysym = functionKey
    ? 0xffbd + Number(functionKey[1])
    : (namedKeys[key] ?? (key.length === 1 ? key.charCodeAt(0) : 0))
  if (!keysym || masks.includes(undefined)) return null
  return { keysym, modifiers: masks.reduce<number>((all, mask) => all | mask!, 0) }
}

/** Keys that work while another program is in front. Without a window system that lends them there are none. */
export function createShortcuts(desktop: X11Desktop | null): Shell['shortcuts'] {
  const releases = new Map<string, () => void>()
  const remove = (keys: string) => {
    releases.get(keys)?.()
    releases.delete(keys)
  }
  return {
    remove,
    async add(keys, run) {
      const wanted = parseShortcut(keys)
      if (!wanted || !desktop) return false
      remove(keys)
      const release = await desktop.grabKeys(wanted.keysym, wanted.modifiers, run)
      if (release) releases.set(keys, release)
      return release !== null
    },
  }
}
