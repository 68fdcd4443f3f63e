import { isVoteButton } from '../../content/components/question.ts'
import { buildQuestionSlides } from '../../content/components/questionSlides.ts'
import { pollOptionKeys } from '../../content/components/questionSlots.ts'
import { fitTextAfterFill, withWords } from '../../content/pour/pourItem.ts'
import { initialKindState, type QuestionRequest } from '../../content/quickCreate/kindState.ts'
import { mergeInOneStep } from '../../hooks/themes/applyTheme.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Layer } from '../../layers/layer.ts'
import { getCanvasFormat } from '../../model/canvasFormats.ts'
import type { StoreSlide } from '../../model/records.ts'
import { getPrimaryKey, getVariantKey } from '../../model/variantKeys.ts'
import { withVariantLayers } from '../../model/variantLayers.ts'
import { textEngine } from '../../services/content/textEngine.ts'
import { isOptionId, triviaRowOf, usualSeconds, type TriviaRow } from './triviaText.ts'

const { getState: get, setState: set } = useEditorStore
const phoneFormatId = 'orvane-fluid'

interface Trivia {
  mode?: string
  correctOptionIds?: unknown[]
  durationMs?: number
}
const choiceOf = (layer: Layer): unknown => isVoteButton(layer) && layer.action!.options?.['choice']
const holdsTrivia = ({ group }: Layer) => Boolean(group?.trivia)
const isPrompt = ({ componentChildRole }: Layer) => componentChildRole === 'question'
const wordsOf = (layer: Layer | undefined) =>
  layer?.visible && typeof layer.text?.content === 'string' ? layer.text.content : ''

/** Null for a slide that asks no question with a right answer. */
export function readTriviaRow(slide: StoreSlide): TriviaRow | null {
  const { layers } =
    slide.variants[getVariantKey(slide.primaryLanguage, phoneFormatId, 'main')] ??
    slide.variants[getPrimaryKey(slide)] ??
    slide
  const trivia = layers.find(holdsTrivia)?.group?.trivia as Trivia | undefined
  if (!trivia || (trivia.mode ?? 'trivia') !== 'trivia') return null
  const answers = pollOptionKeys.map((id) => wordsOf(layers.find((layer) => choiceOf(layer) === id)))
  const seconds = Math.round((trivia.durationMs ?? 0) / 1000)
  const cells = [wordsOf(layers.find(isPrompt)), ...answers, trivia.correctOptionIds?.join(';') ?? '', `${seconds}`]
  return { ...triviaRowOf(cells), key: slide.id, slideId: slide.id }
}

function withQuestion(layer: Layer, row: TriviaRow): Layer {
  const { correct: correctOptionId, correctOptions: correctOptionIds, seconds } = row
  const trivia = { ...(layer.group?.trivia as Trivia), correctOptionId, correctOptionIds, durationMs: seconds * 1000 }
  if (holdsTrivia(layer)) return { ...layer, group: { ...layer.group, trivia } }
  const choice = choiceOf(layer)
  const content = isPrompt(layer) ? row.prompt : isOptionId(choice) ? row[choice] : null
  if (content === null || !layer.text) return layer
  return {
    ...fitTextAfterFill(withWords(layer, { content }), textEngine),
    visible: isPrompt(layer) || content.trim() !== '',
  }
}

function changeSlide(slide: StoreSlide, row: TriviaRow): StoreSlide {
  const renamed =
    slide.name === readTriviaRow(slide)?.prompt && row.prompt.trim() ? { ...slide, name: row.prompt.trim() } : slide
  return Object.entries(slide.variants).reduce((next, [key, { layers, languageCode }]) => {
    // A translation keeps its words, and takes the right answer and the time.
    const change = (layer: Layer) =>
      holdsTrivia(layer) || languageCode === slide.primaryLanguage ? withQuestion(layer, row) : layer
    return withVariantLayers(next, key, layers.map(change))
  }, renamed)
}

function addSlide(row: TriviaRow, fileId: string): string | null {
  const { availableFormats, activeLanguageCode } = get()
  const phone = availableFormats.some(({ id }) => id === phoneFormatId) ? undefined : getCanvasFormat(phoneFormatId)
  const request: QuestionRequest = {
    ...initialKindState('trivia')!,
    kind: 'question',
    rows: [{ ...row, prompt: row.prompt.trim() || 'Trivia question' }],
    mode: 'trivia',
    showResults: true,
    defaultQuestionMs: usualSeconds * 1000,
  }
  const [{ name, variants }] = buildQuestionSlides(
    request,
    [...availableFormats, ...(phone ? [phone] : [])],
    activeLanguageCode,
  ) as [StoreSlide]
  get().updatePresentationSettings(fileId, { mode: 'trivia' })
  return get().createSlide({ name, variants, fileId })
}

/** All formats of the slide or none, as one step for undo. */
export function commitTriviaRow(row: TriviaRow, fileId: string): { slideId: string } | { error: string } {
  if (get().activeFileId !== fileId)
    return { error: 'The open presentation changed — reopen the Content Grid to commit.' }
  try {
    const slideId = row.slideId ?? addSlide(row, fileId)
    if (!slideId) return { error: 'Could not create this slide.' }
    if (!get().slides.some(({ id }) => id === slideId)) return { error: 'This row’s slide no longer exists.' }
    const merge = (slides: readonly StoreSlide[]) =>
      slides.flatMap((one) => (one.id === slideId ? changeSlide(one, row) : []))
    if (row.slideId) mergeInOneStep(set, get, 'Edit question', merge, fileId)
    return { slideId }
  } catch (error) {
    return { error: (error instanceof Error && error.message) || 'Commit failed' }
  }
}
