import type { PromptPoint, RgbaMask } from '../../../bridge/areas/media.ts'
import type { Point } from '../../fills/fill.ts'
import { getActiveCanvasSize } from '../../hooks/editorStore/canvasSize.ts'
import type { Rect } from '../../geometry/transform.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { getLayerImageFill } from '../../layers/imagePlacement.ts'
import type { Layer } from '../../layers/layer.ts'
import { createMask, maskTextureSource } from '../../layers/layerMasks.ts'
import type { Size } from '../../layers/mask.ts'
import { errorText } from '../../services/app/errorText.ts'
import { toastService } from '../../services/app/toastService.ts'
import {
  buildWandMaskBitmap,
  commitMaskBitmap,
  leftSlideText,
  prepareMaskTarget,
  storeMaskBitmapAsset,
  watchOpenSlide,
  type MaskMergeTarget,
} from '../canvas/areas/maskMerge.ts'
import { pixelSelectionStore } from '../canvas/areas/pixelSelection.ts'
import { pictureOf, rasterizeSelectionInImage, type Ground, type Picture } from '../canvas/areas/rasterize.ts'
import { coverageBounds, type AreaMode, type Coverage } from '../canvas/areas/shapes.ts'
import {
  channelOf,
  coverageAtSize,
  drawn,
  fitWithinMaxSide,
  getImagePixels,
  loadPicture,
  requireAi,
  rgbaOf,
  sizeOfPicture,
  whileWorking,
} from './pixels.ts'

const { getState } = useEditorStore
const layerNow = (id: string) => getState().layers.find((layer) => layer.id === id)
const groundOf = (layer: Layer): Ground => ({
  layer,
  layers: getState().layers,
  design: getActiveCanvasSize(getState()),
})
const coverageOf = ({ maskData, width, height }: RgbaMask, size: Size) =>
  coverageAtSize({ alpha: channelOf(maskData, 0), width, height }, size)

/** Throws when the slide, the layer or its picture is no longer the one that was asked about. */
export function watchPicture(layer: Layer): () => Layer {
  const [isStillOpen, src] = [watchOpenSlide(), getLayerImageFill(layer)?.src]
  return () => {
    const now = layerNow(layer.id)
    if (!isStillOpen()) throw new Error(leftSlideText)
    if (!now || getLayerImageFill(now)?.src !== src)
      throw new Error('The picture was removed or replaced meanwhile, so nothing was changed.')
    return now
  }
}

/** The mask comes when it is whole: one undo step, and none when it fails. */
export function removeBackgroundToMask(layer: Layer): Promise<void> {
  const remove = async () => {
    const [stillThere, { src }] = [watchPicture(layer), getLayerImageFill(layer)!]
    const { data, width, height } = await getImagePixels(src)
    const found = await coverageOf(
      await requireAi().removeBackground(data, width, height),
      sizeOfPicture(await loadPicture(src)),
    )
    const maskDataUrl = await buildWandMaskBitmap(
      { placement: getLayerImageFill(stillThere())!, base: 0, emptyContribution: true },
      found,
      'reveal',
    )
    stillThere()
    const textureSource = maskTextureSource(await storeMaskBitmapAsset(maskDataUrl, 'mask-background'))
    getState().addMaskV2(stillThere().id, createMask('texture', 'Background removed', { textureSource }))
    toastService.success('Background removed')
  }
  return whileWorking(
    'Removing background…',
    remove,
    (percent) => `Downloading background-removal model (${percent}%)…`,
  )
}

/** The clicks on one object so far, and the mask as it was before the first. */
interface WandState {
  src: string
  encoding: { embeddingId: string; width: number; height: number }
  points: PromptPoint[]
  target?: MaskMergeTarget
  masks?: Layer['masks']
}
let wand: WandState | null = null

function clearWandEmbeddings(): void {
  if (wand)
    requireAi()
      .sam2ClearEmbedding(wand.encoding.embeddingId)
      .catch(() => {})
  wand = null
}
useEditorStore.subscribe(({ activeTool }) => activeTool === 'mask-wand' || clearWandEmbeddings())

async function encodeImageForWand(src: string): Promise<WandState> {
  if (wand?.src === src) return wand
  clearWandEmbeddings()
  const { data, width, height } = await getImagePixels(src)
  return (wand = { src, encoding: await requireAi().sam2Encode(data, width, height), points: [] })
}
async function decodeWandMask(src: string, points: PromptPoint[]): Promise<RgbaMask> {
  const decode = async () => {
    const { embeddingId, width, height } = (await encodeImageForWand(src)).encoding
    return requireAi().sam2Decode(embeddingId, points, width, height)
  }
  return decode().catch((error: unknown) => {
    if (!errorText(error).includes('embedding not found')) throw error
    wand = null
    return decode()
  })
}

/** As shares of the picture's sides; null beside it. */
function canvasPointToImageUV(picture: Picture, at: Point): Point | null {
  const pixel = picture.canvasPointToImagePixel(at)
  const [x, y] = pixel ? [pixel.x / picture.width, pixel.y / picture.height] : [-1, -1]
  return Math.min(x, y) < 0 || Math.max(x, y) > 1 ? null : { x, y }
}

const addWandPrompt = (points: readonly PromptPoint[], at: Point, mode: AreaMode): PromptPoint[] => [
  ...points,
  { ...at, label: mode === 'subtract' ? 0 : 1 },
]

export const clickWand = (layer: Layer, at: Point, mode: AreaMode): Promise<void> =>
  whileWorking('Finding the object…', async () => {
    const [stillThere, picture] = [watchPicture(layer), await pictureOf(groundOf(layer))]
    if (!picture) throw new Error('The wand needs a picture — select an image layer or a layer with an image fill.')
    const { src } = getLayerImageFill(layer)!
    const place = canvasPointToImageUV(picture, at)
    // After an undo or a stroke of the brush the earlier clicks are no longer what the mask shows.
    const before = mode !== 'replace' && wand?.src === src && wand.masks === layer.masks ? wand : null
    if (!place || (mode === 'subtract' && !before?.points.length)) return
    const points = addWandPrompt(before?.points ?? [], place, mode)
    const found = await coverageOf(await decodeWandMask(src, points), picture)
    if (!coverageBounds(found)) return toastService.info('Nothing was found there.')
    const { id } = stillThere()
    const target = before?.target ?? prepareMaskTarget(id)
    await commitMaskBitmap(target, await buildWandMaskBitmap(target, found, getState().maskBrushSettings.mode))
    if (wand) Object.assign(wand, { points, target, masks: layerNow(id)?.masks })
  })

/** Whatever is near the stroke's mean colour. */
function colourSimilaritySelect(rgba: Uint8Array, stroke: Uint8Array): Uint8Array {
  const weight = stroke.reduce((sum, value) => sum + value, 0)
  const [red = 0, green = 0, blue = 0] = [0, 1, 2].map(
    (channel) => stroke.reduce((sum, value, at) => sum + value * rgba[at * 4 + channel]!, 0) / weight,
  )
  return stroke.map((_value, at) => {
    const distance = Math.hypot(rgba[at * 4]! - red, rgba[at * 4 + 1]! - green, rgba[at * 4 + 2]! - blue)
    return Math.round(255 * Math.min(1, Math.max(0, (54 - distance) / 24)))
  })
}

const combining: Record<AreaMode, (before: number, found: number) => number> = {
  replace: (_before, found) => found,
  add: Math.max,
  subtract: (before, found) => Math.round((before * (255 - found)) / 255),
  intersect: Math.min,
}
let hasToldOfColors = false

/** The part of the picture that is looked at: the stroke, with enough around it to tell things apart. */
function strokeCropBox(points: readonly Point[], radius: number, size: Size): Rect {
  const [xs, ys] = [points.map(({ x }) => x), points.map(({ y }) => y)]
  const [left, top, right, bottom] = [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)]
  const margin = radius + Math.max(radius + Math.max(right - left, bottom - top) / 2, 3 * radius, 64)
  const [x, y] = [left, top].map((side) => Math.max(0, Math.floor(side - margin))) as [number, number]
  return {
    x,
    y,
    width: Math.min(size.width, Math.ceil(right + margin)) - x,
    height: Math.min(size.height, Math.ceil(bottom + margin)) - y,
  }
}

/** The stroke as it covers the crop, at the size at which that is looked at. */
function strokeCoverageInImage(
  points: readonly Point[],
  radius: number,
  { x, y }: Rect,
  { width, height, scale }: ReturnType<typeof fitWithinMaxSide>,
): Uint8Array {
  const pen = Object.assign(new OffscreenCanvas(width, height).getContext('2d')!, {
    lineWidth: 2 * radius,
    lineCap: 'round',
    lineJoin: 'round',
  })
  pen.setTransform(scale, 0, 0, scale, -x * scale, -y * scale)
  // A dot needs a length to be drawn.
  pen.moveTo(points[0]!.x - 0.01, points[0]!.y)
  for (const point of points) pen.lineTo(point.x, point.y)
  pen.stroke()
  return channelOf(rgbaOf(pen), 3)
}

/** The stroke's points and radius are in pixels of the picture. Answers what is found around it, and where that lies. */
async function smartSelectRegion(picture: HTMLImageElement, points: Point[], radius: number) {
  const crop = strokeCropBox(points, radius, sizeOfPicture(picture))
  const looked = fitWithinMaxSide(crop)
  const { width, height, scale } = looked
  const strokeCoverage = strokeCoverageInImage(points, radius, crop, looked)
  if (Math.min(crop.width, crop.height) < 1 || !strokeCoverage.some(Boolean))
    throw new Error('Smart select needs a painted stroke.')
  const image = rgbaOf(drawn(picture, { width, height }, crop))
  const answer = await globalThis.desktopAPI?.ai
    .smartSelect({ image, stroke: strokeCoverage, width, height, radius: radius * scale })
    .catch(() => null)
  if (!answer?.ok && !hasToldOfColors)
    toastService.info("Smart Select's model isn't available — using a simpler color-based selection instead.")
  hasToldOfColors ||= !answer?.ok
  return {
    crop,
    found: await coverageAtSize(
      { alpha: answer?.ok ? answer.alpha : colourSimilaritySelect(image, strokeCoverage), width, height },
      crop,
    ),
  }
}

/** `found` lies at `place` in the picture. */
const combineSelectionAlpha = (base: Coverage, found: Coverage, place: Rect, mode: AreaMode): Uint8Array =>
  base.alpha.map((before, at) => {
    const [x, y] = [(at % base.width) - place.x, Math.floor(at / base.width) - place.y]
    return combining[mode](before, x >= 0 && x < place.width ? (found.alpha[y * place.width + x] ?? 0) : 0)
  })

async function smartSelectOnLayer(layer: Layer, points: readonly Point[], mode: AreaMode): Promise<void> {
  const [stillThere, picture] = [watchPicture(layer), await pictureOf(groundOf(layer))]
  if (!picture) throw new Error('Select an image layer to use Smart Select.')
  const first = points[0]!
  const [middle, rim] = [first, { ...first, x: first.x + pixelSelectionStore.getBrushRadius(layer) }].map(
    picture.canvasPointToImagePixel,
  )
  if (!middle || !rim) throw new Error('Smart select needs a painted stroke.')
  const pixels = points.flatMap((point) => picture.canvasPointToImagePixel(point) ?? [])
  const { crop, found } = await smartSelectRegion(
    await loadPicture(getLayerImageFill(layer)!.src),
    pixels,
    Math.hypot(rim.x - middle.x, rim.y - middle.y),
  )
  const { selection, feather, expand } = pixelSelectionStore.get()
  // Without its soft edge, which would else grow with every stroke.
  const existingSelection = selection?.layerId === layer.id ? selection : { layerId: layer.id, ops: [] }
  const raster = (await rasterizeSelectionInImage(
    { ...existingSelection, feather: 0, expand: 0 },
    groundOf(stillThere()),
  ))!
  const alpha = combineSelectionAlpha(raster, found, crop, mode)
  pixelSelectionStore.setSelection({ layerId: layer.id, ops: [], raster: { ...raster, alpha }, feather, expand })
}

/** What it does and how it ended can be read from the selection's store, too. */
export const finishSmartSelectStroke = (...stroke: Parameters<typeof smartSelectOnLayer>): Promise<void> =>
  whileWorking('Selecting…', async () => {
    pixelSelectionStore.setSmartSelectStatus('selecting')
    try {
      await smartSelectOnLayer(...stroke)
      pixelSelectionStore.setSmartSelectStatus('idle')
    } catch (error) {
      pixelSelectionStore.setSmartSelectStatus('error', errorText(error))
      throw error
    }
  })
