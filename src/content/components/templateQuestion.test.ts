import { expect, it } from 'vitest'
import { createFrameLayer, createTextLayer } from '../../layers/factories.ts'
import type { Layer } from '../../layers/layer.ts'
import { buildTemplateQuestionLayers } from './templateQuestion.ts'

const box = (role: string, x: number, y: number, more: Partial<Layer> = {}): Layer => ({
  ...createTextLayer(x, y, role),
  id: role,
  role,
  ...more,
})
function ask(template: Layer[], options: string[], mode = 'poll') {
  const trivia = { mode, showResults: true, correctOptionId: '', correctOptionIds: [], durationMs: 9000 }
  const layers = buildTemplateQuestionLayers(template, { prompt: 'Which?', options, trivia })!
  const group = layers.find(({ type }) => type === 'group')!
  return layers
    .filter(({ parentId }) => parentId === group.id)
    .map(({ text, x, y, action }) => [text!.content, x, y, action?.options?.['choice']])
}

it("goes on in the template's spacing when a question has more answers than it", () => {
  expect(ask([box('question', 0, 0), box('option1', 0, 100), box('option2', 0, 180)], ['A', 'B', 'C', 'D'])).toEqual([
    ['Which?', 0, 0, undefined],
    ['A', 0, 100, 'a'],
    ['B', 0, 180, 'b'],
    ['C', 0, 260, 'c'],
    ['D', 0, 340, 'd'],
  ])
  expect(ask([box('option1', 0, 100), box('option2', 300, 100)], ['A', 'B', 'C', 'D']).slice(2)).toEqual([
    ['C', 0, 163, 'c'],
    ['D', 300, 163, 'd'],
  ])
})

it('centres the answers in their frame, and lets nobody vote on a question that is only read', () => {
  const frame = { ...createFrameLayer({ x: 100, y: 100, width: 601, height: 250, existingLayers: [] }), id: 'frame' }
  const options = [box('option1', 0, 0, { parentId: 'frame' }), box('option2', 0, 60, { parentId: 'frame' })]
  expect(ask([frame, ...options], ['A'], 'static')).toEqual([['A', 301, 200, undefined]])
})
