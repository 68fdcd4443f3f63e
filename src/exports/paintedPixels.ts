import type { Rect } from '../geometry/transform.ts'

export function paintedBounds({ data, width, height }: ImageData): Rect | null {
  let [left, top, right, bottom] = [width, height, -1, -1]
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) {
      if (!data[(y * width + x) * 4 + 3]) continue
      left = Math.min(left, x)
      right = Math.max(right, x)
      top = Math.min(top, y)
      bottom = y
    }
  return right < 0 ? null : { x: left, y: top, width: right - left + 1, height: bottom - top + 1 }
}

export async function readPixels(picture: Blob, asker = 'rasterizeTextLayer'): Promise<ImageData> {
  const bitmap = await createImageBitmap(picture)
  const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error(`${asker}: 2D context unavailable`)
  context.drawImage(bitmap, 0, 0)
  const pixels = context.getImageData(0, 0, bitmap.width, bitmap.height)
  bitmap.close()
  return pixels
}

/** The painted part of a picture on a canvas of its own; null where nothing is painted. */
export function cutToPaint(pixels: ImageData): { canvas: OffscreenCanvas; painted: Rect } | null {
  const painted = paintedBounds(pixels)
  if (!painted) return null
  const canvas = new OffscreenCanvas(painted.width, painted.height)
  canvas.getContext('2d')!.putImageData(pixels, -painted.x, -painted.y)
  return { canvas, painted }
}

const isSomewhereClear = ({ data }: ImageData) => data.some((value, at) => at % 4 === 3 && value < 255)
export const hasTransparentPixels = async (picture: Blob): Promise<boolean> =>
  isSomewhereClear(await readPixels(picture, 'hasTransparentPixels'))

/** Office programs know no WebP. */
export async function toEmbeddableImage(picture: Blob): Promise<{ blob: Blob; mime: string }> {
  if (picture.type !== 'image/webp') return { blob: picture, mime: picture.type }
  const pixels = await readPixels(picture, 'toEmbeddableImage')
  const canvas = new OffscreenCanvas(pixels.width, pixels.height)
  canvas.getContext('2d')!.putImageData(pixels, 0, 0)
  const type = isSomewhereClear(pixels) ? 'image/png' : 'image/jpeg'
  return { blob: await canvas.convertToBlob({ type, quality: 0.92 }), mime: type }
}
