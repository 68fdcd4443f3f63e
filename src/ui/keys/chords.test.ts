import { expect, it } from 'vitest'
import { keysOf } from './bindings.ts'
import { matchesKeys, showKeys, type KeyPress } from './chords.ts'

const press = (key: string, held = '', code = ''): KeyPress => ({
  key,
  code,
  ctrlKey: held.includes('c'),
  metaKey: held.includes('m'),
  shiftKey: held.includes('s'),
  altKey: held.includes('a'),
})
it.each([
  ['Mod+S', press('s', 'c'), true],
  ['Mod+S', press('s', 'm'), true],
  ['Mod+S', press('S', 'cs', 'KeyS'), false],
  ['Mod+Shift+S', press('S', 'cs', 'KeyS'), true],
  ['Mod+Alt+P', press('π', 'ma', 'KeyP'), true],
  ['Mod+=', press('+', 'cs', 'Equal'), true],
  ['Mod+-', press('-', 'c', 'Minus'), true],
  ['F', press('f'), true],
  ['F', press('f', 'c'), false],
  ['Mod+Z', press('y', 'c', 'KeyZ'), false],
  ['Delete', press('Delete'), true],
  // A Russian keyboard, and a German one, whose letters of its own lie elsewhere.
  ['Mod+S', press('ы', 'c', 'KeyS'), true],
  ['V', press('м', '', 'KeyV'), true],
  ['Mod+S', press('я', 'c', 'KeyZ'), false],
  ['Mod+;', press('ö', 'c', 'Semicolon'), false],
] as const)('matches %s', (keys, event, expected) => expect(matchesKeys(event, keys)).toBe(expected))

it('names keys as the keyboard does', () => {
  expect(showKeys('Mod+Shift+S', false)).toBe('Ctrl+Shift+S')
  expect(showKeys('Mod+Shift+S', true)).toBe('⇧⌘S')
  expect(showKeys('Mod+Shift+Escape', false)).toBe('Ctrl+Shift+Esc')
  expect(showKeys('ArrowRight', true)).toBe('→')
})

it.each([
  [press('k', 'c', 'KeyK'), 'Mod+K'],
  [press('K', 'ms', 'KeyK'), 'Mod+Shift+K'],
  [press('π', 'a', 'KeyP'), 'Alt+P'],
  // The letter that the keyboard types, wherever the key lies.
  [press('z', 'c', 'KeyY'), 'Mod+Z'],
  [press('!', 'cs', 'Digit1'), 'Mod+Shift+1'],
  [press('л', 'c', 'KeyK'), 'Mod+K'],
  [press('F8'), 'F8'],
  [press('ArrowUp', 'ca'), 'Mod+Alt+ArrowUp'],
  [press('Control', 'c'), null],
  [press('k'), null],
  [press('Escape'), null],
])('makes a shortcut of a press that finds it again (%#)', (event, keys) => {
  expect(keysOf(event)).toBe(keys)
  if (keys) expect(matchesKeys(event, keys)).toBe(true)
})
