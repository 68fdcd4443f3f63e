import { expect, it } from 'vitest'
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
] as const)('matches %s', (keys, event, expected) => expect(matchesKeys(event, keys)).toBe(expected))

it('names keys as the keyboard does', () => {
  expect(showKeys('Mod+Shift+S', false)).toBe('Ctrl+Shift+S')
  expect(showKeys('Mod+Shift+S', true)).toBe('⇧⌘S')
  expect(showKeys('Mod+Shift+Escape', false)).toBe('Ctrl+Shift+Esc')
  expect(showKeys('ArrowRight', true)).toBe('→')
})
