import { readLocal, writeLocal } from '../../services/app/localValues.ts'
import { placedKey, type KeyPress } from './chords.ts'

const storageKey = 'hesk-editor-hotkeys'
/** By command, what a person chose in place of its own keys. */
let chosen: Record<string, string> = readLocal<Record<string, string>>(storageKey) ?? {}

export const chosenKeys = (commandId: string): string | undefined => chosen[commandId]

/** Null gives the command its own keys back. */
export function chooseKeys(commandId: string, keys: string | null): void {
  const { [commandId]: _former, ...others } = chosen
  chosen = keys ? { ...others, [commandId]: keys } : others
  writeLocal(storageKey, chosen)
}

const unusable = new Set(['Control', 'Meta', 'Shift', 'Alt', 'AltGraph', 'CapsLock', 'Dead', 'Process', ' '])

/** "Mod+Shift+K"; null for a press that would get in the way of typing or moving about. */
export function keysOf(press: KeyPress): string | null {
  const { ctrlKey, metaKey, altKey, shiftKey, key, code } = press
  const mod = ctrlKey || metaKey
  if (unusable.has(key) || (!mod && !altKey && !/^F\d+$/.test(key))) return null
  // Alt makes a symbol of a letter on some keyboards.
  const name = /^[a-z0-9]$/i.test(key) ? key : ((altKey || shiftKey || key > '~') && placedKey(code)) || key
  const held = [mod && 'Mod', altKey && 'Alt', shiftKey && 'Shift'].filter(Boolean)
  return [...held, name.length === 1 ? name.toUpperCase() : name].join('+')
}
