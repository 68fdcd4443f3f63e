import { expect, it } from 'vitest'
import { createFill } from '../../fills/createFill.ts'
import { createFrameLayer, createTextLayer } from '../../layers/factories.ts'
import type { Layer } from '../../layers/layer.ts'
import { bindingOf } from '../pour/pourItem.ts'
import { voteAction } from './question.ts'
import { layerInState } from './stateLooks.ts'
import { buildTemplateQuestionLayers } from './templateQuestion.ts'

const box = (role: string, x: number, y: number, more: Partial<Layer> = {}): Layer => ({
  ...createTextLayer(x, y, role),
  id: role,
  role,
  ...more,
})
function ask(template: Layer[], options: string[], mode = 'poll') {
  const trivia = { mode, showResults: false, correctOptionId: '', correctOptionIds: [], durationMs: 9000 }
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

it('shows the share of the votes on the plate of each answer, beside its words', () => {
  const plate = createFill('color', { scope: 'box', adjust: { padX: 20, padY: 10 } })
  const answer = box('option1', 100, 100, { width: 600, states: { correct: { fills: [plate] } } })
  answer.text!.fills = [plate, createFill('color', { color: '#ffffff' })]
  const trivia = { mode: 'poll', showResults: true, correctOptionId: '', correctOptionIds: [], durationMs: 9000 }
  const question = { prompt: 'Which?', options: ['Yes', 'No'], trivia }
  const onPhones = buildTemplateQuestionLayers([answer], question, false)!
  expect(onPhones.filter(({ parentId }) => parentId).map(({ width }) => width)).toEqual([600, 600])
  const layers = buildTemplateQuestionLayers([answer], question)!
  const [yes, share] = layers.filter(({ parentId }) => parentId)
  expect(layers.filter(({ componentChildRole }) => componentChildRole === 'result').map(bindingOf)).toMatchObject([
    { template: '{orvane.poll.percent.a}%' },
    { template: '{orvane.poll.percent.b}%' },
  ])
  expect(yes!.x + yes!.width).toBeLessThan(share!.x)
  expect(share!.x + share!.width).toBe(700)
  expect(share!.zIndex).toBeGreaterThan(yes!.zIndex)
  for (const [drawn] of [yes!.text!.fills!, yes!.states!['correct']!.fills!]) {
    const { padX = 0, offsetX = 0 } = drawn!.adjust!
    expect([yes!.x - padX + offsetX, yes!.x + yes!.width + padX + offsetX]).toEqual([80, 720])
  }
})

it('leaves the words of the right answer their colour when its plate lights up', () => {
  const [plate, lit, ink] = ['#eeeeee', '#ffcc00', '#222222'].map((color, at) =>
    createFill('color', { color, ...(at < 2 && { scope: 'box' }) }),
  )
  const answer = box('option1', 0, 0, { action: voteAction('a'), states: { correct: { fills: [lit!] } } })
  answer.text!.fills = [plate!, ink!]
  expect(layerInState(answer, 'correct', '#000000').text!.fills).toEqual([lit, ink])
})
