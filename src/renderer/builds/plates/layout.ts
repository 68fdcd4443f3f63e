import { Container, Matrix, type Renderer, type RenderTexture } from 'pixi.js'
import { drawInto } from '../../gpu/targets.ts'
import type { PlacedSheet } from '../../text/glyphSheet.ts'
import { createPixelTarget } from './passes.ts'
import { clampRect, emptyRect, expandRect, isEmptyRect, unionRect, type Rect } from './rects.ts'

/** A part of a text that lies above or below its other parts: one shadow, stroke or fill of all its letters. */
export interface BakeRow {
  node: Container
  kind: 'shadow' | 'stroke' | 'fill'
  /** From the letters to their shadow. */
  shift: { x: number; y: number }
}
/** The pixels on which a text is cut: large enough for all of its ink. */
export interface Region {
  /** In the space of the text. */
  x: number
  y: number
  width: number
  height: number
  resolution: number
}
export interface RowLayout {
  row: BakeRow
  /** In the region. */
  bounds: Rect
  shift: { x: number; y: number }
  /** How far its ink may lie from the letters. */
  reachPx: number
}

const MARGIN = 2

function filterPadding(node: Container): number {
  const filters = (node.filters as readonly { padding: number }[] | undefined) ?? []
  return Math.max(0, ...filters.map(({ padding }) => padding), ...node.children.map(filterPadding))
}

/** Where a child paints, in its parent's space. */
export function boundsInAncestor(node: Container): Rect {
  const { minX, minY, maxX, maxY } = node.getLocalBounds()
  if (!(maxX > minX && maxY > minY)) return emptyRect
  node.updateLocalTransform()
  const corners = [
    { x: minX, y: minY },
    { x: maxX, y: minY },
    { x: maxX, y: maxY },
    { x: minX, y: maxY },
  ].map((corner) => node.localTransform.apply(corner))
  const [xs, ys] = [corners.map(({ x }) => x), corners.map(({ y }) => y)]
  const rect = { x0: Math.min(...xs), y0: Math.min(...ys), x1: Math.max(...xs), y1: Math.max(...ys) }
  return expandRect(rect, filterPadding(node))
}

const boxOf = ({ origin: { x, y }, boxWidth, boxHeight }: PlacedSheet): Rect => ({
  x0: x,
  y0: y,
  x1: x + boxWidth,
  y1: y + boxHeight,
})

/** On the pixels on which the text was painted: else its pieces would look softer than the text at rest. */
export function findRegion(
  rows: readonly BakeRow[],
  units: readonly PlacedSheet[],
  grid: { x: number; y: number },
  resolution: number,
): Region | null {
  const ink = [...units.map(boxOf), ...rows.map(({ node }) => boundsInAncestor(node))]
  const bounds = ink.reduce(unionRect, emptyRect)
  if (isEmptyRect(bounds)) return null
  const snap = (value: number, from: number) => from + Math.floor((value - MARGIN - from) * resolution) / resolution
  const [x, y] = [snap(bounds.x0, grid.x), snap(bounds.y0, grid.y)]
  const size = (from: number, to: number) => Math.ceil((to + MARGIN - from) * resolution)
  return { x, y, width: size(x, bounds.x1), height: size(y, bounds.y1), resolution }
}

const toPixels = ({ x, y, resolution }: Region, rect: Rect): Rect =>
  isEmptyRect(rect)
    ? emptyRect
    : {
        x0: Math.floor((rect.x0 - x) * resolution),
        y0: Math.floor((rect.y0 - y) * resolution),
        x1: Math.ceil((rect.x1 - x) * resolution),
        y1: Math.ceil((rect.y1 - y) * resolution),
      }

/** The boxes of the letters in the region. */
export const glyphRects = (region: Region, units: readonly PlacedSheet[]): Rect[] =>
  units.map((unit) => expandRect(clampRect(toPixels(region, boxOf(unit)), region.width, region.height), 1))

export function layOutRow(region: Region, row: BakeRow, glyphs: Rect): RowLayout {
  const inside = toPixels(region, boundsInAncestor(row.node))
  const bounds = clampRect(inside, region.width, region.height)
  const shift = { x: Math.round(row.shift.x * region.resolution), y: Math.round(row.shift.y * region.resolution) }
  const { x0, y0, x1, y1 } = expandRect(glyphs, 0, shift.x, shift.y)
  const isEmpty = isEmptyRect(bounds) || isEmptyRect(glyphs)
  const past = isEmpty ? 0 : Math.max(0, x0 - bounds.x0, y0 - bounds.y0, bounds.x1 - x1, bounds.y1 - y1)
  return { row, bounds, shift, reachPx: past + 2 }
}

/** Draws each row alone, and puts all of them back. */
export function drawRows(
  renderer: Renderer,
  root: Container,
  rows: readonly BakeRow[],
  { x, y, width, height, resolution }: Region,
): RenderTexture[] {
  const sheet = new Container()
  const children = [...root.children]
  const drawn: RenderTexture[] = []
  try {
    for (const { node } of rows) {
      const target = createPixelTarget('plate-row', width, height, resolution)
      drawn.push(target)
      sheet.addChild(node)
      drawInto(renderer, sheet, target, new Matrix().translate(-x, -y))
      sheet.removeChildren()
    }
    return drawn
  } catch (error) {
    drawn.forEach((texture) => texture.destroy(true))
    throw error
  } finally {
    root.removeChildren()
    if (children.length) root.addChild(...children)
    sheet.destroy()
  }
}
