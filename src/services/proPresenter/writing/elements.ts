import type { Size } from '../../../layers/mask.ts'
import { parseHexColor } from '../colors.ts'
import { Action } from '../schema/actions.ts'
import { ActionType, GradientType, LayerType, MediaScaleBehavior, ShapeType, UrlRoot } from '../schema/enumerations.ts'
import type { Draft } from '../schema/fields.ts'
import type { MediaElement } from '../schema/media.ts'
import type { Gradient, Url, Uuid } from '../schema/shared.ts'
import type { Graphics_Element, ElementFill } from '../schema/slides.ts'
import type { Box, MediaAddress, ProPresenterImageLayer, ProPresenterTextLayer, TextGradient } from './buildInput.ts'

export const freshUuid = (): Uuid => ({ string: crypto.randomUUID().toUpperCase() })

/** ProPresenter for Windows keeps plain paths. */
const fileAddress = (path: string) =>
  path.startsWith('/') ? `file://${path.split('/').map(encodeURIComponent).join('/')}` : path.replaceAll('/', '\\')

function urlOf({ bundlePath, absolutePath, documentsRelativePath: path, dataUrl }: MediaAddress): Draft<Url> {
  if (bundlePath) return { local: { root: UrlRoot.ROOT_CURRENT_RESOURCE, path: bundlePath } }
  if (!absolutePath) return { absoluteString: dataUrl }
  return { absoluteString: fileAddress(absolutePath), local: path ? { root: UrlRoot.ROOT_USER_DOCUMENTS, path } : null }
}

function pictureMedia(address: MediaAddress, { width, height }: Size, scaleBehavior: number): Draft<MediaElement> {
  const naturalSize = width > 0 && height > 0 ? { width, height } : null
  return { url: urlOf(address), image: { drawing: { scaleBehavior, naturalSize } } }
}

export function gradientOf({ type, angle, colorStops }: TextGradient): Draft<Gradient> {
  return {
    type: type === 'radial' ? GradientType.TYPE_RADIAL : GradientType.TYPE_LINEAR,
    angle,
    length: 1,
    stops: colorStops.map(({ color, offset, opacity }) => ({
      color: parseHexColor(color, opacity),
      position: offset,
      blendPoint: 0.5,
    })),
  }
}

/** The box behind a text. */
export function toProPresenterFill(fill: ProPresenterTextLayer['backgroundFill']): Draft<ElementFill> | undefined {
  if (fill?.type === 'color' && fill.color) return { enable: true, color: parseHexColor(fill.color, fill.opacity) }
  if (fill?.type === 'gradient' && fill.gradient?.colorStops.length && fill.gradient.enabled !== false)
    return { enable: true, gradient: gradientOf(fill.gradient) }
  if (fill?.type !== 'image' && fill?.type !== 'video') return undefined
  const kind = fill.type === 'image' ? 'image' : 'video'
  const source = fill[kind]?.src
  if (!source) return undefined
  const url = urlOf(/[:/\\]/.test(source) ? { dataUrl: source } : { bundlePath: source })
  return {
    enable: true,
    media: { url, [kind]: { drawing: { scaleBehavior: MediaScaleBehavior.SCALE_BEHAVIOR_FILL } } },
  }
}

const unitCorners = [
  { x: 0, y: 0 },
  { x: 1, y: 0 },
  { x: 1, y: 1 },
  { x: 0, y: 1 },
]

export const rectangleElement = (name: string, { x, y, width, height, rotation }: Box): Draft<Graphics_Element> => ({
  uuid: freshUuid(),
  name,
  bounds: { origin: { x, y }, size: { width, height } },
  rotation,
  opacity: 1,
  path: {
    closed: true,
    points: unitCorners.map((point) => ({ point, q0: point, q1: point })),
    shape: { type: ShapeType.TYPE_RECTANGLE },
  },
})

export const pictureElement = (picture: ProPresenterImageLayer): Draft<Graphics_Element> => ({
  ...rectangleElement(picture.name || 'image', picture),
  aspectRatioLocked: true,
  fill: { enable: true, media: pictureMedia(picture, picture, MediaScaleBehavior.SCALE_BEHAVIOR_STRETCH) },
})

/** For a slide that keeps its background as its lowest element, and not as an action. */
export const bundleBackgroundElement = (bundlePath: string, width: number, height: number): Draft<Graphics_Element> =>
  pictureElement({ bundlePath, name: 'background', x: 0, y: 0, width, height })

export const backgroundMediaAction = (address: MediaAddress, size: Size, label: string): Action =>
  Action.create({
    uuid: freshUuid(),
    label: { text: label },
    isEnabled: true,
    type: ActionType.ACTION_TYPE_BACKGROUND_MEDIA,
    media: {
      element: { uuid: freshUuid(), ...pictureMedia(address, size, MediaScaleBehavior.SCALE_BEHAVIOR_FILL) },
      image: {},
      layerType: LayerType.LAYER_TYPE_BACKGROUND,
      alwaysRetrigger: true,
    },
  })
