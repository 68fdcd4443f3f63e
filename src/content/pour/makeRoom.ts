import type { Rect } from '../../geometry/transform.ts'
import type { Layer, TextRecord } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { resolveTextContent } from '../../text/resolveText.ts'

const bottomOf = ({ y, height }: Rect) => y + height
const platesOf = ({ text }: Layer) =>
  [...(text?.fills ?? []), ...(text?.strokes ?? [])].filter(({ scope = 'glyph' }) => scope !== 'glyph')
/** Its words stand on a plate, as those of a button. */
export const hasPlate = (layer: Layer): boolean => platesOf(layer).length > 0
/** With its plate, which stands out over the box. */
function outlineOf(layer: Layer): Rect {
  const pad = hasPlate(layer)
    ? Math.max(layer.text!.backgroundAdjust?.padY ?? 0, ...platesOf(layer).map(({ adjust }) => adjust?.padY ?? 0))
    : 0
  return { x: layer.x, y: layer.y - pad, width: layer.width, height: layer.height + 2 * pad }
}
const wordedIn = (layers: readonly Layer[]) => layers.filter((layer) => layer.text?.content && !layer.parentId)

/** The quietest of a slide's own texts: an added one takes its colour, and is no larger. */
export const quietestText = (layers: readonly Layer[]): Layer | undefined =>
  wordedIn(layers)
    .filter((layer) => !hasPlate(layer))
    .sort((a, b) => a.text!.fontSize - b.text!.fontSize)[0]

/** Without measuring, so rather too much. */
function heightFor({ content, fontSize, lineHeight = 1.3 }: TextRecord, width: number): number {
  const rows = resolveTextContent(content)
    .split('\n')
    .map((line) => Math.ceil((line.length * fontSize * 0.58) / width) || 1)
  return Math.ceil(
    Math.min(
      5,
      rows.reduce((sum, count) => sum + count),
    ) *
      fontSize *
      lineHeight +
      fontSize * 0.2,
  )
}

/** What of a template stands with its texts, and so moves with them. */
function blockOf(layers: readonly Layer[], texts: readonly Rect[], canvas: Size): Layer[] {
  const reach = canvas.height * 0.08
  const [top, bottom] = [Math.min(...texts.map(({ y }) => y)) - reach, Math.max(...texts.map(bottomOf)) + reach]
  return layers.filter(
    (layer) => !layer.parentId && layer.y >= top && bottomOf(layer) <= bottom && layer.height < canvas.height * 0.9,
  )
}

/**
 * The layers with one more text: under the others, but above a button that ends them. A template's own layers move apart
 * for it; what somebody placed by hand stays where it is.
 */
export function withRoomForText(layers: readonly Layer[], added: Layer, canvas: Size): Layer[] {
  const texts = wordedIn(layers).sort((a, b) => bottomOf(a) - bottomOf(b))
  const isLent = texts.every((layer) => layer.templateProvenance ?? /^(auto|field)-/.test(layer.id))
  const above = texts.slice(0, isLent ? texts.findLastIndex((layer) => !hasPlate(layer)) + 1 || undefined : undefined)
  const column =
    isLent && texts.length
      ? texts.toSorted((a, b) => b.width - a.width)[0]!
      : { x: canvas.width * 0.1, width: canvas.width * 0.8 }
  const box = {
    ...added,
    x: Math.round(column.x),
    width: Math.round(column.width),
    height: heightFor(added.text!, column.width),
  }
  if (!texts.length) return [...layers, { ...box, y: Math.round((canvas.height - box.height) / 2) }]
  const line = Math.max(...above.map(outlineOf).map(bottomOf))
  const gap = Math.round(added.text!.fontSize * 0.6)
  if (!isLent) return [...layers, { ...box, y: Math.round(Math.min(line + gap, canvas.height - box.height)) }]
  const block = blockOf(layers, texts, canvas)
  const outlines = [...block, ...texts].map(outlineOf)
  const margin = canvas.height * 0.05
  const roomAbove = Math.max(0, Math.min(...outlines.map(({ y }) => y)) - margin)
  const roomBelow = Math.max(0, canvas.height - margin - Math.max(...outlines.map(bottomOf)))
  const needed = Math.max(gap * 3, Math.min(gap + box.height, roomAbove + roomBelow))
  const up = Math.round(Math.min(roomAbove, Math.max(needed / 2, needed - roomBelow)))
  const moved = layers.map((layer) => {
    if (!block.includes(layer)) return layer
    if (bottomOf(layer) <= line + 1) return { ...layer, y: layer.y - up }
    // A card behind the texts grows with them.
    return layer.y < line && !layer.text
      ? { ...layer, y: layer.y - up, height: layer.height + needed }
      : { ...layer, y: layer.y + needed - up }
  })
  return [...moved, { ...box, y: Math.round(line + gap - up), height: Math.round(needed - gap) }]
}
