const named: Record<string, [code: number, text?: string]> = {
  Enter: [13, '\r'],
  Tab: [9],
  Escape: [27],
  Backspace: [8],
  Delete: [46],
  Home: [36],
  End: [35],
  PageUp: [33],
  PageDown: [34],
  ArrowLeft: [37],
  ArrowUp: [38],
  ArrowRight: [39],
  ArrowDown: [40],
}
/** Their own numbers are those of keys such as Delete. */
const punctuation: Record<string, number> = {
  ';': 186,
  '=': 187,
  ',': 188,
  '-': 189,
  '.': 190,
  '/': 191,
  '#': 51,
  ']': 221,
}
const modifierBits: Record<string, number> = { Alt: 1, Control: 2, Meta: 4, Shift: 8 }

export interface KeyEvent {
  key: string
  code: string
  windowsVirtualKeyCode: number
  text?: string
  modifiers: number
}

const codeOf = (key: string) =>
  /^[a-z]$/i.test(key) ? `Key${key.toUpperCase()}` : /^\d$/.test(key) ? `Digit${key}` : key === ' ' ? 'Space' : key

/** "Mod+Shift+Z" as the key events that a keyboard would send: modifiers first, then the key. */
export function readKeys(keys: string): KeyEvent[] {
  const parts = keys === '+' ? ['+'] : keys.split(/\+(?=.)/)
  const mod = process.platform === 'darwin' ? 'Meta' : 'Control'
  const pressed = parts.slice(0, -1).map((name) => (name === 'Mod' ? mod : name === 'Ctrl' ? 'Control' : name))
  let modifiers = 0
  const events: KeyEvent[] = pressed.map((name) => {
    modifiers |= modifierBits[name] ?? 0
    return {
      key: name,
      code: `${name}Left`,
      windowsVirtualKeyCode: { Alt: 18, Control: 17, Meta: 91 }[name] ?? 16,
      modifiers,
    }
  })
  const last = parts.at(-1)!
  const name = last === 'Space' ? ' ' : last
  const [windowsVirtualKeyCode, text] =
    named[name] ??
    (/^F\d+$/.test(name)
      ? [111 + Number(name.slice(1))]
      : [punctuation[name] ?? name.toUpperCase().charCodeAt(0), name])
  const isCommand = (modifiers & ~modifierBits.Shift!) !== 0
  const key = name.length === 1 && modifiers & modifierBits.Shift! ? name.toUpperCase() : name
  return [
    ...events,
    {
      key,
      code: codeOf(name),
      windowsVirtualKeyCode,
      modifiers,
      ...(text && !isCommand && { text: key.length > 1 ? text : key }),
    },
  ]
}
