import { mapLayerFills } from '../../../layers/fillLists.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { Size } from '../../../layers/mask.ts'
import { scaleTextStyle } from '../../../layers/scaleContent.ts'
import { withFitting } from '../fills/mediaEdits.ts'

/** What lies in a frame is placed from the frame's corner, and a group has no box of its own. */
export const liesOnCanvas = ({ type, parentId }: Layer, layers: readonly Layer[]): boolean =>
  type !== 'group' &&
  type !== 'adjustment' &&
  !(parentId && layers.some(({ id, type: holder }) => id === parentId && holder === 'frame'))

/** Its pictures are stretched with it. */
export function stretchedToCanvas(layer: Layer, { width, height }: Size): Partial<Layer> {
  const fitting = { fit: 'fill' }
  const { shape, vector } = mapLayerFills(layer, (fill) =>
    fill.type === 'image'
      ? { ...fill, image: withFitting(fill.image, fitting) }
      : fill.type === 'video'
        ? { ...fill, video: withFitting(fill.video, fitting) }
        : fill,
  )
  const image = layer.image && { ...layer.image, ...fitting, panX: 0, panY: 0, zoom: 1 }
  const pictures = {
    ...(shape !== layer.shape && { shape }),
    ...(vector !== layer.vector && { vector }),
    ...(image && { image }),
  }
  return { x: 0, y: 0, width, height, pivotOverride: undefined, ...pictures } as Partial<Layer>
}

const shareOfWidth = 0.85

/** In the middle of the canvas, with letters as much larger as the box. */
export function fittedToCanvasWidth(layer: Layer, canvas: Size): Partial<Layer> {
  const width = shareOfWidth * canvas.width
  const scale = width / Math.max(1, layer.width)
  const height = layer.height * scale
  const place = { x: (canvas.width - width) / 2, y: (canvas.height - height) / 2, pivotOverride: undefined }
  return { ...place, width, height, text: scaleTextStyle(layer.text!, scale) }
}
