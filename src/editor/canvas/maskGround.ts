import type { Point } from '../../fills/fill.ts'
import {
  canvasToLayerContentPoint,
  getLayerContentFrame,
  layerContentToCanvasPoint,
  type ContentFrame,
} from '../../geometry/contentFrame.ts'
import { applyMatrix, invertMatrix } from '../../geometry/transform.ts'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { placeLayers } from './stage.ts'

/** `bounds` is the size that a mask was recorded for; without it, points count in the layer's content. */
export interface MaskGround {
  frame: ContentFrame
  toMask: (onSlide: Point, bounds: Size | null) => Point
  toSlide: (inMask: Point, bounds: Size | null) => Point
}

/** Between the slide and the space in which a layer's masks are recorded. */
export function maskGround(layer: Layer, layers: readonly Layer[], design: Size): MaskGround {
  const placement = placeLayers(layers)
  const frame = getLayerContentFrame(placement.laidOut(layer), design)
  const holder = placement.holderMatrix(layer)
  const back = invertMatrix(holder)
  return {
    frame,
    toMask(point, bounds) {
      const { x, y } = back ? applyMatrix(back, point) : point
      return canvasToLayerContentPoint(frame, bounds, x, y)
    },
    toSlide: ({ x, y }, bounds) => applyMatrix(holder, layerContentToCanvasPoint(frame, bounds, x, y)),
  }
}
