import type { Fill } from '../../fills/fill.ts'
import { getLayerFills, withLayerFills } from '../../layers/fillLists.ts'
import type { Layer } from '../../layers/layer.ts'
import { isVoteButton } from './question.ts'

export type StateLook = NonNullable<Layer['states']>[string]

const fadedOpacity = 0.3
const outlineWidth = 10

const isInk = ({ scope = 'glyph' }: Fill) => scope === 'glyph'
/** A look for the plate of a text alone leaves the letters their colour. */
const fillsInLook = (layer: Layer, fills: Fill[]) =>
  layer.type === 'text' && !fills.some(isInk) ? [...fills, ...getLayerFills(layer).filter(isInk)] : fills

function applyStateLook(layer: Layer, { opacity = layer.opacity, fills, strokes }: StateLook): Layer {
  const filled = { ...layer, opacity, ...(fills && withLayerFills(layer, fillsInLook(layer, fills))) }
  const holder = (['shape', 'text', 'vector', 'group', 'frame'] as const).find((type) => type === layer.type)
  return strokes && holder ? { ...filled, [holder]: { ...filled[holder], strokes } } : filled
}

/** The layer in one of its states. An answer that was given no look for it stands out when it is right, else it fades. */
export function layerInState(layer: Layer, state: string, accent: string): Layer {
  const look = layer.states?.[state]
  if (!isVoteButton(layer) || !['correct', 'incorrect'].includes(state))
    return look ? applyStateLook(layer, look) : layer
  const isCorrect = state === 'correct'
  const shown = { ...layer, opacity: isCorrect ? 1 : fadedOpacity }
  if (look) return applyStateLook(shown, look)
  const outline = { strokes: undefined, strokeEnabled: true, stroke: accent, strokeWidth: outlineWidth }
  return isCorrect && layer.shape ? { ...shown, shape: { ...layer.shape, ...outline } } : shown
}
