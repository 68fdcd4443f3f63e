/** A pressed key as events tell it. */
export type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'shiftKey' | 'altKey'>

interface Chord {
  mod: boolean
  shift: boolean
  alt: boolean
  key: string
}
function readChord(text: string): Chord {
  const parts = text.split(/\+(?=.)/)
  return {
    mod: parts.includes('Mod'),
    shift: parts.includes('Shift'),
    alt: parts.includes('Alt'),
    key: parts.at(-1)!.toLowerCase(),
  }
}
/** Alt and Shift change the letter that arrives, on a Mac even to a symbol: the key's place says which it is. */
export const placedKey = (code: string): string | null =>
  /^(Key[A-Z]|Digit\d)$/.test(code) ? code.slice(-1).toLowerCase() : null
/** What shortcuts call a pressed key. Russian and Greek keyboards have them where a Latin one has that letter. */
export const nameOfKey = ({ key, code = '' }: { key: string; code?: string }): string =>
  (key.length === 1 && key > '~' && placedKey(code)) || key.toLowerCase()
const isSymbol = (key: string) => key.length === 1 && !/[a-z0-9]/.test(key)

export function matchesKeys(press: KeyPress, keys: string): boolean {
  const chord = readChord(keys)
  const pressed = press.key.toLowerCase()
  const byPlace = (press.altKey || press.shiftKey) && placedKey(press.code) === chord.key
  if (pressed !== chord.key && nameOfKey(press) !== chord.key && !byPlace && !(chord.key === '=' && pressed === '+'))
    return false
  const mod = press.ctrlKey || press.metaKey
  // Many keyboards need Shift to type "+" at all.
  const shiftFits = press.shiftKey === chord.shift || isSymbol(chord.key)
  return mod === chord.mod && press.altKey === chord.alt && shiftFits
}

const isMac = () => globalThis.navigator?.platform?.startsWith('Mac') ?? false
const macSigns: Record<string, string> = { Mod: '⌘', Shift: '⇧', Alt: '⌥' }
const keySigns: Record<string, string> = {
  Escape: 'Esc',
  ArrowLeft: '←',
  ArrowUp: '↑',
  ArrowRight: '→',
  ArrowDown: '↓',
}
const macOrder = ['Alt', 'Shift', 'Mod']

/** "Mod+Shift+S" as the person's keyboard names it. */
export function showKeys(keys: string, onMac = isMac()): string {
  const parts = keys.split(/\+(?=.)/)
  const key = keySigns[parts.at(-1)!] ?? parts.at(-1)!
  if (!onMac) return [...parts.slice(0, -1).map((part) => (part === 'Mod' ? 'Ctrl' : part)), key].join('+')
  return macOrder
    .filter((part) => parts.includes(part))
    .map((part) => macSigns[part])
    .concat(key)
    .join('')
}
