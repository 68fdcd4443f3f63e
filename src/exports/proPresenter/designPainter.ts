import { renderSlideToBlob, type SlideImageOptions, type UrlForHash } from '../exportRender.ts'
import { cutToPaint, readPixels } from '../paintedPixels.ts'
import type { Rect } from '../../geometry/transform.ts'
import type { Layer } from '../../layers/layer.ts'
import { lookOfLayer } from '../../services/proPresenter/design/convertDesign.ts'
import type { DesignPainter } from '../../services/proPresenter/design/designSlides.ts'

/** Sharp also where ProPresenter's output is larger than the slide. */
const cutOutScale = 2

async function cropToPaint(picture: Blob): Promise<{ blob: Blob; bounds: Rect } | null> {
  const cut = cutToPaint(await readPixels(picture))
  if (!cut) return null
  const { x, y, width, height } = cut.painted
  const bounds = { x: x / cutOutScale, y: y / cutOutScale, width: width / cutOutScale, height: height / cutOutScale }
  return { blob: await cut.canvas.convertToBlob({ type: 'image/png' }), bounds }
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
