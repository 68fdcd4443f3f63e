import { roleCategoryOf, roleOfLayer } from '../../content/pour/roles.ts'
import { legibilityFloor } from '../../content/pour/textFit.ts'
import { unionOfRects, type Rect } from '../../geometry/transform.ts'
import { resolveTextContent } from '../../text/resolveText.ts'
import { scaleLayers } from '../components.ts'
import type { Layer } from '../layer.ts'
import { getLayerMediaSource } from '../layerMedia.ts'
import type { Size } from '../mask.ts'
import type { ReflowUnit } from './reflowUnits.ts'

/** A little more than a letter's mean width, in its size: better a box with air than words that run out of it. */
const letterWidth = 0.6

const shownSize = ({ text }: Layer) => text!.fittedFontSize ?? text!.fontSize
const wordsOf = ({ text }: Layer) => resolveTextContent(text!.content)

function rowsOf(words: string, fontSize: number, width: number): number {
  const room = Math.max(1, Math.floor(width / (fontSize * letterWidth)))
  let rows = 0
  for (const line of words.split('\n')) {
    let used = Infinity
    for (const { length } of line.split(' ')) {
      const goesOn = used + 1 + length <= room
      used = goesOn ? used + 1 + length : length
      if (!goesOn) rows++
    }
  }
  return rows
}

/** At its share of its size, but never below what is read from the back of a room, nor so large that a word breaks. */
function sizeFor(layer: Layer, scale: number, width: number, to: Size): number {
  const size = shownSize(layer)
  const floor = Math.ceil(legibilityFloor(roleCategoryOf(roleOfLayer(layer)), to.height))
  // Small print without a role was meant to be small.
  const wanted = Math.max(size * scale, layer.role ? floor : Math.min(floor, size))
  const longest = Math.max(
    1,
    ...wordsOf(layer)
      .split(/\s/)
      .map(({ length }) => length),
  )
  return Math.min(wanted, width / (longest * letterWidth))
}

function rewrapText(layer: Layer, scale: number, width: number, to: Size): Layer {
  const growth = sizeFor(layer, scale, width, to) / shownSize(layer)
  const scaled = scaleLayers([layer], { scaleX: growth, scaleY: growth })[0]!
  const { lineHeight = 1.2, letterSpacing = 0, textCase, resize } = layer.text!
  const spread =
    1 + (textCase === 'upper' ? 0.15 : 0) + (letterSpacing > 0 && letterSpacing < 1 ? letterSpacing / letterWidth : 0)
  const needed = rowsOf(wordsOf(layer), shownSize(scaled) * spread, width) * shownSize(scaled) * lineHeight
  const text = { ...scaled.text!, ...(resize === 'auto-width' && { resize: 'auto-height' as const }) }
  return { ...scaled, text, width, height: Math.ceil(Math.max(scaled.height, needed)) }
}

/** Texts that stand upright, with nothing but plain shapes: these can be set anew. A picture can only be scaled. */
export const canRewrap = (block: readonly ReflowUnit[]): boolean =>
  block.some(({ root }) => root.text) &&
  block.every(
    ({ layers: [layer, ...others] }) =>
      !others.length &&
      !layer!.rotation &&
      !layer!.pivotOverride &&
      (layer!.text ? !layer!.text['textPath'] : layer!.type === 'shape' && !getLayerMediaSource(layer)),
  )

/** A short rule or a bracket keeps its shape, and its side of the block. */
function placeOrnament({ x, width }: Rect, whole: Rect, scale: number, newWidth: number): number {
  const [left, right] = [x - whole.x, whole.x + whole.width - x - width]
  if (Math.min(left, right) > whole.width * 0.2)
    return ((left + width / 2) / whole.width) * newWidth - (width * scale) / 2
  return left < right ? left * scale : newWidth - (right + width) * scale
}

/**
 * A block in a narrower column, from the corner 0, 0. Its texts keep their size and take more rows; all below them moves
 * down, so that rules and bars stay where they were between them.
 */
export function rewrapBlock(block: readonly ReflowUnit[], scale: number, mostWidth: number, to: Size): Layer[] {
  const whole = unionOfRects(block.map(({ box }) => box))
  const newWidth = Math.min(whole.width * scale, mostWidth)
  const across = newWidth / whole.width
  const texts = new Map(
    block.filter(({ root }) => root.text).map(({ root }) => [root, rewrapText(root, scale, root.width * across, to)]),
  )
  const growthAbove = (y: number, layer: Layer, next: Layer) =>
    (next.height - layer.height * scale) * Math.min(1, Math.max(0, (y - layer.y) / layer.height))
  const down = (y: number) =>
    [...texts].reduce((sum, [layer, next]) => sum + growthAbove(y, layer, next), (y - whole.y) * scale)
  return block.map(({ root }) => {
    const [x, y, text] = [(root.x - whole.x) * across, down(root.y), texts.get(root)]
    if (text) return { ...text, x, y }
    const [isLong, isTall] = [
      root.width > whole.width * 0.3,
      [...texts.keys()].some(({ height }) => root.height >= height * 0.9),
    ]
    const scaled = scaleLayers([root], { scaleX: scale, scaleY: scale })[0]!
    const wide = isLong ? { x, width: root.width * across } : { x: placeOrnament(root, whole, scale, newWidth) }
    return { ...scaled, ...wide, y, ...(isTall && { height: down(root.y + root.height) - y }) }
  })
}
