/*
 * Places rectangles in rows, called shelves, filled from left to right and stacked downwards. Both
 * packers take their width from shelfWidth and their order from byHeight, but answer in the order
 * of the input. packShelves fits everything on one sheet or gives up, while packShelfPages opens
 * another page when a piece would pass the lower edge. Padding is kept between pieces and towards
 * the borders.
 */
import { isEmptyRect, rectHeight, rectWidth, type Rect } from './rects.ts'

export interface Spot {
  x: number
  y: number
}
export interface Sheet {
  width: number
  height: number
}

/** The tallest first, so that a shelf wastes little of its height. */
function byHeight(rects: readonly Rect[]): number[] {
  const filled = [...rects.keys()].filter((index) => !isEmptyRect(rects[index]!))
  return filled.toSorted((a, b) => rectHeight(rects[b]!) - rectHeight(rects[a]!))
}

/** About as wide as high. */
function shelfWidth(rects: readonly Rect[], padding: number, slack: number): number {
  const areas = rects.map((rect) =>
    isEmptyRect(rect) ? 0 : (rectWidth(rect) + padding) * (rectHeight(rect) + padding),
  )
  const widest = Math.max(0, ...rects.map(rectWidth))
  // Four pieces of 10 by 10 with padding 2 cover 4 * 144 = 576; the root 24 times a slack of 1.15,
  // rounded up, gives 28. The widest piece with its padding is the lower bound, so that a shelf
  // can hold at least one.
  return Math.max(widest + 2 * padding, Math.ceil(Math.sqrt(areas.reduce((sum, area) => sum + area, 0)) * slack))
}

/** Places for all rectangles on one sheet; null when it would be too large. */
export function packShelves(
  rects: readonly Rect[],
  padding: number,
  mostWidth: number,
  mostHeight: number,
): (Sheet & { origins: Spot[] }) | null {
  const widest = Math.max(0, ...rects.map(rectWidth))
  if (widest + 2 * padding > mostWidth) return null
  const width = Math.min(mostWidth, shelfWidth(rects, padding, 1.15))
  // Empty rectangles are skipped by byHeight and keep this place at 0, 0.
  const origins: Spot[] = rects.map(() => ({ x: 0, y: 0 }))
  let [x, y, shelf] = [padding, padding, 0]
  for (const index of byHeight(rects)) {
    const [w, h] = [rectWidth(rects[index]!), rectHeight(rects[index]!)]
    if (x + w + padding > width) [x, y, shelf] = [padding, y + shelf + padding, 0]
    origins[index] = { x, y }
    x += w + padding
    shelf = Math.max(shelf, h)
  }
  const height = Math.max(1, y + shelf + padding)
  return height > mostHeight ? null : { origins, width: Math.max(1, width), height }
}

/** Places for all rectangles on as many pages as they need; null when one is larger than a page. */
export function packShelfPages(
  rects: readonly Rect[],
  padding: number,
  edge: number,
): { pages: Sheet[]; placements: ((Spot & { page: number }) | null)[] } | null {
  if (rects.some((rect) => Math.max(rectWidth(rect), rectHeight(rect)) + 2 * padding > edge)) return null
  const width = Math.min(edge, shelfWidth(rects, padding, 1.1))
  const pages: Sheet[] = []
  const placements: ((Spot & { page: number }) | null)[] = rects.map(() => null)
  let [x, y, shelf] = [padding, padding, 0]
  for (const index of byHeight(rects)) {
    const [w, h] = [rectWidth(rects[index]!), rectHeight(rects[index]!)]
    if (x + w + padding > width) [x, y, shelf] = [padding, y + shelf + padding, 0]
    // A fresh page has room for any piece, since larger ones were refused above. The first piece
    // opens page 0 here too.
    if (!pages.length || y + h + padding > edge) {
      pages.push({ width: padding, height: 1 })
      ;[x, y, shelf] = [padding, padding, 0]
    }
    placements[index] = { page: pages.length - 1, x, y }
    x += w + padding
    shelf = Math.max(shelf, h)
    const page = pages.at(-1)!
    page.width = Math.max(page.width, x)
    page.height = Math.max(page.height, y + shelf + padding)
  }
  return { pages, placements }
}
