import type { Size } from '../../../layers/mask.ts'
import { encodeCanvas, resizeImageToBlob } from './resizeImage.ts'

/** Pixels of the longer side, and milliseconds. */
export const mediaPictures = { thumbnailSize: 256, proxyBound: 2048, videoTimeoutMs: 10_000, measureTimeoutMs: 15_000 }

const longerSide = ({ width, height }: Size) => Math.max(width, height)

async function withBitmap<T>(blob: Blob, run: (image: ImageBitmap) => Promise<T> | T): Promise<T> {
  const image = await createImageBitmap(blob)
  try {
    return await run(image)
  } finally {
    image.close()
  }
}

/** A drawing has the size that it names, else that of its view. */
async function measureDrawing(blob: Blob): Promise<Size | undefined> {
  const root = new DOMParser().parseFromString(await blob.text(), 'image/svg+xml').documentElement
  const named = ['width', 'height'].map((side) => Number(root.getAttribute(side)?.replace(/px$/, '')))
  const view = (root.getAttribute('viewBox') ?? '')
    .trim()
    .split(/[\s,]+/)
    .slice(2)
    .map(Number)
  const [width, height] = [named, view].find(([across = 0, down = 0]) => across > 0 && down > 0) ?? []
  return width && height ? { width, height } : undefined
}

export const measurePicture = (blob: Blob): Promise<Size | undefined> =>
  (blob.type === 'image/svg+xml'
    ? measureDrawing(blob)
    : withBitmap(blob, ({ width, height }) => ({ width, height }))
  ).catch(() => undefined)

export const makeThumbnail = (blob: Blob, size: number): Promise<Blob | null> =>
  withBitmap(blob, (image) =>
    resizeImageToBlob(image, { width: Math.min(size, longerSide(image)), format: 'webp' }),
  ).catch(() => null)

/** Null for a picture within the bound, which needs no smaller copy. */
export async function buildProxyImage(blob: Blob, bound: number): Promise<Blob | null> {
  try {
    const { width, height } = await withBitmap(blob, (image) => ({ width: image.width, height: image.height }))
    const scale = bound / Math.max(width, height)
    if (scale >= 1) return null
    const size = { resizeWidth: Math.round(width * scale), resizeHeight: Math.round(height * scale) }
    const small = await createImageBitmap(blob, { ...size, resizeQuality: 'high' })
    try {
      const canvas = new OffscreenCanvas(small.width, small.height)
      canvas.getContext('2d')!.drawImage(small, 0, 0)
      return await encodeCanvas(canvas, 'webp', 0.92)
    } finally {
      small.close()
    }
  } catch {
    return null
  }
}

/**
 * Lends a muted video that has its metadata, and lets go of the medium afterwards, whatever happens. Null for one that
 * can't be read in time.
 */
export async function withVideo<T>(
  url: string,
  timeoutMs: number,
  run: (video: HTMLVideoElement) => Promise<T> | T,
): Promise<T | null> {
  const video = document.createElement('video')
  let timer: ReturnType<typeof setTimeout> | undefined
  const timeout = new Promise<null>((resolve) => (timer = setTimeout(() => resolve(null), timeoutMs)))
  const arrived = (event: string) =>
    new Promise<void>((resolve, reject) => {
      video.addEventListener(event, () => resolve(), { once: true })
      video.addEventListener('error', () => reject(new Error('video load failed')), { once: true })
    })
  const work = async () => {
    const loaded = arrived('loadedmetadata')
    Object.assign(video, { muted: true, playsInline: true, preload: 'metadata', crossOrigin: 'anonymous', src: url })
    await loaded
    return run(video)
  }
  try {
    return await Promise.race([work(), timeout])
  } catch {
    return null
  } finally {
    clearTimeout(timer)
    video.removeAttribute('src')
    video.load()
  }
}

export async function measureVideoFile(file: Blob): Promise<{ dimensions?: Size; duration?: number }> {
  if (typeof document === 'undefined') return {}
  const url = URL.createObjectURL(file)
  try {
    const measured = await withVideo(url, mediaPictures.measureTimeoutMs, (video) => ({
      dimensions: video.videoWidth ? { width: video.videoWidth, height: video.videoHeight } : undefined,
      duration: Number.isFinite(video.duration) ? video.duration : undefined,
    }))
    return measured ?? {}
  } finally {
    URL.revokeObjectURL(url)
  }
}

const hasFrame = 2
/** A frame from the first second, or from a tenth of a short clip. */
export const grabVideoThumbnail = (url: string, size: number): Promise<Blob | null> =>
  withVideo(url, mediaPictures.videoTimeoutMs, async (video) => {
    const { duration } = video
    const at = Number.isFinite(duration) && duration > 0 ? Math.min(1, duration / 10) : 0
    const next = (event: string) =>
      new Promise<void>((resolve) => video.addEventListener(event, () => resolve(), { once: true }))
    if (at > 0) {
      const sought = next('seeked')
      video.currentTime = at
      await sought
    } else if (video.readyState < hasFrame) {
      const loaded = next('loadeddata')
      video.preload = 'auto'
      await loaded
    }
    if (!video.videoWidth || !video.videoHeight) return null
    const width = Math.min(size, Math.max(video.videoWidth, video.videoHeight))
    return resizeImageToBlob(video, { width, format: 'webp' })
  })
