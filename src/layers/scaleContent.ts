import type { Fill } from '../fills/fill.ts'
import type { StructuredText, TextStyle } from '../text/textValue.ts'
import type { Layer } from './layer.ts'
import type { Size } from './mask.ts'

const hundredths = (value: number) => Math.round(value * 100) / 100

interface Spaced {
  letterSpacing?: number
}
function scaleRunStyle(style: TextStyle, factor: number): TextStyle {
  const { fontSize, letterSpacing } = style as TextStyle & Spaced
  return {
    ...style,
    ...(fontSize !== undefined && { fontSize: Math.round(fontSize * factor) }),
    ...(letterSpacing !== undefined && { letterSpacing: hundredths(letterSpacing * factor) }),
  }
}

/** Every size that a part of the text sets for itself. */
export function scaleStructuredText(text: StructuredText, factor: number): StructuredText {
  const scale = <T extends { style?: TextStyle }>(part: T): T =>
    part.style ? { ...part, style: scaleRunStyle(part.style, factor) } : { ...part }
  return {
    ...text,
    lines: text.lines.map((line) => ({
      ...scale(line),
      words: line.words.map((word) => ({
        ...scale(word),
        ...(word.characters && { characters: word.characters.map(scale) }),
      })),
    })),
  }
}

interface ScaledText extends Spaced {
  fontSize?: number
  fittedFontSize?: number
  structuredText?: StructuredText
}
export function scaleTextStyle<T extends ScaledText>(style: T, factor: number): T {
  if (factor === 1) return { ...style }
  const { fontSize, letterSpacing, fittedFontSize, structuredText } = style
  const size = (value: number) => Math.max(1, Math.round(value * factor))
  return {
    ...style,
    fontSize: size(fontSize || 24),
    ...(letterSpacing && { letterSpacing: hundredths(letterSpacing * factor) }),
    ...(fittedFontSize !== undefined && { fittedFontSize: size(fittedFontSize) }),
    ...(structuredText && { structuredText: scaleStructuredText(structuredText, factor) }),
  }
}

/** Unrounded, so that a slow drag doesn't stand still and then jump. */
export function scaleTextLayerFont(layer: Layer, factor: number): Layer {
  const { text } = layer
  if (factor === 1 || layer.type !== 'text' || !text) return layer
  const { fontSize, letterSpacing, structuredText } = text
  return {
    ...layer,
    text: {
      ...text,
      ...(typeof fontSize === 'number' && { fontSize: fontSize * factor }),
      ...(typeof letterSpacing === 'number' && { letterSpacing: letterSpacing * factor }),
      ...(structuredText && { structuredText: scaleStructuredText(structuredText, factor) }),
    },
  }
}

const mediaOf = ({ type, image, video }: Fill) => (type === 'image' ? image : type === 'video' ? video : undefined)
function scaleMediaFill(fill: Fill, sx: number, sy: number): Fill {
  const media = mediaOf(fill)
  if (!media?.transform) return fill
  const { cx, cy, scale, scaleX = scale ?? 1, scaleY = scale ?? 1 } = media.transform
  const transform = {
    ...media.transform,
    cx: cx * sx,
    cy: cy * sy,
    ...(scale && { scale: scale * Math.sqrt(sx * sy) }),
    scaleX: scaleX * sx,
    scaleY: scaleY * sy,
  }
  return { ...fill, [fill.type]: { ...media, transform } }
}

/** Pictures and videos that were placed by hand keep their place when the layer's box takes another size. */
export function scaleImageFillTransforms(layer: Layer, sx: number, sy: number): Layer {
  if (sx === 1 && sy === 1) return layer
  let next = layer
  for (const bag of ['shape', 'text', 'vector'] as const) {
    const record = layer[bag]
    if (!record?.fills?.some((fill) => mediaOf(fill)?.transform)) continue
    next = { ...next, [bag]: { ...record, fills: record.fills.map((fill) => scaleMediaFill(fill, sx, sy)) } }
  }
  return next
}

/** What has to change with a layer's size, unless that size crops it: the picture that it shows. */
export function contentAtSize(layer: Layer, { width, height }: Size): Partial<Layer> {
  if (!layer.originalBounds || !layer.width || !layer.height) return {}
  const [sx, sy] = [width / layer.width, height / layer.height]
  if ((sx === 1 && sy === 1) || !(sx > 0) || !(sy > 0)) return {}
  const { shape, vector } = scaleImageFillTransforms(layer, sx, sy)
  return { ...scaleCrop(layer, sx, sy), ...(shape && { shape }), ...(vector && { vector }) }
}

/** Bounds that stay behind would make the layer seem cropped. */
export const scaleCrop = (
  { originalBounds, cropOrigin }: Pick<Layer, 'originalBounds' | 'cropOrigin'>,
  sx: number,
  sy: number,
): Pick<Layer, 'originalBounds' | 'cropOrigin'> => ({
  ...(originalBounds && { originalBounds: { width: originalBounds.width * sx, height: originalBounds.height * sy } }),
  ...(cropOrigin && { cropOrigin: { x: cropOrigin.x * sx, y: cropOrigin.y * sy } }),
})
