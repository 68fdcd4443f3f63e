import type { Rect } from '../../geometry/transform.ts'
import type { Size } from '../../layers/mask.ts'
import { loadImageElement } from '../../renderer/canvas2d/pictures.ts'
import { errorText } from '../../services/app/errorText.ts'
import { toastService } from '../../services/app/toastService.ts'
import type { Coverage } from '../canvas/areas/shapes.ts'
import { usePictureWork } from './pictureWork.tsx'

export const MOST_SENT_PX = 2048

export function requireAi() {
  const ai = globalThis.desktopAPI?.ai
  if (!ai) throw new Error('This needs the desktop app.')
  return ai
}

export function fitWithinMaxSide({ width, height }: Size, most = MOST_SENT_PX): Size & { scale: number } {
  const scale = Math.min(1, most / Math.max(width, height))
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)), scale }
}

export const loadPicture = (src: string): Promise<HTMLImageElement> =>
  loadImageElement(src).catch(() => Promise.reject(new Error('Could not load the picture for this layer.')))
export const sizeOfPicture = ({ naturalWidth: width, naturalHeight: height }: HTMLImageElement): Size => ({
  width,
  height,
})

/** A part of a picture, stretched to a size. */
export function drawn(source: CanvasImageSource, { width, height }: Size, part?: Rect) {
  const pen = new OffscreenCanvas(width, height).getContext('2d')!
  pen.imageSmoothingQuality = 'high'
  if (part) pen.drawImage(source, part.x, part.y, part.width, part.height, 0, 0, width, height)
  else pen.drawImage(source, 0, 0, width, height)
  return pen
}
export const rgbaOf = (pen: OffscreenCanvasRenderingContext2D): Uint8Array =>
  new Uint8Array(pen.getImageData(0, 0, pen.canvas.width, pen.canvas.height).data.buffer)
export function channelOf(rgba: Uint8Array, channel: number): Uint8Array {
  const bytes = new Uint8Array(rgba.length / 4)
  for (let at = 0; at < bytes.length; at++) bytes[at] = rgba[at * 4 + channel]!
  return bytes
}

/** No larger than the networks have use for. */
export async function getImagePixels(src: string): Promise<Size & { data: Uint8Array }> {
  const picture = await loadPicture(src)
  const { width, height } = fitWithinMaxSide(sizeOfPicture(picture))
  return { data: rgbaOf(drawn(picture, { width, height })), width, height }
}

const bitmapWith = ({ alpha, width, height }: Coverage, pixelOf: (value: number) => number) =>
  createImageBitmap(new ImageData(new Uint8ClampedArray(Uint32Array.from(alpha, pixelOf).buffer), width, height))

/** White, and as opaque as the coverage is there. */
export async function drawnWhite(coverage: Coverage, size: Size) {
  const bitmap = await bitmapWith(coverage, (value) => (value << 24) | 0xffffff)
  const pen = drawn(bitmap, size)
  bitmap.close()
  return pen
}

/** The mask at its picture's own size, from which its place on the layer is worked out. */
export async function coverageAtSize(coverage: Coverage, size: Size): Promise<Coverage> {
  const bitmap = await bitmapWith(coverage, (value) => 0xff000000 | value)
  const stretched = channelOf(rgbaOf(drawn(bitmap, size)), 0)
  bitmap.close()
  return { alpha: stretched, width: size.width, height: size.height }
}

/** Says what is being done, with the download that a first use brings, and what went wrong. */
export async function whileWorking(
  note: string,
  work: () => Promise<void>,
  downloadNote = (percent: number) => `Downloading the model (${percent}%)…`,
): Promise<void> {
  const stop = globalThis.desktopAPI?.ai.onDownloadProgress(({ downloadedBytes, totalBytes }) => {
    const percent = Math.round((100 * downloadedBytes) / totalBytes)
    usePictureWork.setState({ note: percent < 100 ? downloadNote(percent) : note })
  })
  usePictureWork.setState({ note })
  try {
    await work()
  } catch (error) {
    toastService.error(errorText(error))
  } finally {
    stop?.()
    usePictureWork.setState({ note: null })
  }
}
