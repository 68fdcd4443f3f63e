import { axisTags, featureTags } from '../../text/fontOptions.ts'
import {
  measureCanvasFontMetrics,
  measurePageFontMetrics,
  measurePageText,
  measureWithLoadedFace,
  withFontSettings,
  type CanvasFontMetrics,
  type FontSpec,
} from '../../services/fonts/canvasFont.ts'
import { measureInkExtents, measureTextWithFont } from '../../services/fonts/fontMeasures.ts'
import { fontGeneration, getRegisteredParsedFont } from '../../services/fonts/fontRegistry.ts'
import { splitTextByFallbackFont, withCatchAllFallback, type FontFallback } from './fontFallback.ts'

/** Everything of a style that changes how wide its text is. */
export interface MeasureStyle extends FontSpec {
  letterSpacing: number
  features?: Record<string, unknown>
  axes?: Record<string, unknown>
  fontFallback?: FontFallback[]
}
/** With no font at all, a letter counts as this share of its size. */
const unknownLetter = 0.6
const guessed = (size: number): CanvasFontMetrics => ({
  ascent: 0.8 * size,
  descent: 0.2 * size,
  capHeight: 0.7 * size,
})

function shapedWidth(text: string, style: MeasureStyle): number | undefined {
  const font = getRegisteredParsedFont(style.family, style.weight, style.style)
  const settings = { features: featureTags(style.features), axes: axisTags(style.axes) }
  return font && measureTextWithFont(font, text, style.size, settings).width
}

/** The page's own measure comes first: it is what will be drawn. */
function fontWidth(text: string, style: MeasureStyle): number {
  const spec = withFontSettings(style, style.features, style.axes)
  return (
    measureWithLoadedFace(text, spec) ??
    shapedWidth(text, style) ??
    measurePageText(text, spec) ??
    text.length * style.size * unknownLetter
  )
}

/** The families that a text takes from the fallback list; null when its own font serves all of it. */
export function fallbackRuns(text: string, { family, fontFallback }: Pick<MeasureStyle, 'family' | 'fontFallback'>) {
  const chain = withCatchAllFallback(family, fontFallback)
  const runs = chain && text ? splitTextByFallbackFont(text, family, chain) : []
  return runs.length > 1 || (runs[0] && runs[0].family !== family) ? runs : null
}

export function measureLineWidth(text: string, style: MeasureStyle): number {
  const spacing = style.letterSpacing * Math.max(0, text.length - 1)
  const runs = fallbackRuns(text, style)
  if (!runs) return (text ? fontWidth(text, style) : 0) + spacing
  return runs.reduce((total, run) => total + fontWidth(run.text, { ...style, family: run.family }), spacing)
}

/** Of the drawn font: the styled runs of a line stand on the same baseline as plain text. */
export const measureRunMetrics = (style: MeasureStyle): CanvasFontMetrics =>
  measureCanvasFontMetrics(style) ?? parsedMetrics(style) ?? measurePageFontMetrics(style) ?? guessed(style.size)

function parsedMetrics({ family, size, weight, style }: FontSpec): CanvasFontMetrics | undefined {
  const font = getRegisteredParsedFont(family, weight, style)
  if (!font) return undefined
  const scale = size / font.unitsPerEm
  return {
    ascent: font.ascender * scale,
    descent: Math.abs(font.descender) * scale,
    capHeight: font.capHeight * scale,
  }
}
export const measureBaseMetrics = (style: MeasureStyle): CanvasFontMetrics =>
  parsedMetrics(style) ?? measureCanvasFontMetrics(style) ?? measurePageFontMetrics(style) ?? guessed(style.size)

/** Ascent and height of the box that the page gives the font's lines; nothing without a page. */
export function measureFontBox(style: MeasureStyle): { ascent: number; height: number } | undefined {
  const metrics = measurePageFontMetrics(style)
  return metrics && { ascent: metrics.ascent, height: metrics.ascent + metrics.descent }
}

interface StyledMeasure {
  width: number
  height: number
  metrics: CanvasFontMetrics
}
const MOST_MEASURES = 512
const measures = new Map<string, StyledMeasure>()

/** One line of text, remembered: to find the letters of a text, the same stretches are measured again and again. */
export function measureStyledText(text: string, style: MeasureStyle): StyledMeasure {
  const key = `${fontGeneration()}|${JSON.stringify(style)}\0${text}`
  let measure = measures.get(key)
  if (measure) measures.delete(key)
  else {
    const metrics = measureRunMetrics(style)
    measure = { width: measureLineWidth(text, style), height: metrics.ascent + metrics.descent, metrics }
  }
  measures.set(key, measure)
  if (measures.size > MOST_MEASURES) measures.delete(measures.keys().next().value!)
  return measure
}

const clamp = (value: number, low: number, high: number) => Math.min(high, Math.max(low, value))

export function inkAboveBaseline(
  family: string,
  text: string,
  size: number,
  ascent: number,
  capHeight: number,
  weight?: number | string,
  style?: string,
): number {
  const ink = family && text ? measureInkExtents(family, text, size, weight, style) : undefined
  return clamp(ink?.inkTop ?? (capHeight > 0 ? capHeight : ascent), 0, Math.max(0, ascent))
}

export function inkBelowBaseline(
  family: string,
  text: string,
  size: number,
  descent: number,
  weight?: number | string,
  style?: string,
): number {
  const ink = family && text ? measureInkExtents(family, text, size, weight, style) : undefined
  return Math.max(0, ink ? -ink.inkBottom : descent)
}
