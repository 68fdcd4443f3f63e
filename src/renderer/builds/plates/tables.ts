import type { Spot } from './packing.ts'
import { emptyRect, isEmptyRect, rectHeight, rectWidth, type Rect } from './rects.ts'

/** Side of the squares for which the programs know the pieces near by. */
export const TILE_PX = 32
/** Texels per tile: how many pieces there are, then each of them. */
export const TILE_SLOTS = 16

const clamp16 = (value: number) => Math.min(65535, Math.max(0, Math.round(value)))

/** A texel holds two values of 16 bits. */
export function writeTexel(bytes: Uint8Array, texel: number, first: number, second: number): void {
  const [a, b] = [clamp16(first), clamp16(second)]
  bytes.set([a & 255, a >> 8, b & 255, b >> 8], texel * 4)
}

export interface TexelTable {
  bytes: Uint8Array
  width: number
  height: number
}
export interface UnitRow {
  rect: Rect
  atlas: Spot
  anchor?: Spot
}

export function encodeUnitTable(rows: readonly UnitRow[]): TexelTable {
  const height = Math.max(1, rows.length)
  const bytes = new Uint8Array(4 * 4 * height)
  for (const [index, { rect, atlas, anchor = { x: 0, y: 0 } }] of rows.entries()) {
    writeTexel(bytes, index * 4, rect.x0, rect.y0)
    writeTexel(bytes, index * 4 + 1, rectWidth(rect), rectHeight(rect))
    writeTexel(bytes, index * 4 + 2, atlas.x, atlas.y)
    writeTexel(bytes, index * 4 + 3, anchor.x, anchor.y)
  }
  return { bytes, width: 4, height }
}

/** For each tile the pieces that touch it. A crowded tile keeps the first ones. */
export function encodeCandidates(rects: readonly Rect[], width: number, height: number): TexelTable {
  const columns = Math.max(1, Math.ceil(width / TILE_PX))
  const rows = Math.max(1, Math.ceil(height / TILE_PX))
  const bytes = new Uint8Array(columns * rows * TILE_SLOTS * 4)
  const counts = new Uint8Array(columns * rows)
  for (const [index, rect] of rects.entries()) {
    if (isEmptyRect(rect)) continue
    const [right, bottom] = [Math.ceil(rect.x1 / TILE_PX), Math.ceil(rect.y1 / TILE_PX)]
    for (let y = Math.floor(rect.y0 / TILE_PX); y < Math.min(bottom, rows); y++)
      for (let x = Math.floor(rect.x0 / TILE_PX); x < Math.min(right, columns); x++) {
        const count = counts[y * columns + x]! + 1
        if (count >= TILE_SLOTS) continue
        counts[y * columns + x] = count
        writeTexel(bytes, y * TILE_SLOTS * columns + x, count, 0)
        writeTexel(bytes, (y * TILE_SLOTS + count) * columns + x, index, 0)
      }
  }
  return { bytes, width: columns, height: rows * TILE_SLOTS }
}

/** The jumps after which every pixel within a distance has heard of its nearest letter. */
export function jfaSteps(distance: number): number[] {
  const steps = [2 ** Math.ceil(Math.log2(Math.max(1, distance)))]
  while (steps.at(-1)! > 1) steps.push(steps.at(-1)! / 2)
  return [...steps, 1]
}

export interface ReadBack {
  bytes: Uint8Array
  /** Bytes from one line to the next. */
  stride: number
  bgra: boolean
}

/** Where the ink of each piece is, row by row. */
export function decodeInkReadback({ bytes, stride, bgra }: ReadBack, units: number, rows: number): Rect[][] {
  const [red, blue] = bgra ? [2, 0] : [0, 2]
  const pair = (at: number) => [bytes[at + red]! + 256 * bytes[at + 1]!, bytes[at + blue]! + 256 * bytes[at + 3]!]
  return Array.from({ length: rows }, (_row, row) =>
    Array.from({ length: units }, (_unit, unit) => {
      const at = row * stride + unit * 8
      const [x0, x1] = pair(at) as [number, number]
      const [y0, y1] = pair(at + 4) as [number, number]
      return x1 > x0 && y1 > y0 ? { x0, y0, x1, y1 } : emptyRect
    }),
  )
}
