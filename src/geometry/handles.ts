import type { Rect } from './transform.ts'

/** The eight handles of a box, by compass. */
export type Handle = 'nw' | 'n' | 'ne' | 'e' | 'se' | 's' | 'sw' | 'w'

const handleLimits = { smallestBoxPx: 10, largestSkewDegrees: 80 }

/** The opposite edge stays where it is, also when the box is dragged past it. */
export function resizeRectByHandle(rect: Rect, handle: Handle, dx: number, dy: number): Rect {
  const smallest = handleLimits.smallestBoxPx
  let { x, y, width, height } = rect
  if (handle.includes('w')) {
    x = Math.min(x + dx, x + width - smallest)
    width = rect.x + width - x
  } else if (handle.includes('e')) width = Math.max(width + dx, smallest)
  if (handle.includes('n')) {
    y = Math.min(y + dy, y + height - smallest)
    height = rect.y + height - y
  } else if (handle.includes('s')) height = Math.max(height + dy, smallest)
  return { x, y, width, height }
}

/** Adds a drag of an edge to an angle; `reach` is the distance from the centre to that edge. */
function skewed(angle: number, drag: number, reach: number): number {
  const limit = handleLimits.largestSkewDegrees
  const next = (Math.atan(Math.tan((angle * Math.PI) / 180) + drag / reach) * 180) / Math.PI
  return Math.min(limit, Math.max(-limit, next))
}

export function skewByHandle(
  handle: Handle,
  dx: number,
  dy: number,
  rect: Rect,
  skewX: number,
  skewY: number,
): { skewX: number; skewY: number } {
  if ((handle === 'n' || handle === 's') && rect.height > 0)
    return { skewX: skewed(skewX, handle === 's' ? dx : -dx, rect.height / 2), skewY }
  if ((handle === 'e' || handle === 'w') && rect.width > 0)
    return { skewX, skewY: skewed(skewY, handle === 'e' ? dy : -dy, rect.width / 2) }
  return { skewX, skewY }
}

export function scaleRectsByHandle<T extends { rect: Rect }>(
  group: Rect,
  items: readonly T[],
  handle: Handle,
  dx: number,
  dy: number,
): T[] {
  const next = resizeRectByHandle(group, handle, dx, dy)
  const fixed = (before: string, after: string, start: number, size: number) => {
    if (handle.includes(before)) return start + size
    return handle.includes(after) ? start : start + size / 2
  }
  const fixedX = fixed('w', 'e', group.x, group.width)
  const fixedY = fixed('n', 's', group.y, group.height)
  const factorX = next.width / Math.max(group.width, 0.001)
  const factorY = next.height / Math.max(group.height, 0.001)
  const smallest = handleLimits.smallestBoxPx
  return items.map((item) => ({
    ...item,
    rect: {
      x: fixedX + (item.rect.x - fixedX) * factorX,
      y: fixedY + (item.rect.y - fixedY) * factorY,
      width: Math.max(smallest, item.rect.width * factorX),
      height: Math.max(smallest, item.rect.height * factorY),
    },
  }))
}
