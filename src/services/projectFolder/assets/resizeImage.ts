import type { Size } from '../../../layers/mask.ts'

export interface ResizeRequest {
  width: number
  height?: number
  fit?: 'contain' | 'cover' | 'fill'
  /** The image subtype: "webp", "png", "jpeg". */
  format: string
  /** 0 to 1. */
  quality?: number
}
type Drawable = ImageBitmap | OffscreenCanvas | HTMLCanvasElement | HTMLImageElement | HTMLVideoElement

const sizeOf = (image: Drawable): Size => {
  if ('videoWidth' in image) return { width: image.videoWidth, height: image.videoHeight }
  if ('naturalWidth' in image) return { width: image.naturalWidth, height: image.naturalHeight }
  return { width: image.width, height: image.height }
}

/** "cover" answers a size that covers the box: nothing is cut off. */
export function computeTargetSize(
  width: number,
  height: number,
  targetWidth: number,
  targetHeight?: number,
  fit: ResizeRequest['fit'] = 'contain',
): { targetWidth: number; targetHeight: number } {
  const result = (w: number, h: number) => ({ targetWidth: w, targetHeight: h })
  if (!targetHeight) {
    if (width >= height) return result(targetWidth, Math.round((height * targetWidth) / width))
    return result(Math.round((width * targetWidth) / height), targetWidth)
  }
  if (fit === 'fill') return result(targetWidth, targetHeight)
  const isWider = width / height > targetWidth / targetHeight
  if (isWider === (fit === 'contain')) return result(targetWidth, Math.round((targetWidth * height) / width))
  return result(Math.round((targetHeight * width) / height), targetHeight)
}

function drawOnto(size: Size, image: Drawable): OffscreenCanvas {
  const canvas = new OffscreenCanvas(size.width, size.height)
  const context = canvas.getContext('2d')
  if (!context) throw new Error('Failed to get canvas context')
  context.imageSmoothingEnabled = true
  context.imageSmoothingQuality = 'high'
  context.drawImage(image, 0, 0, size.width, size.height)
  return canvas
}

/** One draw to less than half the size skips pixels and looks ragged. */
export function downscaleByHalves(image: Drawable, targetWidth: number, targetHeight: number): OffscreenCanvas {
  let current = image
  let { width, height } = sizeOf(image)
  while (width > 2 * targetWidth || height > 2 * targetHeight) {
    width = Math.max(targetWidth, Math.round(width / 2))
    height = Math.max(targetHeight, Math.round(height / 2))
    current = drawOnto({ width, height }, current)
  }
  const isDone = current instanceof OffscreenCanvas && width === targetWidth && height === targetHeight
  return isDone ? (current as OffscreenCanvas) : drawOnto({ width: targetWidth, height: targetHeight }, current)
}

export async function encodeCanvas(canvas: OffscreenCanvas, format: string, quality?: number): Promise<Blob> {
  const options = { type: `image/${format}`, quality: quality ?? (format === 'webp' ? 0.92 : 0.95) }
  const blob = await canvas.convertToBlob(options).catch(() => null)
  if (!blob) throw new Error('Failed to create blob')
  return blob
}

export async function resizeImageToBlob(source: Drawable | Blob, request: ResizeRequest): Promise<Blob> {
  const image = source instanceof Blob ? await createImageBitmap(source) : source
  try {
    const size = sizeOf(image)
    const { targetWidth, targetHeight } = computeTargetSize(
      size.width,
      size.height,
      request.width,
      request.height,
      request.fit,
    )
    // A long strip can round to no height at all.
    const canvas = downscaleByHalves(image, Math.max(1, targetWidth), Math.max(1, targetHeight))
    return await encodeCanvas(canvas, request.format, request.quality)
  } finally {
    if (source instanceof Blob) (image as ImageBitmap).close()
  }
}
