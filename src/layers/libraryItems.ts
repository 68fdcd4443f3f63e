import { createFill } from '../fills/createFill.ts'
import type { Fill, GradientFill, VideoFill } from '../fills/fill.ts'
import type { Swatch, SwatchRef } from '../fills/swatchRef.ts'
import { getLayerFills, mapLayerFills, withLayerFills } from './fillLists.ts'
import type { Layer } from './layer.ts'
import { withStyleLook } from './styleLook.ts'

type Fields = Record<string, unknown>
export type LibraryItem = Pick<Swatch, 'id' | 'kind' | 'value'>
export interface LibraryItemOptions {
  /** Where the item's picture, or that of a style's mask, can be shown now. */
  mediaSrc?: string
  /** For a swatch of a subscribed brand. */
  brandId?: string
}
/** What a style swatch holds; whatever is absent is left as the layer has it. */
interface Style extends Pick<VideoFill, 'playbackMode' | 'playbackRate' | 'fadeIn' | 'fadeOut' | 'fit' | 'align'> {
  font?: Fields
  fills?: Fill[]
  stroke?: Fields
  effects?: Fields
  adjustments?: Fields
  playback?: Fields
  luminanceMask?: unknown
  cornerRadius?: number
  opacity?: number
}

const given = (fields: Fields): Fields =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined))
const withFields = (layer: Layer, fields: Fields): Layer => ({ ...layer, ...given(fields) })
/** Lays fields over one of the layer's records, which is made when it is missing and there is something to say. */
function withRecord(layer: Layer, name: string, fields: Fields = {}, start: Fields = {}): Layer {
  const [own, changes] = [(layer as unknown as Record<string, Fields | undefined>)[name], given(fields)]
  return Object.keys(changes).length ? { ...layer, [name]: { ...(own ?? start), ...changes } } : layer
}

/** Changes the first fill of a type, or puts a new one on top. */
function bindFill(layer: Layer, type: Fill['type'], change: (fill: Fill | undefined) => Fill): Layer {
  const fills = getLayerFills(layer)
  const first = fills.find((fill) => fill.type === type)
  const next = first ? fills.map((fill) => (fill === first ? change(fill) : fill)) : [...fills, change(undefined)]
  return { ...layer, ...withLayerFills(layer, next) }
}
const without = <Holder extends object>(holder: Holder, name: keyof Holder) =>
  Object.fromEntries(Object.entries(holder).filter(([key]) => key !== name)) as Holder

function layTextStyle(layer: Layer, { font = {}, fills, luminanceMask, effects }: Style): Layer {
  const {
    family: fontFamily,
    size: fontSize,
    weight: fontWeight,
    style: fontStyle,
    lineHeight,
    letterSpacing,
    align,
  } = font
  const text = { fontFamily, fontSize, fontWeight, fontStyle, lineHeight, letterSpacing, align, fills, luminanceMask }
  return withRecord(withRecord(layer, 'text', text), 'effects', effects)
}
function layShapeStyle(layer: Layer, { fills, stroke, cornerRadius, effects, opacity }: Style): Layer {
  const shape = { fills, cornerRadius, ...(stroke && { strokeEnabled: true, strokeWidth: stroke.width }) }
  return withFields(withRecord(withRecord(layer, 'shape', shape, { type: 'rect' }), 'effects', effects), { opacity })
}
function layVectorStyle(layer: Layer, { fills, stroke, effects, opacity }: Style): Layer {
  const {
    width: strokeWidth,
    dashArray: strokeDashArray,
    lineCap: strokeLineCap,
    lineJoin: strokeLineJoin,
  } = stroke ?? {}
  const vector = { fills, strokeEnabled: stroke && true, strokeWidth, strokeDashArray, strokeLineCap, strokeLineJoin }
  return withFields(withRecord(withRecord(layer, 'vector', vector, { pathData: '' }), 'effects', effects), { opacity })
}
function layImageStyle(layer: Layer, { adjustments, effects, cornerRadius, opacity }: Style): Layer {
  const styled = withFields(withRecord(withRecord(layer, 'adjustments', adjustments), 'effects', effects), { opacity })
  return layer.shape ? withRecord(styled, 'shape', { cornerRadius }) : withFields(styled, { cornerRadius })
}
function layVideoStyle(layer: Layer, style: Style): Layer {
  const { playback, playbackMode, playbackRate, fadeIn, fadeOut, fit, align } = style
  const video = given({ playbackMode, playbackRate, fadeIn, fadeOut, fit, align })
  const styled = withRecord(layImageStyle(layer, style), 'playback', playback)
  const hasClip = getLayerFills(layer).some(({ type }) => type === 'video')
  return hasClip ? bindFill(styled, 'video', (fill) => ({ ...fill!, video: { ...fill!.video, ...video } })) : styled
}

type ApplyStyle = (layer: Layer, style: unknown, mediaSrc?: string) => Layer
const whole =
  (lay: (layer: Layer, style: Style) => Layer): ApplyStyle =>
  (layer, style, mediaSrc) => {
    const value = structuredClone(style ?? {}) as Style & Fields
    return withStyleLook(lay(layer, value), value, mediaSrc)
  }
export const applyTextStyle = whole(layTextStyle)
export const applyShapeStyle = whole(layShapeStyle)
export const applyVectorStyle = whole(layVectorStyle)
export const applyImageStyle = whole(layImageStyle)
export const applyVideoStyle = whole(layVideoStyle)

function applierOf(layer: Layer, kind: Swatch['kind']): ApplyStyle | undefined {
  const holds = (type: Fill['type']) => getLayerFills(layer).some((fill) => fill.type === type)
  if (kind === 'video-style' && holds('video')) return applyVideoStyle
  // A placed picture is a shape.
  if (kind === 'image-style' && layer.type === 'shape' && holds('image')) return applyImageStyle
  const ofType = { text: applyTextStyle, shape: applyShapeStyle, vector: applyVectorStyle, image: applyImageStyle }
  return kind === `${layer.type}-style` ? ofType[layer.type as keyof typeof ofType] : undefined
}

/** Colours, pictures, inputs, fonts and gradients are linked; styles are copied. An item that doesn't fit changes nothing. */
export function applyLibraryItemToLayer(
  layer: Layer,
  item: LibraryItem,
  { mediaSrc, brandId }: LibraryItemOptions = {},
): Layer {
  const ref: SwatchRef = brandId
    ? { swatchId: item.id, source: 'brand', brandId }
    : { swatchId: item.id, source: 'project' }
  const value = structuredClone(item.value ?? {}) as Fields
  switch (item.kind) {
    case 'color':
      return bindFill(layer, 'color', (fill) => ({
        ...(fill ? without(fill, 'color') : createFill('color')),
        colorRef: ref,
      }))
    case 'gradient':
      return bindFill(layer, 'gradient', () =>
        createFill('gradient', { gradient: value as unknown as GradientFill, gradientRef: ref }),
      )
    case 'media':
      return bindFill(layer, 'image', (fill) => {
        // The key of the picture before would bring that one back when the file is next opened.
        const image = without(fill?.image ?? { src: '', fit: 'cover' }, 'assetHash')
        return {
          ...(fill ?? createFill('image')),
          image: { ...image, assetRef: ref, ...(mediaSrc && { src: mediaSrc }) },
        }
      })
    case 'live-input':
      return bindFill(layer, 'video', (fill) => {
        const video = fill?.video ?? { src: '', fit: 'cover', playbackMode: 'loop', muted: true }
        const liveInput = value as VideoFill['liveInput']
        return { ...(fill ?? createFill('video')), video: { ...video, source: { kind: 'live-input', ref }, liveInput } }
      })
    case 'font':
      return value.family
        ? withRecord(layer, 'text', { fontFamily: value.family, fontWeight: value.weight, fontFamilyRef: ref })
        : layer
    default: {
      const apply = applierOf(layer, item.kind)
      return apply ? apply(layer, item.value, mediaSrc) : layer
    }
  }
}

/** The same, but a colour or a picture stays as it is now whatever becomes of its swatch. */
export function applyLibraryItemUnlinked(layer: Layer, item: LibraryItem, options?: LibraryItemOptions): Layer {
  const isItem = (ref: unknown) => (ref as { swatchId?: string } | undefined)?.swatchId === item.id
  return mapLayerFills(applyLibraryItemToLayer(layer, item, options), (fill) => {
    if (item.kind === 'color' && isItem(fill.colorRef))
      return { ...without(fill, 'colorRef'), color: item.value as string }
    if (item.kind !== 'media' || !fill.image || !isItem(fill.image.assetRef)) return fill
    return {
      ...fill,
      image: { ...without(fill.image, 'assetRef'), assetHash: (item.value as { assetHash?: string }).assetHash },
    }
  })
}
