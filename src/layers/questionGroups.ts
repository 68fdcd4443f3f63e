import type { Layer } from './layer.ts'

/** A group that the audience answers: its settings name the right option and how long there is to answer. */
export const isInteractiveQuestionGroup = (layer: Layer | null | undefined): boolean =>
  layer?.type === 'group' && typeof layer.group?.trivia === 'object' && layer.group.trivia !== null

export const getSlideTrivia = (slide: { layers: readonly Layer[] }): Record<string, unknown> | null =>
  (slide.layers.find(isInteractiveQuestionGroup)?.group?.trivia as Record<string, unknown> | undefined) ?? null

export const withTriviaSettings = (layers: readonly Layer[], settings: Record<string, unknown>): Layer[] =>
  layers.map((layer) => {
    if (!isInteractiveQuestionGroup(layer)) return layer
    const trivia = { ...(layer.group!.trivia as object), ...settings }
    return { ...layer, group: { ...layer.group, trivia } }
  })
