import type { Layer, TextRecord } from '../../layers/layer.ts'
import { textLimits } from '../../text/fontOptions.ts'
import type { TextContext } from '../../text/textValue.ts'
import { layoutTextLayer } from './layoutTextLayer.ts'
import { shownTextLayer, type ShownTextContext } from './shownText.ts'
import { getTextBoxGeometry, isTextLayer, type TextLayer } from './textLayout.ts'

/** In canvas pixels, with the room that the box keeps around its text. */
export interface TextMeasure {
  width: number
  height: number
  widestWordWidth: number
  wrappedHeight?: number
}
export type MeasureTextLayer = (layer: Layer) => TextMeasure

/** The text as it is shown, unwrapped and wrapped to its box. */
export function measureTextForAutoSize(layer: Layer, context?: ShownTextContext): TextMeasure {
  const shown = shownTextLayer(layer, context)
  if (!isTextLayer(shown) || !shown.text.content) return { width: 0, height: 0, widestWordWidth: 0, wrappedHeight: 0 }
  const { inset } = getTextBoxGeometry(shown)
  const unwrapped = layoutTextLayer({ ...shown, text: { ...shown.text, wrap: 'none' } })
  const wrapped = layoutTextLayer(shown)
  return {
    width: unwrapped.inkWidth + inset.left + inset.right,
    height: unwrapped.inkHeight + inset.top + inset.bottom,
    widestWordWidth: unwrapped.widestWordWidth,
    wrappedHeight: wrapped.inkBoxHeight + inset.top + inset.bottom,
  }
}

const differs = (value: number, from: number) => value > 0 && Math.abs(value - from) >= 1

/** The size that the box of growing text should take; nothing while it is right to within a pixel. */
export function computeTextAutoSize(
  layer: Layer,
  measure: MeasureTextLayer = measureTextForAutoSize,
): { width?: number; height?: number } | null {
  const resize = isTextLayer(layer) ? layer.text.resize : undefined
  if (resize !== 'auto-width' && resize !== 'auto-height') return null
  const measured = measure(layer)
  if (measured.width <= 0 && measured.height <= 0) return null
  if (resize === 'auto-width') return differs(measured.width, layer.width) ? { width: measured.width } : null
  const height = measured.wrappedHeight ?? measured.height
  return differs(height, layer.height) ? { height } : null
}

const withSize = (layer: TextLayer, fontSize: number): TextLayer => ({
  ...layer,
  text: { ...layer.text, fontSize, fittedFontSize: undefined },
})

/** Whether the text fits its box at its own size; nothing when it can't be measured. */
function fitsBox(layer: TextLayer, measure: MeasureTextLayer): boolean | null {
  const measured = measure(layer)
  if (measured.width <= 0 || measured.height <= 0) return null
  const { inset, usableWidth, usableHeight } = getTextBoxGeometry(layer)
  const wraps = layer.text.wrap !== 'none'
  const width = wraps ? measured.widestWordWidth : measured.width - inset.left - inset.right
  const height = wraps ? (measured.wrappedHeight ?? measured.height) : measured.height
  return width <= usableWidth && height - inset.top - inset.bottom <= usableHeight
}

const isFittable = (layer: Layer): layer is TextLayer =>
  isTextLayer(layer) && !!layer.text.content && layer.width > 0 && layer.height > 0

/** The largest whole size at which the text fits its box. */
export function fitFontSizeToBox(
  layer: Layer,
  measure: MeasureTextLayer = measureTextForAutoSize,
  bounds: { lo?: number; hi?: number } = {},
): number | null {
  if (!isFittable(layer)) return null
  let { lo = textLimits.minFitFontSize as number, hi = textLimits.maxFitFontSize as number } = bounds
  for (let probe = 0; probe < 14; probe++) {
    const size = (lo + hi) / 2
    const fits = fitsBox(withSize(layer, size), measure)
    if (fits === null) return null
    if (fits) lo = size
    else hi = size
  }
  return Math.max(1, Math.floor(lo))
}

/** The text record with the size that it should be drawn at; nothing when it already is. */
export function computeFittedFontSize(
  layer: Layer,
  measure: MeasureTextLayer = measureTextForAutoSize,
): { text: TextRecord } | null {
  if (!isTextLayer(layer)) return null
  const { fittedFontSize, ...text } = layer.text
  const clear = fittedFontSize === undefined ? null : { text: text as TextRecord }
  if (!text.textFit || text.textFit === 'fit-box') return clear
  const lo = Math.max(textLimits.minFitFontSize, text.minFontSize ?? 0)
  const hi = Math.min(textLimits.maxFitFontSize, text.maxFontSize ?? Infinity)
  if (hi < lo) return null
  const authored = text.fontSize || 32
  const working = withSize(layer, authored)
  if (text.textFit === 'scale-down' || text.textFit === 'scale-up') {
    const fits = isFittable(working) ? fitsBox(working, measure) : null
    if (fits === null) return null
    if (fits === (text.textFit === 'scale-down')) return clear
  }
  const found = fitFontSizeToBox(working, measure, { lo, hi })
  if (found === null) return null
  const size = Math.min(hi, Math.max(lo, found))
  if (Math.abs(size - authored) < 1) return clear
  if (fittedFontSize !== undefined && Math.abs(size - fittedFontSize) < 1) return null
  return { text: { ...text, fittedFontSize: size } as TextRecord }
}

/** The size of growing text, then the font size of text that fits its box; of several languages, in the active one. */
export function refitText(
  layer: Layer,
  languages: Partial<Pick<TextContext, 'activeLanguage' | 'primaryLanguage'>>,
): Layer {
  if (layer.type !== 'text') return layer
  const measure: MeasureTextLayer = (one) => measureTextForAutoSize(one, languages)
  const size = computeTextAutoSize(layer, measure)
  const sized = size ? { ...layer, ...size } : layer
  const fitted = computeFittedFontSize(sized, measure)
  return fitted ? { ...sized, ...fitted } : sized
}

/** All digits as wide as a nought: a running clock must not change its size with every second. */
function withEvenDigits(layer: TextLayer): TextLayer {
  const even = (key: string, value: unknown) =>
    typeof value === 'string' && ['content', 'text', 'char'].includes(key) ? value.replaceAll(/\d/g, '0') : value
  const { content, structuredText } = layer.text
  const words = JSON.parse(JSON.stringify({ content, structuredText }), even) as Partial<TextRecord>
  return { ...layer, text: { ...layer.text, ...words } }
}

/** Values from outside differ in length from the words that the text was fitted with. */
export function refitLiveText(shown: TextLayer): TextLayer {
  const fitted = computeFittedFontSize(withEvenDigits(shown))
  return fitted ? { ...shown, text: { ...shown.text, fittedFontSize: fitted.text.fittedFontSize } } : shown
}
