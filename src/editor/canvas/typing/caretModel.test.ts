import { expect, it } from 'vitest'
import { createTextLayer } from '../../../layers/factories.ts'
import type { TextLayer } from '../../../renderer/text/textLayout.ts'
import { deleteText, insertText, movedCaret, takesCaret, wordAround } from './caretModel.ts'

const layerOf = (words: string, text: object = {}) => {
  const layer = createTextLayer(0, 0, words)
  return { ...layer, width: 900, height: 400, text: { ...layer.text!, ...text } } as TextLayer
}
const press = (key: string, shiftKey = false) => ({ key, shiftKey })

it.each<[string, string, number[], ReturnType<typeof press>, number[]]>([
  ['one letter on', 'Amen', [1, 1], press('ArrowRight'), [2, 2]],
  ['over a whole emoji', 'a😀b', [1, 1], press('ArrowRight'), [3, 3]],
  ['to the end of what was chosen', 'Amen', [1, 3], press('ArrowRight'), [3, 3]],
  ['on with Shift, which chooses', 'Amen', [1, 1], press('ArrowLeft', true), [1, 0]],
  ['to the line below', 'Holy\nHoly', [2, 2], press('ArrowDown'), [7, 7]],
  ['from the last line to the end', 'Holy\nHoly', [6, 6], press('ArrowDown'), [9, 9]],
  ['to the start of its line', 'Holy\nHoly', [7, 7], press('Home'), [5, 5]],
  ['nowhere past the start', 'Holy', [0, 0], press('ArrowLeft'), [0, 0]],
])('the caret goes %s', (_name, words, [anchor, focus], key, expected) => {
  const moved = movedCaret(layerOf(words), { anchor: anchor!, focus: focus! }, key)!
  expect([moved.anchor, moved.focus]).toEqual(expected)
})

it('types over what is chosen, and deletes whole letters', () => {
  expect(insertText('Hello you', { anchor: 9, focus: 6 }, 'all')).toEqual({
    words: 'Hello all',
    caret: { anchor: 9, focus: 9 },
  })
  expect(deleteText('a😀b', { anchor: 3, focus: 3 }, -1).words).toBe('ab')
  expect(deleteText('abc', { anchor: 0, focus: 0 }, -1).words).toBe('abc')
  expect(wordAround('Holy is the Lord', 6)).toEqual({ anchor: 5, focus: 7 })
})

it('leaves letters that are drawn in another way than they are typed to the field', () => {
  expect(takesCaret(layerOf('Amen'))).toBe(true)
  expect(takesCaret(layerOf('Amen', { path: { radius: 9 } }))).toBe(false)
  expect(takesCaret(layerOf('Amen', { content: { literal: { en: 'Amen' } } }))).toBe(false)
})
