import type { Layer as PsdLayer } from 'ag-psd'
import { createMask } from '../../layers/layerMasks.ts'
import type { LayerMask } from '../../layers/mask.ts'
import { generateUuid } from '../../model/ids.ts'
import { toClampedBytes } from '../../services/projectFolder/assets/pictureSamples.ts'
import { pixelsToPngBlob } from './psdPictures.ts'
import { boxOfPaths, fillRuleOf, outlinesOf, psdPathKnotsToSvgPath } from './psdShapes.ts'
import { boxAround, boxOfEdges, type Box } from './psdValues.ts'

/** A picture that masks a layer, where it lies in the document. */
export interface MaskPicture {
  content: Blob
  box: Box
  channel: 'luma' | 'alpha'
  /** What holds around it: 255 shows, 0 hides. */
  defaultColor: number
  invert?: boolean
}

export const newMask = (type: LayerMask['type'], name: string, source: Partial<LayerMask>): LayerMask => ({
  id: generateUuid(),
  ...createMask(type, name, source),
})

export async function paintedMask({ mask, realMask }: PsdLayer): Promise<MaskPicture | null> {
  const painted = mask?.fromVectorData ? realMask : (realMask ?? mask)
  if (!painted || painted.disabled) return null
  const { imageData, defaultColor = 0 } = painted
  if (defaultColor === 255 && (!imageData || toClampedBytes(imageData).every((byte) => byte === 255))) return null
  // A mask that hides everything is stored without pixels.
  const pixels = imageData ?? { width: 1, height: 1, data: Uint8Array.of(0, 0, 0, 255) }
  return { content: await pixelsToPngBlob(pixels), box: boxOfEdges(painted), channel: 'luma', defaultColor }
}

export async function outlineMask(layer: PsdLayer): Promise<MaskPicture | null> {
  const paths = outlinesOf(layer)
  if (!paths.length) return null
  const box = boxOfPaths(paths)
  const canvas = new OffscreenCanvas(Math.ceil(box.width), Math.ceil(box.height))
  canvas.getContext('2d')!.fill(new Path2D(psdPathKnotsToSvgPath(paths, box)), fillRuleOf(paths))
  const content = await canvas.convertToBlob()
  return { content, box, channel: 'alpha', defaultColor: 0, invert: layer.vectorMask?.invert }
}

const drawnParts = (layer: PsdLayer): PsdLayer[] =>
  layer.children?.filter(({ hidden, clipping }) => !hidden && !clipping).flatMap(drawnParts) ??
  (layer.imageData ? [layer] : [])

/** Where a layer, or all that is in a group, has pixels. */
export async function silhouetteMask(layer: PsdLayer): Promise<MaskPicture | null> {
  const parts = drawnParts(layer)
  const box = boxAround(parts.map(boxOfEdges))
  if (!box) return null
  const data = new Uint8ClampedArray(box.width * box.height * 4)
  for (const { left = 0, top = 0, imageData } of parts) {
    const [own, { width, height }] = [toClampedBytes(imageData!), imageData!]
    for (let row = 0; row < height; row++) {
      const start = (top - box.y + row) * box.width + left - box.x
      for (let column = 0; column < width; column++) {
        const alpha = (start + column) * 4 + 3
        data[alpha] = Math.max(data[alpha]!, own[(row * width + column) * 4 + 3]!)
      }
    }
  }
  return { content: await pixelsToPngBlob({ ...box, data }), box, channel: 'alpha', defaultColor: 0 }
}
