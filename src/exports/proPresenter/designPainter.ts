import { renderSlideToBlob, type SlideImageOptions, type UrlForHash } from '../exportRender.ts'
import type { Rect } from '../../geometry/transform.ts'
import type { Layer } from '../../layers/layer.ts'
import { lookOfLayer } from '../../services/proPresenter/design/convertDesign.ts'
import type { DesignPainter } from '../../services/proPresenter/design/designSlides.ts'

/** Sharp also where ProPresenter's output is larger than the slide. */
const cutOutScale = 2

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

export async function readPixels(picture: Blob): Promise<ImageData> {
  const bitmap = await createImageBitmap(picture)
  const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error('rasterizeTextLayer: 2D context unavailable')
  context.drawImage(bitmap, 0, 0)
  const pixels = context.getImageData(0, 0, bitmap.width, bitmap.height)
  bitmap.close()
  return pixels
}

async function cropToPaint(picture: Blob): Promise<{ blob: Blob; bounds: Rect } | null> {
  const pixels = await readPixels(picture)
  const painted = paintedBounds(pixels)
  if (!painted) return null
  const { x, y, width, height } = painted
  const canvas = new OffscreenCanvas(width, height)
  canvas.getContext('2d')!.putImageData(pixels, -x, -y)
  const bounds = { x: x / cutOutScale, y: y / cutOutScale, width: width / cutOutScale, height: height / cutOutScale }
  return { blob: await canvas.convertToBlob({ type: 'image/png' }), bounds }
}

const png = { imageFormat: 'png', quality: 100 } as const

/** Null where what is seen may follow a layer that isn't, as a box follows its text. */
function pictureKey(layers: readonly Layer[], ...more: unknown[]): string | null {
  const seen = layers.filter(({ opacity }) => opacity > 0)
  if (seen.some(({ type, parentId, anchor, masks }) => type === 'frame' || parentId || anchor || masks?.length))
    return null
  return JSON.stringify([seen.map(lookOfLayer), more])
}

/** For one export, in which most slides have the same background. `urlForHash`: for slides of another project. */
export function createDesignPainter(urlForHash?: UrlForHash, look: SlideImageOptions = png): DesignPainter {
  const drawn = new Map<string | null, Blob>()
  return {
    async whole(layers, { dimensions: { width, height } }, background) {
      const key = pictureKey(layers, width, height, background)
      const behind = background && {
        backgroundEnabled: true,
        backgroundColor: background.color ?? '#000000',
        backgroundUrl: background.url,
      }
      const picture =
        drawn.get(key) ?? (await renderSlideToBlob(layers, width, height, { ...look, ...behind }, urlForHash))
      if (key) drawn.set(key, picture)
      return picture
    },
    cutOut: async (layers, { dimensions: { width, height } }) =>
      cropToPaint(await renderSlideToBlob(layers, width, height, { ...look, ...png, scale: cutOutScale }, urlForHash)),
  }
}
