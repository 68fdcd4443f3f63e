import { isVoteButton } from '../../content/components/question.ts'
import { layerInState } from '../../content/components/stateLooks.ts'
import { layoutStandingsList, layoutStandingsPodium, standingsPalette } from '../../content/components/standings.ts'
import type { Fill } from '../../fills/fill.ts'
import { getLayerFills } from '../../layers/fillLists.ts'
import { fitLayersToCanvas } from '../../layers/fitLayers.ts'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { pickVariantEntry } from '../../model/pickVariantEntry.ts'
import type { TriviaSettings } from '../../model/presentationSettings.ts'
import type { HeskFile, HeskSlide } from '../../model/records.ts'
import { findTriviaQuestionGroup } from '../../presenting/console/index.ts'
import type { TriviaQuestion } from '../../services/orvane/client/index.ts'
import { resolveTextContent } from '../../text/resolveText.ts'
import { livePalette } from '../../ui/theme/livePalette.ts'

const choiceOf = ({ action }: Layer) => String((action?.options?.['choice'] as string | number | undefined) ?? '')
const colorOf = (fills: readonly Fill[] | undefined) =>
  fills?.findLast(({ type, visible }) => type === 'color' && visible !== false)?.color

/** What a phone needs to draw an answer's button as it was designed, in each state that it has. */
function voteOptionLooks(layer: Layer): object {
  const own = {
    labelColor: layer.type === 'text' ? undefined : colorOf(layer.text?.fills),
    cornerRadius: layer.shape?.cornerRadius,
  }
  const states = {
    ...layer.states,
    idle: { fills: getLayerFills(layer), strokes: layer.shape?.strokes, ...layer.states?.['idle'] },
  }
  return Object.fromEntries(
    Object.entries(states as NonNullable<Layer['states']>).map(([name, { fills, strokes, opacity }]) => [
      name,
      { ...own, color: colorOf(fills), opacity, strokeWidth: strokes?.[0]?.width },
    ]),
  )
}

/** Null for a slide that asks nothing, or whose answers are only to be read. */
export function buildTriviaQuestion(slide: HeskSlide | undefined, settings: TriviaSettings): TriviaQuestion | null {
  const { group, children = [] } = findTriviaQuestionGroup(slide) ?? {}
  const answers = children.filter((child) => isVoteButton(child) && child.visible !== false)
  if (!slide || !group || !answers.length) return null
  const own = group.group!.trivia as Partial<TriviaQuestion> & { mode?: string }
  if (own.mode === 'static') return null
  const wordsOf = (layer?: Layer) =>
    resolveTextContent(layer?.text?.content, { primaryLanguage: slide.primaryLanguage })
  const correctOptionIds = own.correctOptionIds ?? (own.correctOptionId ? [own.correctOptionId] : [])
  return {
    id: slide.id,
    question: wordsOf(children.find(({ componentChildRole }) => componentChildRole === 'question')),
    options: answers.map((answer) => ({ id: choiceOf(answer), label: wordsOf(answer), look: voteOptionLooks(answer) })),
    correctOptionId: correctOptionIds[0] ?? '',
    correctOptionIds,
    durationMs: own.durationMs || slide.displayDurationMs || settings.defaultQuestionMs,
    basePoints: settings.basePoints,
  }
}

/** The right answers stand out and the others fade, each in its own look where it has one. */
export const applyVoteRevealStates = (layers: readonly Layer[], correctIds: readonly string[]): Layer[] =>
  layers.map((layer) => {
    const state = correctIds.includes(choiceOf(layer)) ? 'correct' : 'incorrect'
    return isVoteButton(layer) ? layerInState(layer, state, livePalette.accent) : layer
  })

/** The presentation's own leaderboard slide, else the program's. */
export function buildTriviaStandingsState({ slides }: HeskFile, size: Size, final: boolean, formatId: string) {
  const own = slides.find(({ designRole }) => designRole === 'leaderboard')
  const variant = own && pickVariantEntry(own, formatId)?.[1]
  const backgroundColor = variant ? (variant.backgroundColor ?? null) : livePalette.pageBg
  const made = () =>
    size.width > size.height
      ? layoutStandingsPodium(size, standingsPalette, final)
      : layoutStandingsList(size, standingsPalette, { titlePct: 0.1, climbingPct: 0.16, podiumWeight: 1.5, final })
  const layers = variant
    ? fitLayersToCanvas(variant.layers, variant.canvasSize, size)
    : made().map((layer, zIndex) => ({ ...layer, id: `standings-${zIndex}`, zIndex }))
  return { layers, backgroundColor, backgroundEnabled: backgroundColor !== null, backgroundUrl: null }
}
