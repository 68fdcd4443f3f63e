import type { Layer } from '../../layers/layer.ts'
import type { CanvasFormat } from '../../model/canvasFormats.ts'
import { generateUuid } from '../../model/ids.ts'
import { remapLayerIds } from '../../model/layerIds.ts'
import type { StoreSlide } from '../../model/records.ts'
import { createMainVariant } from '../../model/slides.ts'
import { getVariantKey } from '../../model/variantKeys.ts'
import {
  correctOptionsOf,
  leastOptions,
  type OptionId,
  type QuestionRequest,
  type QuestionRow,
} from '../quickCreate/kindState.ts'
import { buildComponentGroupLayers } from './componentGroup.ts'
import { findComponentPreset } from './presets.ts'
import { isVoteButton, relayoutComponentGroup } from './question.ts'
import { pollOptionKeys } from './questionSlots.ts'
import { buildTemplateQuestionLayers, type Question } from './templateQuestion.ts'

/** Without the blank ones, lettered anew; the right answers follow their words. */
export function normalizeQuestionOptions(
  row: QuestionRow,
  correct: readonly OptionId[],
  fillsUp: boolean,
): { options: string[]; correctIds: OptionId[] } {
  const kept = pollOptionKeys.filter((id) => row[id].trim())
  const options = kept.map((id) => row[id].trim())
  while (fillsUp && options.length < leastOptions) options.push('')
  return { options, correctIds: pollOptionKeys.filter((_id, place) => correct.includes(kept[place]!)) }
}

const saying = (layer: Layer, content: string): Layer => ({
  ...layer,
  text: { ...layer.text!, content, textFit: 'scale-down' },
})

function buildQuestionLayout(
  { id: formatId, width, height }: CanvasFormat,
  { prompt, options, trivia }: Question,
): Layer[] {
  const [size, isVoted] = [{ width, height }, trivia.mode !== 'static']
  const preset = findComponentPreset('ov-trivia', size)!
  const layers = buildComponentGroupLayers({ ...preset, name: 'Question', trivia }, size, { formatId })
  const answers = layers.filter(isVoteButton)
  const tallies = layers.filter(({ componentChildRole }) => componentChildRole === 'result')
  // Parts that aren't wanted stay, hidden: another layout would bring back those that are missing.
  const [group, ...children] = layers.map((layer) => {
    const { componentChildRole: role } = layer
    if (role === 'question') return saying(layer, prompt)
    if (role === 'countdown') return { ...layer, visible: trivia.mode === 'trivia' }
    if (role === 'result')
      return {
        ...layer,
        visible: layer.visible && isVoted && trivia.showResults && tallies.indexOf(layer) < options.length,
      }
    if (!answers.includes(layer)) return layer
    const words = options[answers.indexOf(layer)]
    return words === undefined ? { ...layer, visible: false } : saying(layer, words)
  })
  const laid = relayoutComponentGroup(group!, children, size, { layoutId: group!.group?.componentLayout })
  return [laid.group, ...laid.children]
}

/** A slide for each question, in every format; the first format is the primary one. */
export function buildQuestionSlides(
  request: QuestionRequest,
  formats: readonly CanvasFormat[],
  language = 'en',
  /** A theme's question, with a variant for each of the formats. */
  template?: StoreSlide,
): StoreSlide[] {
  const { rows, mode, showResults, defaultQuestionMs } = request
  return rows
    .filter(({ prompt }) => prompt.trim())
    .map((row, order) => {
      const prompt = row.prompt.trim()
      const { options, correctIds } = normalizeQuestionOptions(
        row,
        mode === 'trivia' ? correctOptionsOf(row) : [],
        mode !== 'static',
      )
      const durationMs = row.seconds ? row.seconds * 1000 : defaultQuestionMs
      const trivia = {
        mode,
        showResults,
        durationMs,
        correctOptionId: correctIds[0] ?? '',
        correctOptionIds: correctIds,
      }
      const ofTemplate = Object.values(template?.variants ?? {}).flatMap(({ layers }) => layers)
      const ids = new Map(ofTemplate.map(({ id }) => [id, generateUuid()]))
      const variants = formats.map((format) => {
        const question = { prompt, options, trivia }
        const designed = template?.variants[getVariantKey(language, format.id, 'main')]
        const isForPhones = format.layoutMode === 'fluid'
        const layers =
          designed && buildTemplateQuestionLayers(remapLayerIds(designed.layers, ids), question, !isForPhones)
        const size = { width: format.width, height: format.height }
        return layers
          ? { ...designed, layers }
          : createMainVariant(language, format.id, buildQuestionLayout(format, question), size)
      })
      return {
        id: generateUuid(),
        name: prompt,
        quickCreateQuestion: { ...request, rows: [row] },
        order,
        createdAt: Date.now(),
        primaryLanguage: language,
        primaryFormatId: formats[0]!.id,
        variants: Object.fromEntries(
          variants.map((variant, at) => [getVariantKey(language, formats[at]!.id, 'main'), variant]),
        ),
        layers: variants[0]!.layers,
      }
    })
}
