import { createFill } from '../../../fills/createFill.ts'
import type { Fill, GradientFill, ImageFill, Stroke } from '../../../fills/fill.ts'
import type { FrameRecord, Layer, ShapeRecord, TextRecord, VectorRecord } from '../../../layers/layer.ts'
import { generateUuid } from '../../../model/ids.ts'
import { applyStyleToRange, buildStructuredText } from '../../../text/structuredText.ts'
import type { TextStyle } from '../../../text/textValue.ts'
import { buildEffectFills } from './manifestAdjustments.ts'
import type { DesignLayer, ManifestFont, ManifestLayer, ManifestPaint } from './manifestLayer.ts'
import {
  buildLayerEffectFills,
  manifestGradient,
  manifestStroke,
  manifestStyles,
  styleStrokes,
} from './manifestStyles.ts'
import { colorValueToHex, parsePostScriptFontName } from './manifestValues.ts'

export interface AdaptContext {
  assetBaseUrl?: string
  /** Addresses by the name of the file in the manifest. Empty for one that is nowhere: its layer waits for a picture. */
  localAssetMap?: Record<string, string>
}

const paint = (type: 'color' | 'gradient' | 'image', fields: Partial<Fill>): Fill[] => [createFill(type, fields)]
interface LegacyFill {
  type?: string
  color?: string
  gradient?: GradientFill
  image?: ImageFill
}
export function buildFillsFromLegacyFill(
  color?: string,
  fillType?: string,
  gradient?: GradientFill,
  fill?: LegacyFill,
): Fill[] | null {
  const type = fill?.type ?? fillType
  const ramp = fill?.gradient ?? gradient
  if (ramp && (type === 'gradient' || gradient?.enabled))
    return paint('gradient', { gradient: { ...ramp, enabled: true } })
  const { src, fit = 'cover' } = fill?.image ?? {}
  if (type === 'image' && src) return paint('image', { image: { src, fit } })
  const shown = fill?.color ?? color
  return shown ? paint('color', { color: shown }) : null
}
export function buildFillsFromLegacyFields(
  color?: string,
  fillType?: string,
  gradient?: GradientFill,
  image?: ImageFill,
): Fill[] | null {
  if (gradient && (fillType === 'gradient' || gradient.enabled))
    return paint('gradient', { gradient: { ...gradient, enabled: true } })
  if (fillType === 'image' && image?.src) {
    const { src, fit = 'cover', position } = image
    return paint('image', { image: { src, fit, ...(position && { position }) } })
  }
  return color ? paint('color', { color }) : null
}

/** Where a file that a manifest names can be shown; null without a name. */
export function manifestFileUrl(
  path: string | undefined,
  { assetBaseUrl = '', localAssetMap }: AdaptContext,
): string | null {
  if (!path) return null
  const known = localAssetMap?.[path] ?? localAssetMap?.[path.split('/').at(-1)!]
  if (known !== undefined || /^(https?|blob|data|file):/i.test(path)) return known ?? path
  if (!assetBaseUrl) return path
  const file = path.replaceAll('\\', '/').replace(/^\//, '').split('/').map(encodeURIComponent).join('/')
  return `${assetBaseUrl.replace(/\/$/, '')}/${file}`
}

function fontStyle({ family, size, weight, style, raw_name: rawName }: ManifestFont): TextStyle {
  const parsed = family ? { ...parsePostScriptFontName(family), ...(rawName && { family }) } : undefined
  return {
    ...(parsed && { fontFamily: parsed.family, fontWeight: weight ?? parsed.weight, fontStyle: style ?? parsed.style }),
    ...(size && { fontSize: size }),
  }
}
const cases: Record<string, string> = { uppercase: 'upper', lowercase: 'lower', capitalize: 'capitalize' }

const faded = (fills: Fill[], { fillOpacity: opacity = 1 }: ManifestLayer): Fill[] =>
  opacity < 1 ? fills.map((fill) => ({ ...fill, opacity })) : fills

function textRecord(layer: ManifestLayer, fills: Fill[], strokes: Stroke[]): TextRecord {
  const {
    text = '',
    font = {},
    color,
    alignment,
    verticalAlign,
    lineHeight = 1.2,
    formatting,
    warp,
    textRuns,
  } = layer.content ?? {}
  const { letterSpacing = 0, textDecoration, textTransform, ligatures } = formatting ?? {}
  const { size: fontSize = 48 } = font
  const styled = textRuns?.reduce((all, { start_index: start, end_index: end, font: own = {}, color: ink }) => {
    return applyStyleToRange(all, { start, end }, { ...fontStyle(own), ...(ink && { fill: colorValueToHex(ink) }) })
  }, buildStructuredText(text))
  return {
    content: text,
    fontFamily: 'Arial',
    fontWeight: font.weight ?? 400,
    fontStyle: 'normal',
    ...fontStyle(font),
    fontSize,
    align: alignment ?? 'left',
    lineHeight,
    letterSpacing: letterSpacing * fontSize,
    fills: [...faded(paint('color', { color: colorValueToHex(color ?? '#ffffff') }), layer), ...fills],
    ...(layer.textMode === 'point' && { wrap: 'none' }),
    ...(verticalAlign && { verticalAlign }),
    ...(strokes.length && { strokes }),
    ...(textDecoration && textDecoration !== 'none' && { textDecoration }),
    ...(textTransform && cases[textTransform] && { textCase: cases[textTransform] }),
    ...(ligatures === false && { features: { ligatures } }),
    ...(warp !== undefined && { warp }),
    ...(styled && { structuredText: styled }),
  }
}

function paintFills({ fill, fillType, gradient, imageFill }: ManifestPaint, context: AdaptContext): Fill[] {
  const color = fill ? colorValueToHex(fill) : undefined
  const ramp = gradient?.colors?.length ? manifestGradient(gradient) : (gradient as GradientFill | undefined)
  const under = buildFillsFromLegacyFields(color, fillType, ramp) ?? []
  const src = imageFill && (imageFill.src ?? manifestFileUrl(imageFill.file_path, context))
  if (!src) return under
  const { naturalWidth: width, naturalHeight: height, position, fit = 'cover' } = imageFill
  // A picture that was clipped into the shape keeps its own size and place.
  const isPlaced = fit === 'none' && position && width && height
  const transform = isPlaced && { cx: position.x + width / 2, cy: position.y + height / 2, scale: 1 }
  return [...under, createFill('image', { image: { src, fit, ...(transform && { transform }) } })]
}
const paintStrokes = ({ stroke, strokeWidth = 1, strokes }: ManifestPaint): Stroke[] =>
  strokes ?? (stroke && strokeWidth ? [manifestStroke(stroke, strokeWidth, { offset: -strokeWidth / 2 })] : [])

function picture({ assets, file_path: path, color }: ManifestLayer, context: AdaptContext): Fill {
  const [asset] = assets ?? []
  const src = asset?.data_url ?? manifestFileUrl(asset?.file_path ?? path, context)
  if (src === null) return createFill('color', { color: colorValueToHex(color) })
  const { placement } = asset ?? {}
  return createFill('image', { image: { src, fit: 'fill', ...(placement && { transform: placement }) } })
}

/** What the layer shows, in the record of its type. */
function contentOf(layer: ManifestLayer, context: AdaptContext): Pick<Layer, 'type'> & Partial<Layer> {
  const styles = layer.effects ?? layer.layerEffects ?? {}
  const above = [...buildLayerEffectFills(styles), ...buildEffectFills(layer)]
  const around = styleStrokes(styles)
  const { shape_data: shape, vector_data: vector, frame_data: frame, adjustment_data: adjustment } = layer
  if (layer.type === 'group')
    return {
      type: 'group',
      ...(above.length && { fills: above }),
      ...(around.length && { group: { strokes: around } }),
    }
  if (layer.type === 'text') return { type: 'text', text: textRecord(layer, above, around) }
  if (layer.type === 'frame') {
    const padding = { top: 0, right: 0, bottom: 0, left: 0 }
    const record: FrameRecord = { clipChildren: true, layout: 'free', gap: 0, padding, ...frame }
    return { type: 'frame', fills: above, frame: { ...record, ...(around.length && { strokes: around }) } }
  }
  if (layer.type === 'adjustment') {
    const { hue_saturation: hue, gradient_map: gradientMap, ...values } = adjustment ?? { kind: 'none' }
    const record = { ...values, ...hue?.master, ...(gradientMap && { gradientMap }), fullData: adjustment }
    return { type: 'adjustment', adjustment: record }
  }
  if (vector) {
    const { pathData, originalBounds, fillRule = 'nonzero' } = vector
    const look = {
      fills: [...faded(paintFills(vector, context), layer), ...above],
      strokes: [...paintStrokes(vector), ...around],
    }
    const record: VectorRecord = { pathData, fillRule, ...look, ...(originalBounds && { originalBounds }) }
    return { type: 'vector', vector: record }
  }
  const base = shape ? paintFills(shape, context) : [picture(layer, context)]
  const record: ShapeRecord = { type: shape?.type ?? 'rect', fills: [...faded(base, layer), ...above] }
  const strokes = [...(shape ? paintStrokes(shape) : []), ...around]
  const { cornerRadius } = shape ?? {}
  return {
    type: 'shape',
    shape: { ...record, ...(strokes.length && { strokes }), ...(cornerRadius && { cornerRadius }) },
  }
}

export function adaptLayer(layer: DesignLayer, context: AdaptContext): Layer {
  // Projects of the editor's own keep its layers in their designs.
  if ('x' in layer && 'width' in layer) return structuredClone(layer)
  const { id, name, zIndex = 0, bounds = {}, visible = true, opacity = 1, blendMode, rotation = 0 } = layer
  const { x = 0, y = 0, width = 100, height = 100 } = bounds
  const { pivotOverride, skewX, flipHorizontal, flipVertical, masks } = layer
  const parentId = layer.parentId ?? layer.parentGroup
  const effects = manifestStyles(layer.effects ?? layer.layerEffects ?? {})
  const place = { x, y, width, height, rotation, zIndex }
  return {
    ...place,
    id: id ?? generateUuid(),
    name,
    visible,
    opacity,
    locked: false,
    ...(parentId && { parentId }),
    ...(blendMode && { blendMode }),
    ...(pivotOverride && { pivotOverride }),
    ...(skewX && { skewX }),
    ...(flipHorizontal && { flipX: true }),
    ...(flipVertical && { flipY: true }),
    ...(masks?.length && { masks }),
    ...(effects && { effects }),
    ...contentOf(layer, context),
  }
}
