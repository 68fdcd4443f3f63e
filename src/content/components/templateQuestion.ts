import { unionOfRects } from '../../geometry/transform.ts'

import type { Fill, Stroke } from '../../fills/fill.ts'
import { applyFrameLayoutPositions, computeFrameLayout } from '../../layers/frameLayout.ts'
import type { Layer } from '../../layers/layer.ts'
import { generateUuid } from '../../model/ids.ts'
import { baseLayer } from '../layouts/defaultLayers.ts'
import { bindTo } from '../pour/pourItem.ts'
import { isVoteButton, voteAction } from './question.ts'
import { pollOptionKeys } from './questionSlots.ts'

export interface Question {
  prompt: string
  options: string[]
  trivia: {
    mode: string
    showResults: boolean
    correctOptionId: string
    correctOptionIds: string[]
    durationMs: number
  }
}

const optionNumberOf = (layer: Layer) =>
  Number(/^option(\d+)$/.exec(layer.role ?? '')?.[1]) ||
  pollOptionKeys.findIndex((key) => key === layer.action?.options?.['choice']) + 1
const isOption = (layer: Layer) => Boolean(layer.text) && (isVoteButton(layer) || optionNumberOf(layer) > 0)
const isPrompt = ({ text, role, componentChildRole }: Layer) =>
  Boolean(text) && [role, componentChildRole].includes('question')

/** Other words, in place of those that the layer had or followed. */
export function withWords(layer: Layer, content: string): Layer {
  const { dataBinding: _binding, structuredText: _runs, fittedFontSize: _fitted, ...text } = layer.text!
  return { ...layer, text: { ...text, content } }
}

/** As the frame sets them out, in its middle, and no longer its own. */
function centerChildrenInFrame(frame: Layer, children: readonly Layer[]): Layer[] {
  const laid = applyFrameLayoutPositions(children, computeFrameLayout(frame, children))
  const spare = (room: number, edges: number[]) =>
    Math.round(Math.max(0, room - Math.min(...edges) - Math.max(...edges)) / 2)
  const [across, down] = [
    laid.flatMap(({ x, width }) => [x, x + width]),
    laid.flatMap(({ y, height }) => [y, y + height]),
  ]
  const [left, top] = [frame.x + spare(frame.width, across), frame.y + spare(frame.height, down)]
  return laid.map(({ parentId: _frame, ...child }) => ({ ...child, x: left + child.x, y: top + child.y }))
}

/** An option past the template's last goes on in its spacing: below a pair that stands side by side, else in their line. */
function nextOption(options: readonly Layer[]): Layer {
  const [before, last] = [options.at(-2), options.at(-1)!]
  const pair = options[1]?.y === options[0]!.y
  const model = pair ? before! : last
  const y = model.y + (before && !pair ? last.y - before.y : Math.round(last.height * 1.25))
  return { ...structuredClone(model), id: generateUuid(), y, zIndex: last.zIndex + 1 }
}

/** The plate of a text that gave up room at its right goes on reaching across it. */
function platesOver<Look extends { fills?: Fill[]; strokes?: Stroke[] }>(look: Look, room: number): Look {
  const widened = <Paint extends Fill | Stroke>(paint: Paint): Paint => {
    const { padX = 0, offsetX = 0 } = paint.adjust ?? {}
    const adjust = { ...paint.adjust, padX: padX + room / 2, offsetX: offsetX + room / 2 }
    return paint.scope === 'box' ? { ...paint, adjust } : paint
  }
  const { fills, strokes } = look
  return { ...look, ...(fills && { fills: fills.map(widened) }), ...(strokes && { strokes: strokes.map(widened) }) }
}

/** An answer, and at its right the share of the votes that it got. */
function withResult(answer: Layer, at: number): Layer[] {
  const text = answer.text!
  const width = Math.round(Math.min(2.5 * text.fontSize, 0.35 * answer.width))
  const room = width + Math.round(0.4 * text.fontSize)
  const states = Object.entries(answer.states ?? {}).map(([name, look]) => [name, platesOver(look, room)] as const)
  const { action: _action, states: _states, ...still } = answer
  const letters = {
    fontWeight: 700,
    align: 'right',
    wrap: 'none',
    textFit: 'scale-down',
    features: { tabularNums: true },
  }
  const result: Layer = {
    ...withWords(still, '0%'),
    id: generateUuid(),
    name: `Result ${pollOptionKeys[at]!.toUpperCase()}`,
    role: `result${at + 1}`,
    componentChildRole: 'result',
    x: answer.x + answer.width - width,
    width,
    // Over the answer's plate, also once layers are put in another order.
    zIndex: answer.zIndex + 0.5,
  }
  const fills = text.fills?.filter(({ scope = 'glyph' }) => scope === 'glyph')
  const dataBinding = bindTo(`{orvane.poll.percent.${pollOptionKeys[at]!}}%`, { fallback: '0%' })
  return [
    {
      ...answer,
      width: answer.width - room,
      text: platesOver(text, room),
      ...(answer.states && { states: Object.fromEntries(states) }),
    },
    { ...result, text: { ...result.text!, ...letters, fills, strokes: [], dataBinding } } as Layer,
  ]
}

/** A theme's question template as one group that phones can answer. Null when it has no options. */
export function buildTemplateQuestionLayers(
  layers: readonly Layer[],
  { prompt, options, trivia }: Question,
  /** On a phone the whole plate takes the tap. */
  hasRoomForResults = true,
): Layer[] | null {
  const designed = layers.filter(isOption).toSorted((a, b) => optionNumberOf(a) - optionNumberOf(b))
  if (!designed.length) return null
  const plates = [...designed]
  while (plates.length < options.length) plates.push(nextOption(plates))
  const marked = options.map((words, at): Layer => {
    const { action: _action, ...option } = withWords(plates[at]!, words)
    const action = trivia.mode !== 'static' && { action: voteAction(pollOptionKeys[at]!) }
    return { ...option, ...action, name: `Option ${at + 1}`, role: `option${at + 1}`, componentChildRole: 'option' }
  })
  const frame = layers.find(({ id, type }) => id === designed[0]!.parentId && type === 'frame')
  const placed = frame ? centerChildrenInFrame(frame, marked) : marked
  const showsResults = hasRoomForResults && trivia.mode !== 'static' && trivia.showResults
  const answers = showsResults ? placed.flatMap(withResult) : placed
  const others = layers.filter((layer) => layer !== frame && !designed.includes(layer))
  const prompts = others
    .filter(isPrompt)
    .map((layer): Layer => ({ ...withWords(layer, prompt), componentChildRole: 'question' }))
  const children = [...prompts, ...answers]
  const group: Layer = {
    ...baseLayer('group', {
      name: 'Question',
      ...unionOfRects(children),
      zIndex: Math.min(...children.map(({ zIndex }) => zIndex)),
    }),
    group: { layoutMode: 'none', componentRole: 'trivia-question', trivia },
  }
  return [
    ...others.filter((layer) => !isPrompt(layer)),
    group,
    ...children.map((child) => ({ ...child, parentId: group.id })),
  ]
}
