/** In whole pixels. Without width or height it is empty. */
export interface Rect {
  x0: number
  y0: number
  x1: number
  y1: number
}

export const emptyRect: Rect = Object.freeze({ x0: 0, y0: 0, x1: 0, y1: 0 })
export const rectWidth = ({ x0, x1 }: Rect): number => Math.max(0, x1 - x0)
export const rectHeight = ({ y0, y1 }: Rect): number => Math.max(0, y1 - y0)
export const isEmptyRect = (rect: Rect): boolean => !rectWidth(rect) || !rectHeight(rect)

export function clampRect({ x0, y0, x1, y1 }: Rect, width: number, height: number): Rect {
  const rect = { x0: Math.max(0, x0), y0: Math.max(0, y0), x1: Math.min(width, x1), y1: Math.min(height, y1) }
  return isEmptyRect(rect) ? emptyRect : rect
}

export function expandRect(rect: Rect, pad: number, dx = 0, dy = 0): Rect {
  if (isEmptyRect(rect)) return emptyRect
  return { x0: rect.x0 - pad + dx, y0: rect.y0 - pad + dy, x1: rect.x1 + pad + dx, y1: rect.y1 + pad + dy }
}

export function unionRect(a: Rect, b: Rect): Rect {
  if (isEmptyRect(a)) return b
  if (isEmptyRect(b)) return a
  return {
    x0: Math.min(a.x0, b.x0),
    y0: Math.min(a.y0, b.y0),
    x1: Math.max(a.x1, b.x1),
    y1: Math.max(a.y1, b.y1),
  }
}

/** Whether something within the bounds may lie in none of the rectangles. A cell that is covered only in part counts. */
export function hasUncoveredInk(bounds: Rect, rects: readonly Rect[], cell = 8): boolean {
  for (let y = bounds.y0; y < bounds.y1; y += cell)
    for (let x = bounds.x0; x < bounds.x1; x += cell) {
      const [right, bottom] = [Math.min(x + cell, bounds.x1), Math.min(y + cell, bounds.y1)]
      const covers = (rect: Rect) => rect.x0 <= x && rect.y0 <= y && rect.x1 >= right && rect.y1 >= bottom
      if (!rects.some(covers)) return true
    }
  return false
}
