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

type Fitted = { fit?: string | undefined }
const asCover = <Media extends Fitted>(media: Media): Media =>
  media.fit === 'fill' ? { ...media, fit: 'cover' } : media

/** Over the whole canvas; its pictures fill their new box by themselves, and none is stretched into another shape. */
export function coverCanvas(layer: Layer, { width, height }: Size): Layer {
  const { originalBounds: _bounds, cropOrigin: _crop, ...copy } = layer
  const isOtherShape = Math.abs((layer.width * height) / (layer.height * width) - 1) > 0.01
  const fills = layer.shape?.fills?.map((fill) => {
    if (fill.image?.transform) {
      const { transform: _placed, ...image } = fill.image
      return { ...fill, image: { ...image, fit: 'cover' } }
    }
    if (!isOtherShape) return fill
    return {
      ...fill,
      ...(fill.image && { image: asCover(fill.image) }),
      ...(fill.video && { video: asCover(fill.video) }),
    }
  })
  return {
    ...copy,
    x: 0,
    y: 0,
    width,
    height,
    ...(fills && { shape: { ...layer.shape!, fills } }),
    ...(isOtherShape && layer.image && { image: asCover({ ...layer.image, fit: layer.image.fit ?? 'fill' }) }),
  }
}

/** The design as large as another canvas holds it, in its middle. What covered the old canvas covers the new one. */
export function fitLayersToCanvas(layers: readonly Layer[], from: Size, to: Size): Layer[] {
  const copies = structuredClone(layers) as Layer[]
  if (from.width === to.width && from.height === to.height) return copies
  const scale = Math.min(to.width / from.width, to.height / from.height)
  const scaled = scaleLayers(copies, { scaleX: scale, scaleY: scale })
  const placed = shiftTrees(scaled, (to.width - from.width * scale) / 2, (to.height - from.height * scale) / 2)
  return placed.map((layer, index) => (coversCanvas(copies[index]!, from) ? coverCanvas(layer, to) : layer))
}
