import { expect, it } from 'vitest'
import type { PlayOrderEntry } from '../../../hooks/editorStore/consoleRecords.ts'
import type { Layer } from '../../../layers/layer.ts'
import { deckOf, layerOf } from '../consoleFixture.ts'
import { decideJumpKey, groupInstancesOf } from './jumpKeys.ts'
import { findTriviaQuestionGroup, isLastTriviaQuestion } from './trivia.ts'

const order = ['Verse 1:a', 'Chorus:b', 'Chorus:c', 'Chorus:b', 'Chorus:c', 'Verse 2:d'].map((text) => {
  const [name = '', id] = text.split(':')
  return { id, name, groupId: name.split(' ')[0] } as PlayOrderEntry
})
const instances = groupInstancesOf(order, (name) => ({ name }))

it.each([
  ['the next pass of a chorus that follows itself', 1, ['c'], 3],
  ['the first chorus after the last', 4, ['c'], 1],
  ['the next verse', 0, ['V'], 5],
  ['a typed number', 0, ['0', '4', 'Enter'], 3],
  ['no slide beyond the last', 0, ['7', 'Enter'], undefined],
  ['no slide by Enter alone', 0, ['Enter'], undefined],
  ['no slide when a letter came between', 0, ['2', 'q', 'Enter'], undefined],
])('jumps to %s', (_case, currentIndex, keys, expected) => {
  const deck = { instances, currentIndex, slideCount: order.length }
  const { action } = keys.reduce(({ buffer }, key) => decideJumpKey(key, buffer, deck), decideJumpKey('', '', deck))
  expect(action).toEqual(expected === undefined ? { type: 'none' } : { type: 'jump', slideIndex: expected })
})

it('finds a question that only another format of the slide asks', () => {
  const group = layerOf('question', { type: 'group', group: { trivia: {} } } as Partial<Layer>)
  const answer = layerOf('answer', { parentId: 'question' })
  const deck = deckOf({ a: {}, b: {}, c: {} })
  deck.slides[1]!.variants['en.stage.main'] = { canvasSize: deck.defaultSize, layers: [group, layerOf('x'), answer] }
  expect(findTriviaQuestionGroup(deck.slides[1])).toEqual({ group, children: [answer] })
  expect([0, 1, 2].map((index) => isLastTriviaQuestion(deck, index))).toEqual([false, true, true])
})
