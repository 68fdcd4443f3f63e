import { applyMatrix, getLayerMatrix, type Rect } from '../../../geometry/transform.ts'
import type { Layer } from '../../../layers/layer.ts'

/**
 * A layer's place once its box is another part of what it was, in its own coordinates: what it shows stays where it is
 * on the slide, also when it is turned and its pivot moves with its size.
 */
export function reboxed(layer: Layer, { x: left, y: top, width, height }: Rect): Rect {
  const was = applyMatrix(getLayerMatrix(layer), { x: left, y: top })
  const is = applyMatrix(getLayerMatrix({ ...layer, width, height }), { x: 0, y: 0 })
  const tidy = (value: number) => Math.round(value * 1000) / 1000
  return { x: tidy(layer.x + was.x - is.x), y: tidy(layer.y + was.y - is.y), width, height }
}
