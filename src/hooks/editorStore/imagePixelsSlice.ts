import type { FillTransform, ImageFill } from '../../fills/fill.ts'
import { rebaseLayerBox } from '../../geometry/transform.ts'
import type { ImageRecord, Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import {
  computeImageFillRect,
  findImageBearingSlot,
  getLayerImageFill,
  remapMaskForImageGrowth,
  type ImagePlacement,
  type ImageSlot,
} from '../../layers/imagePlacement.ts'
import { knownPictureSize } from '../../renderer/canvas2d/pictures.ts'
import { endLayerStep } from './layerSlice.ts'
import { findLayer } from './maskEdits.ts'
import type { EditorGet, SliceCreator } from './state.ts'

interface Sides {
  left: number
  top: number
  right: number
  bottom: number
}
export interface PixelReplacement {
  src: string
  assetHash: string
  naturalWidth: number
  naturalHeight: number
  /** Pixels that the new picture has beyond the old one. */
  grow?: Sides
}
export interface ImagePixelsSlice {
  /** Puts other pixels in a picture's place; those that both have stay where they are. False when nothing changed. */
  replaceLayerImagePixels(layerId: string, request: PixelReplacement): boolean
}

function oldSize({ naturalWidth: width, naturalHeight: height, grow }: PixelReplacement, src: string): Size {
  if (grow) return { width: width - grow.left - grow.right, height: height - grow.top - grow.bottom }
  return knownPictureSize(src) ?? { width, height }
}

/** The sides in the units of the layer's content. */
function contentSides(grow: Sides, natural: Size, placement: ImagePlacement): Sides {
  const rect = computeImageFillRect(natural, placement)
  const [sx, sy] = [rect.width / Math.max(1, natural.width), rect.height / Math.max(1, natural.height)]
  return { left: grow.left * sx, right: grow.right * sx, top: grow.top * sy, bottom: grow.bottom * sy }
}

function movedTransform(transform: FillTransform, { left, top, right, bottom }: Sides): FillTransform {
  const angle = ((transform.rotation || 0) * Math.PI) / 180
  const [dx, dy] = [(right - left) / 2, (bottom - top) / 2]
  return {
    ...transform,
    cx: transform.cx + dx * Math.cos(angle) - dy * Math.sin(angle),
    cy: transform.cy + dx * Math.sin(angle) + dy * Math.cos(angle),
  }
}

/** A placement in the picture's own pixels would show one of another resolution larger or smaller. */
function rescaledTransform(transform: FillTransform, before: Size, after: Size): FillTransform {
  const [kx, ky] = [before.width / after.width, before.height / after.height]
  const { scale = 1, scaleX = scale, scaleY = scale } = transform
  if (kx === 1 && ky === 1) return transform
  return { ...transform, scale: scale * kx, scaleX: scaleX * kx, scaleY: scaleY * ky }
}

const grown = ({ width, height }: Size, { left, top, right, bottom }: Sides): Size => ({
  width: width + left + right,
  height: height + top + bottom,
})

function growthPatch(layer: Layer, placement: ImagePlacement, sides: Sides): Partial<Layer> {
  // The picture alone grows, within a box that stays: so do its masks.
  if (placement.transform) return {}
  const bounds = grown(placement.frame, sides)
  const masks = layer.masks?.map((mask) =>
    remapMaskForImageGrowth(mask, sides.left, sides.top, bounds, placement.frame),
  )
  const { originalBounds } = layer
  const patch: Partial<Layer> = masks ? { masks } : {}
  if (placement.cropOrigin) {
    const { x, y } = placement.cropOrigin
    return { ...patch, originalBounds: bounds, cropOrigin: { x: x + sides.left, y: y + sides.top } }
  }
  const { width, height } = grown(layer, sides)
  const box = rebaseLayerBox(layer, -sides.left, -sides.top, width, height)
  return { ...patch, ...box, ...(originalBounds && { originalBounds: grown(originalBounds, sides) }) }
}

/** A reference to the old picture would be drawn in place of the new one. */
function withPixels<T extends ImageFill | ImageRecord>(record: T, change: Partial<ImageFill>): T {
  const { assetRef: _old, ...kept } = record
  return { ...kept, ...change } as T
}

function slotPatch(layer: Layer, slot: ImageSlot, change: Partial<ImageFill>): Partial<Layer> {
  if (slot.kind === 'layer-image') return { image: withPixels(layer.image!, change) }
  if (slot.kind === 'shape-image-fill')
    return { shape: { ...layer.shape!, imageFill: withPixels(layer.shape!.imageFill!, change) } }
  const { bag, index } = slot
  const fills = layer[bag]!.fills!
  const changed = fills.with(index, { ...fills[index]!, image: withPixels(fills[index]!.image!, change) })
  return { [bag]: { ...layer[bag], fills: changed } }
}

function replacePixels(get: EditorGet, layerId: string, request: PixelReplacement): boolean {
  const refuse = (reason: string) => {
    console.error(`[imagePixelsSlice] replaceLayerImagePixels: layer ${layerId} ${reason}`)
    return false
  }
  const layer = findLayer(get, layerId)
  if (!layer) return refuse('not found')
  const [placement, slot] = [getLayerImageFill(layer), findImageBearingSlot(layer)]
  if (!placement || !slot) return refuse('has no image-bearing content')
  const { src, assetHash, naturalWidth: width, naturalHeight: height, grow } = request
  const natural = oldSize(request, placement.src)
  const sides = grow && contentSides(grow, natural, placement)
  const { transform: old } = placement
  const transform = old && (sides ? movedTransform(old, sides) : rescaledTransform(old, natural, { width, height }))
  const picture = { src, assetHash, ...(transform && { transform }) }
  get().updateLayer(layerId, { ...(sides && growthPatch(layer, placement, sides)), ...slotPatch(layer, slot, picture) })
  // A lock or the guard of edits may have refused.
  if (getLayerImageFill(findLayer(get, layerId))?.src !== src) return false
  endLayerStep(get, true)
  return true
}

export const createImagePixelsSlice: SliceCreator<ImagePixelsSlice> = (_set, get) => ({
  replaceLayerImagePixels: (layerId, request) => replacePixels(get, layerId, request),
})
