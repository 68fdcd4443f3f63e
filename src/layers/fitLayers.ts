import { scaleLayers } from './components.ts'
import { shiftTrees } from './copies.ts'
import type { Layer } from './layer.ts'
import type { Size } from './mask.ts'

/** Nothing behind it is seen. */
export const coversCanvas = (layer: Layer, { width, height }: Size): boolean =>
  // What lies in a frame is placed from the frame's corner: it would stay behind.
  !['frame', 'group'].includes(layer.type) &&
  !layer.parentId &&
  !layer.rotation &&
  !layer.pivotOverride &&
  layer.x <= 0 &&
  layer.y <= 0 &&
  layer.x + layer.width >= width &&
  layer.y + layer.height >= height

/** Over the whole canvas; its pictures fill their new box by themselves. */
export function coverCanvas(layer: Layer, { width, height }: Size): Layer {
  const { originalBounds: _bounds, cropOrigin: _crop, ...copy } = layer
  const fills = layer.shape?.fills?.map((fill) => {
    if (!fill.image?.transform) return fill
    const { transform: _placed, ...image } = fill.image
    return { ...fill, image: { ...image, fit: 'cover' } }
  })
  return { ...copy, x: 0, y: 0, width, height, ...(fills && { shape: { ...layer.shape!, fills } }) }
}

/** The design as large as another canvas holds it, in its middle. What covered the old canvas covers the new one. */
export function fitLayersIntoCanvas(layers: readonly Layer[], from: Size, to: Size): Layer[] {
  const copies = structuredClone(layers) as Layer[]
  if (from.width === to.width && from.height === to.height) return copies
  const scale = Math.min(to.width / from.width, to.height / from.height)
  const scaled = scaleLayers(copies, { scaleX: scale, scaleY: scale })
  const placed = shiftTrees(scaled, (to.width - from.width * scale) / 2, (to.height - from.height * scale) / 2)
  return placed.map((layer, index) => (coversCanvas(copies[index]!, from) ? coverCanvas(layer, to) : layer))
}
