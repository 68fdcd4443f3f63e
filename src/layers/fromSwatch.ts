import { createFill } from '../fills/createFill.ts'
import type { ColorStop, Fill, GradientFill, Point, VideoFill } from '../fills/fill.ts'
import type { Swatch, SwatchRef } from '../fills/swatchRef.ts'
import { generateUuid } from '../model/ids.ts'
import { withFreshFillIds } from './copies.ts'
import type { Layer, ShapeRecord, TextRecord, VectorRecord } from './layer.ts'
import type { Size } from './mask.ts'
import { withStyleLook } from './styleLook.ts'

/** The sizes of new layers for which the caller names none. */
const newLayerSizes = {
  box: { width: 300, height: 200 },
  media: { width: 640, height: 360 },
  liveInput: { width: 640, height: 360 },
  text: { width: 400, height: 60 },
}

/** The look that a style swatch holds; each kind has some of these fields. */
interface StyleValue {
  fills?: Fill[]
  stroke?: { width?: number; dashArray?: number[]; lineCap?: string; lineJoin?: string }
  effects?: Layer['effects']
  adjustments?: unknown
  cornerRadius?: number
  opacity?: number
  font?: Partial<Record<'family' | 'style' | 'align', string>> &
    Partial<Record<'size' | 'weight' | 'lineHeight' | 'letterSpacing', number>>
}
type VideoStyle = StyleValue & Partial<VideoFill>

export interface SwatchPlacement {
  canvasCenter: Point
  defaultSize?: Size
  /** Where the medium of a media swatch can be shown now. */
  mediaSrc?: string
  /** Of a swatch that comes from a brand. */
  brandId?: string
}
interface Making {
  swatch: Pick<Swatch, 'id' | 'kind' | 'value'>
  reference: SwatchRef
  options: SwatchPlacement
}

const given = <T extends object, K extends keyof T>(source: T, names: readonly K[]): Partial<Pick<T, K>> =>
  Object.fromEntries(names.filter((name) => source[name] !== undefined).map((name) => [name, source[name]])) as never

function layerAt(size: Size, { canvasCenter }: SwatchPlacement, fields: Partial<Layer> & Pick<Layer, 'type'>): Layer {
  return {
    id: generateUuid(),
    name: { shape: 'Shape', text: 'Text', vector: 'Vector' }[fields.type as string] ?? fields.type,
    x: canvasCenter.x - size.width / 2,
    y: canvasCenter.y - size.height / 2,
    ...size,
    rotation: 0,
    visible: true,
    opacity: 1,
    locked: false,
    zIndex: 0,
    ...fields,
  }
}
const rect = (fills: Fill[], fields: Partial<ShapeRecord> = {}): ShapeRecord => ({ type: 'rect', fills, ...fields })
const mediaRect = (fill: Fill, cornerRadius = 0) =>
  rect([fill], { cornerRadius, stroke: 'transparent', strokeWidth: 0 })
const whiteFill = (): Fill => ({
  id: generateUuid(),
  type: 'color',
  visible: true,
  opacity: 1,
  blendMode: 'normal',
  color: '#ffffff',
})
const textRecord = (fields: Partial<TextRecord>): TextRecord => ({
  content: 'Text',
  fontFamily: 'sans-serif',
  fontSize: 48,
  fontWeight: 400,
  fontStyle: 'normal',
  align: 'left',
  lineHeight: 1.2,
  letterSpacing: 0,
  ...fields,
})

/** Some swatches name the list of colours `stops`. */
function gradientOf(value: unknown): GradientFill {
  const { stops, ...gradient } = value as GradientFill & { stops?: (ColorStop & { position?: number })[] }
  const colorStops =
    gradient.colorStops ?? (stops ?? []).map((stop) => ({ ...stop, offset: stop.offset ?? stop.position }))
  return { ...gradient, enabled: true, type: gradient.type ?? 'linear', colorStops }
}

function liveInput({ swatch, reference, options }: Making): Layer {
  const liveInputValue = swatch.value as NonNullable<VideoFill['liveInput']>
  const video: VideoFill = {
    src: '',
    fit: 'cover',
    playbackMode: 'loop',
    muted: true,
    source: { kind: 'live-input', ref: reference },
    liveInput: liveInputValue,
  }
  const shape = mediaRect(createFill('video', { video }))
  return layerAt(options.defaultSize ?? newLayerSizes.liveInput, options, { type: 'shape', shape })
}

function shapeStyle({ swatch, options }: Making): Layer {
  const style = swatch.value as StyleValue
  const stroke = style.stroke && { strokeEnabled: true, strokeWidth: style.stroke.width ?? 1 }
  const fills = style.fills ?? [createFill('color', { color: '#888' })]
  const corners = given(style, ['cornerRadius'])
  return layerAt(options.defaultSize ?? newLayerSizes.box, options, {
    type: 'shape',
    shape: rect(fills, { ...corners, ...stroke }),
    ...given(style, ['effects', 'opacity']),
  })
}

function vectorStyle({ swatch, options }: Making): Layer {
  const { fills, stroke = {}, ...style } = swatch.value as StyleValue
  const { width = 1, dashArray, lineCap, lineJoin } = stroke
  const size = { width: 100, height: 100 }
  const vector: VectorRecord = {
    pathData: 'M0 0 L100 0 L100 100 L0 100 Z',
    ...(fills?.length && { fills }),
    strokeEnabled: true,
    strokeWidth: width,
    ...(dashArray && { strokeDashArray: dashArray }),
    ...(lineCap && { strokeLineCap: lineCap }),
    ...(lineJoin && { strokeLineJoin: lineJoin }),
  }
  return layerAt(size, options, { type: 'vector', vector, ...given(style, ['effects', 'opacity']) })
}

const mediaLook = (style: StyleValue): Partial<Layer> =>
  given(style as Layer, ['effects', 'opacity', 'adjustments' as 'effects'])

function imageStyle({ swatch, options }: Making): Layer {
  const style = swatch.value as StyleValue
  const shape = mediaRect(createFill('image', { image: { src: '', fit: 'cover' } }), style.cornerRadius)
  return layerAt(options.defaultSize ?? newLayerSizes.media, options, { type: 'shape', shape, ...mediaLook(style) })
}

const videoFields = ['playbackRate', 'fadeIn', 'fadeOut', 'align', 'assetHash'] as const
function videoStyle({ swatch, options }: Making): Layer {
  const style = swatch.value as VideoStyle
  const { src = '', fit = 'cover', playbackMode = 'loop' } = style
  if (!src && !style.assetHash) throw new Error('This video style has no video. Choose one for it first.')
  const video = { src, fit, playbackMode, ...given(style as VideoFill, videoFields) }
  const shape = mediaRect(createFill('video', { video }), style.cornerRadius)
  return layerAt(options.defaultSize ?? newLayerSizes.media, options, { type: 'shape', shape, ...mediaLook(style) })
}

function font({ swatch, reference, options }: Making): Layer {
  const { family, weight } = swatch.value as { family?: string; weight?: number }
  const text = textRecord({
    ...(family && { fontFamily: family }),
    ...(weight && { fontWeight: weight }),
    fills: [whiteFill()],
    fontFamilyRef: reference,
  })
  return layerAt(newLayerSizes.text, options, { type: 'text', text })
}

function textStyle({ swatch, options }: Making): Layer {
  const { font: letters = {}, fills, ...style } = swatch.value as StyleValue
  const { family, size, weight, style: fontStyle, ...rest } = letters
  const text = textRecord({
    ...(family && { fontFamily: family }),
    ...(size && { fontSize: size }),
    ...(weight && { fontWeight: weight }),
    ...(fontStyle && { fontStyle }),
    ...given(rest, ['align', 'lineHeight', 'letterSpacing']),
    fills: fills ?? [whiteFill()],
  })
  return layerAt(options.defaultSize ?? newLayerSizes.text, options, {
    type: 'text',
    text,
    ...given(style, ['effects']),
  })
}

const box = (fill: Fill, options: SwatchPlacement) =>
  layerAt(options.defaultSize ?? newLayerSizes.box, options, { type: 'shape', shape: rect([fill]) })

const makers: Partial<Record<string, (making: Making) => Layer>> = {
  color: ({ swatch, reference, options }) => {
    const color = typeof swatch.value === 'string' && swatch.value
    return box(createFill('color', { ...(color && { color }), colorRef: reference }), options)
  },
  gradient: ({ swatch, reference, options }) =>
    box(createFill('gradient', { gradient: gradientOf(swatch.value), gradientRef: reference }), options),
  media: ({ reference, options }) => {
    const image = { src: options.mediaSrc ?? '', fit: 'cover', assetRef: reference }
    const shape = mediaRect(createFill('image', { image }))
    return layerAt(options.defaultSize ?? newLayerSizes.media, options, { type: 'shape', shape })
  },
  'live-input': liveInput,
  'shape-style': shapeStyle,
  'vector-style': vectorStyle,
  'image-style': imageStyle,
  'video-style': videoStyle,
  font,
  'text-style': textStyle,
}

/** What a swatch becomes when it is dropped on an empty spot. Throws the reason, in words for the user, when it can't. */
export function buildNewLayerFromAsset(swatch: Making['swatch'], options: SwatchPlacement): Layer {
  const make = makers[swatch.kind]
  if (!make) throw new Error(`buildNewLayerFromAsset: kind "${swatch.kind}" not yet supported`)
  const { brandId } = options
  const reference: SwatchRef = {
    swatchId: swatch.id,
    ...(brandId ? { source: 'brand', brandId } : { source: 'project' }),
  }
  // A copy: the layer must not share records with the swatch.
  const value = structuredClone(swatch.value) ?? {}
  const made = make({ swatch: { ...swatch, value }, reference, options })
  return withFreshFillIds(swatch.kind.endsWith('-style') ? withStyleLook(made, value, options.mediaSrc) : made)
}
