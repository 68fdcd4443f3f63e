import type { Rect } from '../geometry/transform.ts'
import type { Layer } from '../layers/layer.ts'
import type { Size } from '../layers/mask.ts'
import { encodeCanvas } from '../services/projectFolder/assets/resizeImage.ts'
import { cutOutLayer } from './layerCutOut.ts'
import { getThumbnailGenerator } from './ThumbnailGenerator.ts'

export interface RasterizedLayer {
  /** PNG. */
  blob: Blob
  /** On the slide, with its strokes and shadows. */
  bounds: Rect
}

/** For formats that can't hold this text as text. Null for a layer that covers nothing of the slide. */
export async function rasterizeTextLayerForExport(
  layer: Layer,
  canvasSize: Size,
  scale = 2,
): Promise<RasterizedLayer | null> {
  const cutOut = layer.width > 0 && layer.height > 0 ? cutOutLayer([layer], layer) : null
  if (!cutOut) return null
  const { layers, x, y, width, height } = cutOut
  if (x >= canvasSize.width || y >= canvasSize.height || x + width <= 0 || y + height <= 0) return null
  const size = { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) }
  const look = { mimeType: 'image/png', backgroundEnabled: false, fullResolution: true }
  const blob = await getThumbnailGenerator().renderDisplayResBlob(layers, { width, height }, size, look)
  return { blob, bounds: { x, y, width, height } }
}

export const ORG_LOGO_MAX_EDGE = 1024

/** A drawing takes the full size; a picture is never enlarged. */
export async function rasterizeLogoToPng(logo: Blob, mimeType: string): Promise<Blob> {
  const isDrawing = mimeType === 'image/svg+xml'
  const url = URL.createObjectURL(new Blob([logo], { type: mimeType }))
  try {
    const image = Object.assign(new Image(), { src: url })
    await image.decode().catch(() => {
      throw new Error(`org-identity: could not decode ${isDrawing ? 'svg' : 'raster'} logo at ${url}`)
    })
    const sides = [image.naturalWidth || 1, image.naturalHeight || 1]
    const scale = Math.min(isDrawing ? Infinity : 1, ORG_LOGO_MAX_EDGE / Math.max(...sides))
    const [width, height] = sides.map((side) => Math.max(1, Math.round(side * scale))) as [number, number]
    const canvas = new OffscreenCanvas(width, height)
    const pen = canvas.getContext('2d')
    if (!pen) throw new Error('org-identity: 2d canvas context unavailable')
    pen.drawImage(image, 0, 0, width, height)
    return await encodeCanvas(canvas, 'png', 1)
  } finally {
    URL.revokeObjectURL(url)
  }
}
