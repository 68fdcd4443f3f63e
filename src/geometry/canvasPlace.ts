import type { Layer } from '../layers/layer.ts'
import { createLayerTree, type LayerTree } from '../layers/layerTree.ts'
import {
  applyMatrix,
  boundsOfPoints,
  getLayerMatrix,
  transformRectCorners,
  type Matrix,
  type Rect,
} from './transform.ts'

/** What `inner` maps, mapped on by `outer`. */
export function multiplyMatrices(outer: Matrix, inner: Matrix): Matrix {
  const [a, b, c, d] = outer
  const [e, f, g, h, tx, ty] = inner
  const { x, y } = applyMatrix(outer, { x: tx, y: ty })
  return [a * e + c * f, b * e + d * f, a * g + c * h, b * g + d * h, x, y]
}
/** Null for one that leaves nothing of an area. */
export function invertMatrix([a, b, c, d, tx, ty]: Matrix): Matrix | null {
  const area = a * d - b * c
  if (Math.abs(area) < 1e-12) return null
  return [d / area, -b / area, -c / area, a / area, (c * ty - d * tx) / area, (b * tx - a * ty) / area]
}

/** From a layer's box to the canvas, through the frames that it lies in. Groups place nothing. */
export const getCanvasMatrix = (layer: Layer, tree: LayerTree): Matrix =>
  multiplyMatrices(getHolderMatrix(layer, tree), getLayerMatrix(layer))

/** From the space that a layer's own place is given in to the canvas. */
export function getHolderMatrix(layer: Layer, tree: LayerTree): Matrix {
  let matrix: Matrix = [1, 0, 0, 1, 0, 0]
  const seen = new Set([layer.id])
  for (let parent = tree.parentOf(layer); parent && !seen.has(parent.id); parent = tree.parentOf(parent)) {
    if (parent.type === 'frame') matrix = multiplyMatrices(getLayerMatrix(parent), matrix)
    seen.add(parent.id)
  }
  return matrix
}

export interface CanvasBounds extends Omit<Rect, 'x' | 'y'> {
  left: number
  top: number
  right: number
  bottom: number
}
/** Whole pixels, for exports that place pictures of layers. */
export function computeLayerCanvasBounds(layer: Layer, layers: readonly Layer[]): CanvasBounds {
  const matrix = getCanvasMatrix(layer, createLayerTree(layers))
  const box = { x: 0, y: 0, width: layer.width, height: layer.height }
  const { x, y, width, height } = boundsOfPoints(transformRectCorners(box, matrix))
  const [left, top, right, bottom] = [x, y, x + width, y + height].map(Math.round) as [number, number, number, number]
  return { left, top, right, bottom, width: right - left, height: bottom - top }
}
