/*
 * Turns the stored placement of a fill's medium or a mask's picture into one transform that can be
 * edited, and turns the edited transform back into a patch for the layer. The transform holds the
 * medium's centre in box units, its scale against its natural size, and a rotation in degrees.
 * Fills, older image fills and mask textures each have their own way in, and
 * `appliedTransformPatch` picks the matching way out from the ids in the editing state. Nothing
 * here writes to the store or changes its arguments.
 */
import type { Fill, FillTransform, MediaPlacement } from '../../fills/fill.ts'
import { placeMedia } from '../../fills/placeMedia.ts'
import { storedBoundsScale, uncroppedBox } from '../../geometry/contentFrame.ts'
import { getLayerFills, withLayerFills } from '../../layers/fillLists.ts'
import type { Layer } from '../../layers/layer.ts'
import type { LayerMask, Size, TextureMaskSource } from '../../layers/mask.ts'

/**
 * A fill is named by `fillId` and `fillIndex` together, a mask by `maskId`. If both were set, the
 * fill would win when the edit is applied.
 */
export interface FillMaskEditingState {
  isEditing: boolean
  layerId: string | null
  fillIndex: number | null
  fillId: string | null
  maskId: string | null
  editType: 'fill-image' | 'fill-gradient' | 'mask-texture' | null
  transform: FillTransform
  /** Null until the medium's size is known. */
  originalTransform: FillTransform | null
  mediaDimensions: Size | null
  mediaImage: HTMLImageElement | null
}
export type Medium = Pick<FillMaskEditingState, 'transform' | 'originalTransform' | 'mediaDimensions' | 'mediaImage'>
export const legacyFillPrefix = 'legacy-imagefill-'

export const idleFillMaskEditing: FillMaskEditingState = {
  isEditing: false,
  layerId: null,
  fillIndex: null,
  fillId: null,
  maskId: null,
  editType: null,
  transform: { cx: 0, cy: 0, scale: 1, rotation: 0 },
  originalTransform: null,
  mediaDimensions: null,
  mediaImage: null,
}

/** Of the whole picture's frame, also where a crop hides a part of it. */
export function editedSize(layer: Layer): Size {
  // A side of 0 becomes 100, so that ratios against the box don't come out as 0.
  const { width, height } = uncroppedBox(layer) ?? layer
  return { width: width || 100, height: height || 100 }
}
export const centred = ({ width, height }: Size): FillTransform => ({
  cx: width / 2,
  cy: height / 2,
  scale: 1,
  rotation: 0,
})
/**
 * The original is a copy of its own, so it can be compared with or gone back to after `transform`
 * has changed.
 */
export const known = (
  transform: FillTransform,
  mediaDimensions: Size,
  mediaImage: HTMLImageElement | null = null,
): Medium => ({ transform, originalTransform: { ...transform }, mediaDimensions, mediaImage })

/** Where the medium is drawn now, said in the one way that alone decides it. */
export function fillTransform(media: Size, box: Size, placement: MediaPlacement): FillTransform {
  // A stored transform wins over every other placement field. It is copied so that an edit can't
  // reach into the layer's record.
  if (placement.transform) return { ...placement.transform }
  const { x: cx, y: cy, scaleX, scaleY, rotation } = placeMedia(media, box, placement)
  // Separate scales are given only where they differ; otherwise `scale` says it all.
  const both = scaleX === scaleY ? {} : { scaleX, scaleY }
  return { cx, cy, scale: scaleX, ...both, rotation: (rotation * 180) / Math.PI }
}

interface LegacyImageFill {
  fit?: string
  panX?: number
  panY?: number
  zoom?: number
  imageRotation?: number
}
/** Pan moves the picture by a share of what reaches out of the box. */
export function legacyFillTransform(media: Size, box: Size, fill: LegacyImageFill): FillTransform {
  const { fit = 'cover', panX = 0, panY = 0, zoom = 1, imageRotation: rotation = 0 } = fill
  const ratios: [number, number] = [box.width / media.width, box.height / media.height]
  const ratio = fit === 'contain' ? Math.min(...ratios) : Math.max(...ratios)
  // Only 'fill' stretches each side by its own ratio; every other fit uses one ratio for both.
  // Zoom multiplies either.
  const [scaleX, scaleY] = (fit === 'fill' ? ratios : [ratio, ratio]).map((one) => one * zoom) as [number, number]
  // A box of 200 by 100 with a 100 by 100 picture and 'cover' draws it at 200 by 200. It reaches
  // 50 out at top and bottom, so `panY` 50 moves the centre from 50 to 75. A picture smaller than
  // the box has nothing reaching out and stays centred whatever the pan.
  const at = (side: number, drawn: number, pan: number) => side / 2 + (pan / 100) * (Math.max(0, drawn - side) / 2)
  const cx = at(box.width, media.width * scaleX, panX)
  return { cx, cy: at(box.height, media.height * scaleY, panY), scale: scaleX, scaleX, scaleY, rotation }
}

/** Imported files leave out what has its usual value. */
type StoredSource = Partial<TextureMaskSource>

/** What a mask picture's own scale is multiplied with, to fit it. */
function maskFitScale({ fit = 'cover', originalBounds }: StoredSource, media: Size, box: Size): number {
  const ratios: [number, number] = [box.width / media.width, box.height / media.height]
  if (fit === 'tile') return 1
  if (fit === 'none') return storedBoundsScale(originalBounds, box).x
  return fit === 'contain' ? Math.min(...ratios) : Math.max(...ratios)
}

export function maskTextureTransform(source: StoredSource, media: Size | null, box: Size): FillTransform {
  const { offset = { x: 0, y: 0 }, scale = 1, rotation = 0, fit, originalBounds } = source
  // With 'none' the offset is the picture's top left corner, in the units of the stored bounds;
  // with the other fits it is the distance from the box's centre. Offset 10, width 100, scale 0.5
  // and `kx` 2 give `cx` (10 + 25) * 2 = 70 and scale 1.
  if (media && fit === 'none') {
    const { x: kx, y: ky } = storedBoundsScale(originalBounds, box)
    const [cx, cy] = [(offset.x + (media.width * scale) / 2) * kx, (offset.y + (media.height * scale) / 2) * ky]
    return { cx, cy, scale: kx * scale, rotation }
  }
  const fitted = media ? maskFitScale(source, media, box) : 1
  return { cx: box.width / 2 + offset.x, cy: box.height / 2 + offset.y, scale: fitted * scale, rotation }
}

/** The way back from an edited placement. */
function withMaskTransform(source: TextureMaskSource, edited: FillTransform, media: Size, box: Size) {
  const { cx, cy, scale = 1, rotation = 0 } = edited
  const fitted = maskFitScale(source, media, box)
  // Divides out what `maskFitScale` put in, so both directions must use the same media and box.
  // The example above comes back as scale 1 / 2 = 0.5 and offset 70 / 2 - 25 = 10.
  const own = fitted > 0 ? scale / fitted : scale
  const { x: kx, y: ky } = storedBoundsScale(source.originalBounds, box)
  const offset =
    source.fit === 'none'
      ? { x: cx / kx - (media.width * own) / 2, y: cy / ky - (media.height * own) / 2 }
      : { x: cx - box.width / 2, y: cy - box.height / 2 }
  return { ...source, offset, scale: own, rotation }
}

/**
 * Leaves out separate scales that are undefined, so no empty keys get into the stored record.
 */
const plain = ({ cx, cy, scale, rotation, scaleX, scaleY }: FillTransform): FillTransform => ({
  cx,
  cy,
  scale,
  rotation,
  ...(scaleX !== undefined && { scaleX }),
  ...(scaleY !== undefined && { scaleY }),
})

/**
 * Drops the older placement fields, so that the transform alone decides. A fill that is neither
 * image nor video comes back as it is.
 */
function withFillTransform(fill: Fill, transform: FillTransform): Fill {
  if (fill.type === 'image' && fill.image) {
    const { position: _p, offset: _o, scale: _s, ...image } = fill.image
    const { rotation: _r, ...kept } = image as typeof image & { rotation?: number }
    return { ...fill, image: { ...kept, transform } }
  }
  if (fill.type !== 'video' || !fill.video) return fill
  const { position: _p, offset: _o, scale: _s, ...video } = fill.video
  return { ...fill, video: { ...video, transform } }
}

/**
 * Needs a layer with `shape.imageFill`, which the caller checks. The old field is taken out of the
 * shape and a single entry in `fills` takes its place.
 */
function legacyFillPatch(layer: Layer, transform: FillTransform): Partial<Layer> {
  const { imageFill, ...shape } = layer.shape!
  const { src, fit = 'cover', assetHash } = imageFill!
  const fill: Fill = {
    id: `fill-${Date.now()}`,
    type: 'image',
    visible: true,
    opacity: shape.fillOpacity ?? 1,
    blendMode: 'normal',
    image: { ...(src && { src }), fit, ...(assetHash && { assetHash }), transform },
  }
  return { shape: { ...shape, fills: [fill], fillType: 'image' } as Layer['shape'] }
}

/** What an edited placement changes of its layer. */
export function appliedTransformPatch(layer: Layer, editing: FillMaskEditingState): Partial<Layer> {
  const { fillId, fillIndex, maskId, mediaDimensions } = editing
  const transform = plain(editing.transform)
  if (fillId !== null && fillIndex !== null) {
    // The medium's own placement is not known yet, so nothing was edited.
    if (!editing.originalTransform) return {}
    // Has to come before the lookup by index, since this kind of fill is replaced as a whole.
    if (fillId.startsWith(legacyFillPrefix) && layer.shape?.imageFill) return legacyFillPatch(layer, transform)
    const fills = getLayerFills(layer)
    const fill = fills[fillIndex]
    // The list may have become shorter since the edit began, and `with` throws for an index out of
    // range.
    if (!fill) return {}
    const changed = fills.with(fillIndex, withFillTransform(fill, transform))
    return { ...withLayerFills(layer, changed), ...(layer.fills && { fills: changed }) }
  }
  // Masks other than the edited texture are passed on as the same objects, and so is the edited
  // one while its media size is unknown.
  const place = (mask: LayerMask): LayerMask =>
    mask.id === maskId && mask.type === 'texture' && mask.textureSource && mediaDimensions
      ? { ...mask, textureSource: withMaskTransform(mask.textureSource, transform, mediaDimensions, editedSize(layer)) }
      : mask
  return maskId && layer.masks ? { masks: layer.masks.map(place) } : {}
}
