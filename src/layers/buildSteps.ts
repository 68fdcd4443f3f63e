import { resolveTextContent } from '../text/resolveText.ts'
import type { Layer } from './layer.ts'

/** 0 for a layer that comes with its slide. */
export const stepOf = ({ buildStep }: Layer): number => (buildStep && buildStep > 0 ? buildStep : 0)

/** What a slide shows at a click; without a step, everything. */
export const layersAtStep = (layers: readonly Layer[], step: number | null | undefined): readonly Layer[] =>
  step === null || step === undefined ? layers : layers.filter((layer) => stepOf(layer) <= step)

/** How many lines of a text are shown at a click; null for a text that comes all at once. */
export function revealedLines(layer: Layer, step: number | null | undefined): number | null {
  if (step === null || step === undefined || layer.text?.revealBy !== 'line') return null
  return Math.max(0, step - Math.max(1, stepOf(layer)) + 1)
}

/** The clicks that bring a layer, or its lines; null for one that comes with its slide. */
export function clicksOfLayer(layer: Layer): { first: number; last: number } | null {
  const step = stepOf(layer)
  if (!layer.visible || layer.text?.revealBy !== 'line') return step ? { first: step, last: step } : null
  const first = Math.max(1, step)
  return { first, last: first + resolveTextContent(layer.text.content).split('\n').length - 1 }
}

/** The clicks after which a slide shows everything. */
export const slideBuildStepCount = (layers: readonly Layer[]): number =>
  layers.reduce((most, layer) => Math.max(most, clicksOfLayer(layer)?.last ?? 0), 0)
