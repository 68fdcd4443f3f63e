import type { Layer } from './layer.ts'
import type { Size } from './mask.ts'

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

/** The box that a question takes when it is switched to a layout. */
export function componentLayoutRect(layoutId: string, { width, height }: Size): Size & { x: number; y: number } {
  if (layoutId === 'lower-third') {
    const top = Math.round((height * 2) / 3)
    return { x: 0, y: top, width, height: height - top }
  }
  if (layoutId === 'side-third') {
    const left = Math.round((width * 2) / 3)
    return { x: left, y: 0, width: width - left, height }
  }
  return { x: 0, y: 0, width, height }
}
