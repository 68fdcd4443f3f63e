import { resolveTextContent } from '../text/resolveText.ts'
import type { Layer } from './layer.ts'

const stepOf = (layer: Layer): number => {
  const { buildStep } = layer as { buildStep?: number }
  return buildStep && buildStep > 0 ? buildStep : 0
}

/** What a slide shows at a click; without a step, everything. */
export const layersAtStep = (layers: readonly Layer[], step: number | null | undefined): readonly Layer[] =>
  step === null || step === undefined ? layers : layers.filter((layer) => stepOf(layer) <= step)

/** How many lines of a text are shown at a click; null for a text that comes all at once. */
export function revealedLines(layer: Layer, step: number | null | undefined): number | null {
  if (step === null || step === undefined || layer.text?.revealBy !== 'line') return null
  return Math.max(0, step - Math.max(1, stepOf(layer)) + 1)
}

/** The clicks after which a slide shows everything. */
export function countBuildClicks(layers: readonly Layer[]): number {
  const lastStep = (layer: Layer): number => {
    if (!layer.visible || layer.text?.revealBy !== 'line') return stepOf(layer)
    return Math.max(1, stepOf(layer)) + resolveTextContent(layer.text.content).split('\n').length - 1
  }
  return layers.reduce((most, layer) => Math.max(most, lastStep(layer)), 0)
}
