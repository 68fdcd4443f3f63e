import { voteAction } from '../components/question.ts'
import { pollOptionKeys } from '../components/questionSlots.ts'

import { createFill } from '../../fills/createFill.ts'
import type { Rect } from '../../geometry/transform.ts'
import type { Layer } from '../../layers/layer.ts'
import { bindTo } from '../pour/pourItem.ts'
import {
  buildBackdrop,
  createAutoGridFrame,
  createScrimRect,
  grown,
  placeBlock,
  shareOf,
  thickness,
} from './decorations.ts'
import { rectLayer } from './defaultLayers.ts'
import { sampleContent } from './sampleContent.ts'
import { colorOfToken, familyMetrics, layoutTuning, type LayoutContext } from './style.ts'
import {
  createStyledTextLayer,
  plateMetrics,
  platePaint,
  shrinkTo,
  type Plate,
  type TextLayerSpec,
} from './styledText.ts'

const { textZ } = layoutTuning
const optionPlate = { fillOpacity: 0.07, strokeOpacity: 0.26 }

const insideOf = ({ family }: LayoutContext, rect: Rect, { padX, padY }: Plate) =>
  family === 'stage' ? rect : grown(rect, -padX, -padY)
const question = {
  name: 'Question',
  roleId: 'question',
  content: sampleContent.questionPrompt,
  fontWeight: 700,
  lineHeight: 1.3,
  reflow: shrinkTo(2),
  zIndex: textZ + 10,
}

function option(context: LayoutContext, index: number, plate: Plate) {
  const chosen = { ...plate, fillToken: 'accent' as const, strokeOpacity: 1, strokeWidth: 2 * plate.strokeWidth }
  const states = {
    selected: platePaint(context, { ...chosen, fillOpacity: 0.2 }),
    correct: platePaint(context, { ...chosen, fillOpacity: 0.4 }),
    incorrect: { opacity: 0.35 },
  }
  const content = sampleContent.questionOptions[index] ?? ''
  return {
    name: `Option ${index + 1}`,
    roleId: `option${index + 1}`,
    content,
    fontWeight: 600,
    plate,
    states,
    zIndex: textZ + 9 - index,
  }
}

/** A question with four answers to vote for. */
export function buildPollLayout(context: LayoutContext): Layer[] {
  const { unit, scale, width } = familyMetrics(context)
  const length = (share: number) => Math.round(unit * scale * share)
  const isPortrait = context.family === 'portrait'
  const [ofQuestion, plate] = [
    plateMetrics(unit * scale, { padEm: 0.026 }),
    plateMetrics(unit * scale, { padEm: 0.02, ...optionPlate }),
  ]
  const [gap, fontSize, columns] = [length(0.02), length(isPortrait ? 0.036 : 0.034), isPortrait ? 1 : 2]
  const asked = Math.round(length(0.052) * 2 * 1.3) + 2 * ofQuestion.padY
  const cell = {
    width: Math.floor((width - gap * (columns - 1)) / columns),
    height: Math.round(Math.max(isPortrait ? unit * 0.145 : 0, fontSize * 2 * 1.25 + 2 * plate.padY)),
  }
  const answers = (4 / columns) * (cell.height + gap) - gap
  const block = placeBlock(context, asked + length(0.032) + answers)
  const between = gap + (context.family === 'stage' ? 0 : 2 * plate.padX)
  const frame = createAutoGridFrame({
    name: 'Options',
    role: 'options',
    ...block,
    y: block.y + block.height - answers + (context.family === 'stage' ? 0 : plate.padY),
    height: answers,
    gap: between,
    zIndex: textZ + 8,
  })
  const options = pollOptionKeys.map((key, index) => {
    const place = { x: (index % columns) * (cell.width + gap), y: Math.floor(index / columns) * (cell.height + gap) }
    const own = {
      parentId: frame.id,
      componentChildRole: 'option',
      action: voteAction(key),
      fontSize,
      lineHeight: 1.25,
      reflow: shrinkTo(2),
    }
    // The frame sets its children out from the lowest on.
    return createStyledTextLayer(context, {
      ...option(context, index, plate),
      ...insideOf(context, { ...place, ...cell }, plate),
      ...own,
      zIndex: textZ + index,
    })
  })
  const look = {
    fontSize: length(0.052),
    plate: ofQuestion,
    align: context.family === 'broadcast' ? 'left' : 'center',
    componentChildRole: 'question',
  }
  const text = createStyledTextLayer(context, {
    ...question,
    ...insideOf(context, { ...block, height: asked }, ofQuestion),
    ...look,
  })
  return [text, frame, ...options, ...buildBackdrop(context, block)]
}

function buildResultRow(context: LayoutContext, index: number, row: Rect, plate: Plate, fontSize: number): Layer[] {
  const { unit, scale } = familyMetrics(context)
  const key = pollOptionKeys[index]!
  const inside = insideOf(context, row, plate)
  const column = Math.round(row.width * (context.family === 'portrait' ? 0.24 : 0.16))
  const taken = column + Math.round(unit * scale * 0.018)
  const across = { ...plate, padX: plate.padX + taken / 2, offsetX: taken / 2 }
  const line = thickness(unit * scale * layoutTuning.rule)
  const result: Partial<TextLayerSpec> = {
    fontWeight: 700,
    align: 'right',
    colorToken: 'accent',
    tabular: true,
    dataBinding: bindTo(`{orvane.poll.percent.${key}}%`),
  }
  const share = {
    name: `Result ${key.toUpperCase()}`,
    roleId: `result${index + 1}`,
    content: '0%',
    ...inside,
    x: inside.x + inside.width - column,
    width: column,
  }
  const baseline = {
    name: `Baseline ${key.toUpperCase()}`,
    ...row,
    y: row.y + row.height - line,
    height: line,
    zIndex: textZ + 20,
  }
  return [
    createStyledTextLayer(context, {
      ...option(context, index, across),
      ...inside,
      width: inside.width - taken,
      fontSize,
      align: 'left',
      reflow: shrinkTo(1),
    }),
    createStyledTextLayer(context, {
      ...share,
      ...result,
      fontSize: fontSize * 1.15,
      reflow: shrinkTo(1),
      zIndex: textZ + 5 - index,
    }),
    ...(context.family === 'stage' ? [] : [createScrimRect(context, { ...baseline, token: 'accent', opacity: 1 })]),
  ]
}

/** The same question with the share of votes for each answer. */
export function buildPollResultsLayout(context: LayoutContext): Layer[] {
  const { unit, scale } = familyMetrics(context)
  const length = (share: number) => Math.round(unit * scale * share)
  const plate = plateMetrics(unit * scale, optionPlate)
  const [asked, fontSize, gap] = [Math.round(length(0.042) * 2 * 1.3), length(0.034), length(0.018)]
  const height = Math.round(Math.max(context.family === 'portrait' ? unit * 0.12 : 0, fontSize * 1.6 + 2 * plate.padY))
  const block = placeBlock(context, asked + length(0.034) + 4 * height + 3 * gap)
  const rowAt = (index: number) => ({ ...block, y: block.y + asked + length(0.034) + index * (height + gap), height })
  return [
    createStyledTextLayer(context, { ...question, ...block, height: asked, fontSize: length(0.042), align: 'left' }),
    ...pollOptionKeys.flatMap((_, index) => buildResultRow(context, index, rowAt(index), plate, fontSize)),
    ...buildBackdrop(context, block),
  ]
}

/** A question of the audience, in a band over other content. */
export function buildQuestionOverlayLayout(context: LayoutContext): Layer[] {
  const { size } = context
  const [top, tall] = [0.66, 0.34]
  const letters = Math.min(size.height, size.width)
  const text = (
    name: string,
    roleId: string,
    content: string,
    [x, y, width, height]: number[],
    font: number,
    more: Partial<TextLayerSpec> = {},
  ) => {
    const rect = shareOf(size, x!, top + y! * tall, width!, height! * tall)
    return createStyledTextLayer(context, {
      name,
      roleId,
      content,
      ...rect,
      fontSize: font * letters,
      fontWeight: 500,
      align: 'left',
      zIndex: 1,
      ...more,
    })
  }
  return [
    rectLayer({ name: 'Scrim', ...shareOf(size, 0, top, 1, tall), zIndex: 0 }, undefined, [
      createFill('color', { color: colorOfToken(context, 'background'), opacity: 0.86 }),
    ]),
    text('Question', 'question', 'Audience questions appear here', [0.06, 0.04, 0.88, 0.18], 0.036, {
      fontWeight: 600,
      dataBinding: bindTo('{orvane.question.text}'),
    }),
    ...pollOptionKeys.map((key, at) =>
      text(
        `Option ${at + 1}`,
        `option${at + 1}`,
        `Option ${key.toUpperCase()}`,
        [at % 2 ? 0.52 : 0.06, at < 2 ? 0.26 : 0.46, 0.42, 0.16],
        0.026,
      ),
    ),
    text('Author', 'author', '', [0.06, 0.68, 0.88, 0.12], 0.024, {
      colorToken: 'accent',
      dataBinding: bindTo('{orvane.question.author}', { hideWhenEmpty: true }),
    }),
  ]
}
