import { createFill } from '../../../fills/createFill.ts'
import type { Fill, ImageFill } from '../../../fills/fill.ts'
import type { AssetRef } from '../../../fills/swatchRef.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { Size } from '../../../layers/mask.ts'
import { createBackgroundLayer, createMediaLayer, replaceLayerMedia } from './mediaLayers.ts'
import type { PlaceableMedia } from './placeableMedia.ts'

interface Variant {
  layers: Layer[]
  canvasSize?: Size
}

const defaultFit = 'cover'
const isMediaFill = (fill: Fill) => (fill.type === 'image' && fill.image) || (fill.type === 'video' && fill.video)
const mediaOf = (layer: Layer): { fit?: string } | undefined => {
  const fill = [...(layer.shape?.fills ?? []), ...(layer.fills ?? [])].find(isMediaFill)
  return fill?.image ?? fill?.video ?? layer.shape?.imageFill
}
const fitOf = (layer: Layer) => mediaOf(layer)?.fit ?? layer.image?.fit ?? defaultFit

function withFit(layer: Layer, fit: string): Layer {
  const copy = structuredClone(layer)
  const media = mediaOf(copy) ?? copy.image
  if (media) media.fit = fit
  return copy
}

function placeInVariant(variant: Variant, media: PlaceableMedia, canvasSize: Size): Layer[] {
  const { layers } = variant
  const isVideo = media.kind === 'video'
  const holder = layers.find((layer) => layer.role === 'media' && !(isVideo && layer.tier === 'background'))
  if (holder) {
    const replaced = withFit(replaceLayerMedia(holder, media), fitOf(holder))
    return layers.map((layer) => (layer === holder ? replaced : layer))
  }
  if (isVideo) {
    const top = Math.max(0, ...layers.map((layer) => layer.zIndex ?? 0))
    return [...layers, { ...createMediaLayer({ media, canvasSize }), zIndex: top + 1 }]
  }
  const { kind, src, assetHash, library } = media
  const background = { canvasSize, kind, src, ...(assetHash && { assetHash }), ...(library && { library }) }
  return [createBackgroundLayer(background), ...layers]
}

/** Puts a medium into every variant of a slide: into the layer made for it, else below or on top of the others. */
export function placeMediaInVariants(
  variants: Record<string, Variant>,
  given: PlaceableMedia,
  canvasSize: Size = { width: 1920, height: 1080 },
): void {
  const { kind, src, assetHash, library, clipProbe } = given
  const dropDefaults = kind === 'video' ? { ...given.dropDefaults, playbackMode: 'once' } : given.dropDefaults
  const media: PlaceableMedia = {
    kind,
    src,
    ...(assetHash && { assetHash }),
    ...(library && { library }),
    ...(clipProbe && { clipProbe }),
    ...(dropDefaults && { dropDefaults }),
  }
  for (const variant of Object.values(variants)) {
    variant.layers = placeInVariant(variant, media, variant.canvasSize ?? canvasSize)
  }
}

/** Lets a layer show the medium of a swatch. `src` is the address at which it can be shown now. */
export function pourMediaRefIntoLayer(
  layer: Layer,
  assetRef: AssetRef,
  src: string,
  { description, fit = defaultFit }: { description?: string; fit?: string } = {},
): void {
  const lists = [layer.shape?.fills, layer.fills].filter((list) => list !== undefined)
  const media = lists.flat().find(isMediaFill)
  const record = (media?.image ?? media?.video) as (ImageFill & { description?: string }) | undefined
  if (record) {
    delete record.assetHash
    Object.assign(record, { src, assetRef, fit }, description !== undefined && { description })
    return
  }
  if (layer.type === 'image') {
    layer.image = { ...layer.image, src, fit, ...(description !== undefined && { alt: description }) }
    return
  }
  const image = { src, fit, assetRef, ...(description !== undefined && { description }) }
  const fill = { ...createFill('image'), image }
  if (layer.shape) layer.shape.fills = [...(layer.shape.fills ?? []), fill]
  else layer.fills = [...(layer.fills ?? []), fill]
}
