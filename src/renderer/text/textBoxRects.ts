import type { BoxAdjust } from '../../fills/fill.ts'

export interface Rect {
  x: number
  y: number
  width: number
  height: number
}
export interface TextBoxLayout {
  lineBoxes: readonly Rect[]
  snugBox?: Rect
  bounds: Rect
}

export function unionOfRects(rects: readonly Rect[]): Rect | null {
  if (!rects.length) return null
  const [x, y] = [Math.min(...rects.map((rect) => rect.x)), Math.min(...rects.map((rect) => rect.y))]
  const right = Math.max(...rects.map((rect) => rect.x + rect.width))
  const bottom = Math.max(...rects.map((rect) => rect.y + rect.height))
  return { x, y, width: right - x, height: bottom - y }
}

function uniform(lines: readonly Rect[]): Rect[] {
  const widest = lines.reduce<Rect | null>((best, line) => (best && best.width >= line.width ? best : line), null)
  return lines.map((line) => ({ ...line, x: widest!.x, width: widest!.width }))
}

function rectsOfScope(scope: string, { lineBoxes, snugBox, bounds }: TextBoxLayout): Rect[] | null {
  const lines = lineBoxes.length ? lineBoxes : snugBox ? [snugBox] : []
  if (scope === 'lines') return Array.from(lines)
  if (scope === 'lines-uniform') return uniform(lines)
  if (scope === 'lines-full') return lines.map((line) => ({ ...line, x: bounds.x, width: bounds.width }))
  if (scope === 'content') {
    const content = snugBox ?? unionOfRects(lineBoxes)
    // Around no words there is nothing to paint, however wide the padding.
    return content && (content.width > 0 ? [content] : [])
  }
  return [bounds]
}

/** What a background, border or shadow of a text covers; null for the letters themselves. */
export function textBoxRects(
  scope: string | null | undefined,
  layout: TextBoxLayout,
  { padX = 0, padY = 0, offsetX = 0, offsetY = 0 }: BoxAdjust = {},
): Rect[] | null {
  if (!scope || scope === 'glyph') return null
  const rects = rectsOfScope(scope, layout)
  return (
    rects?.map(({ x, y, width, height }) => ({
      x: x - padX + offsetX,
      y: y - padY + offsetY,
      width: width + 2 * padX,
      height: height + 2 * padY,
    })) ?? null
  )
}
