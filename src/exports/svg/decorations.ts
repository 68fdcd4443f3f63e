import { isDistorted } from '../../geometry/distort.ts'
import { adjustmentRowsOf } from '../../layers/adjustments.ts'
import type { Layer } from '../../layers/layer.ts'
import { hasGroupStack } from '../../renderer/layers/groupStack.ts'
import { countSongChords, isTextLayer, layoutFields } from '../../renderer/text/textLayout.ts'
import { getTextStrokes } from '../../renderer/text/textStrokes.ts'
import { resolveVisibleFills, solidFillColor } from './fills.ts'

const isMasked = ({ masks = [] }: Layer) => masks.some((mask) => mask?.visible)
const isFeathered = ({ edgeFeather }: Layer) =>
  Object.values((edgeFeather ?? {}) as Record<string, unknown>).some((share) => Number(share) > 0)

/** Shadows, glows and bevels. The stroke that older texts keep among them is one that SVG has. */
function hasStyles({ effects = {} }: Layer): boolean {
  const shadows = (effects['shadows'] ?? []) as { enabled?: boolean }[]
  return (
    shadows.some((shadow) => shadow.enabled) ||
    Object.entries(effects).some(
      ([name, value]) => value === true && /[a-z]Enabled$/.test(name) && !name.startsWith('stroke'),
    )
  )
}

/** What changes a layer's picture as a whole, often beyond its box: only the renderer can draw that. */
export const isDecorated = (layer: Layer): boolean =>
  isMasked(layer) ||
  isFeathered(layer) ||
  hasStyles(layer) ||
  adjustmentRowsOf(layer).length > 0 ||
  isDistorted(layer.distort) ||
  Boolean(layer.skewX || layer.skewY) ||
  (layer.type === 'group' && hasGroupStack(layer))

/** Letters in one plain colour, with nothing behind or above them, in words that are known now. */
export function canWriteText(layer: Layer): boolean {
  if (!isTextLayer(layer)) return false
  const { content, fills = [] } = layer.text
  const words = typeof content === 'string' ? content : 'literal' in content ? '' : null
  const isOnLetters = ({ scope = 'glyph' }: { scope?: string }) => scope === 'glyph'
  return (
    words !== null &&
    !/\{[^{}]+\}/.test(words) &&
    !countSongChords(layoutFields(layer.text).songLines) &&
    resolveVisibleFills(fills).every(isOnLetters) &&
    solidFillColor(fills, () => '#000000') !== null &&
    getTextStrokes(layer).every(isOnLetters)
  )
}
