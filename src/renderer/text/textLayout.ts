import type { Layer, TextRecord } from '../../layers/layer.ts'
import type { FontFallback } from './fontFallback.ts'

export type TextLayer = Layer & { text: TextRecord }
export const isTextLayer = (layer: Layer): layer is TextLayer => layer.type === 'text' && !!layer.text

export interface LaidOutLine {
  text: string
  inkWidth: number
  paragraphStart: boolean
  indent?: number
}
/** A stretch of text in one style. */
export interface RunSegment {
  lineIndex: number
  /** From the beginning of its line. */
  x: number
  width: number
  text: string
  family: string
  size: number
  weight?: number | string
  fontStyle?: string
  letterSpacing: number
  ascent: number
  descent: number
  startIndex: number
  endIndex: number
  color?: string
  underline?: boolean
  strikethrough?: boolean
}
/** Shared among callers: never write to it. */
export interface TextLayout {
  lines: LaidOutLine[]
  fontSize: number
  /** The widest line with its indent. */
  inkWidth: number
  inkWidthForAlign: number
  inkHeight: number
  /** Without what the last line's letters leave free below them. */
  inkBoxHeight: number
  blockHeight: number
  widestWordWidth: number
  /** Of the first line, as `descent`, `capHeight` and `lineAdvance`. */
  ascent: number
  descent: number
  capHeight: number
  lineAdvance: number
  lineSpaceBefore: number[]
  lineIndent: number[]
  /** Added between lines where they are spread over the box. */
  lineGap: number
  chordBand: number
  /** Where the block lies in the usable box. */
  glyphOffset: { x: number; y: number }
  inkAbove: number
  inkBelow: number
  /** From the top of a line's box to its baseline. */
  drawnBaselineOffset: number
  halfLeading: number
  /** On the canvas. */
  snugBox: { x: number; y: number; width: number; height: number }
  overset: { isOverset: boolean; oversetLines: number; oversetChars: number }
  /** Only for text of several styles. */
  runSegments?: RunSegment[]
}

export interface SongLine {
  lyrics?: string
  chords?: { id?: string; chord?: string; position?: number; offsetX?: number }[]
}
/** What the layout reads of a text record besides its typed fields. */
export interface LayoutFields {
  fontFallback?: FontFallback[]
  features?: Record<string, unknown>
  axes?: Record<string, unknown>
  area?: { enabled?: boolean; shape?: TextAreaShape }
  listStyle?: { enabled?: boolean; type?: string; bulletChar?: string }
  chordDisplay?: { show?: boolean; sizeScale?: number; [field: string]: unknown }
  songLines?: SongLine[]
  verticalJustifyMaxGap?: number
  inset?: Partial<Insets>
}
export interface TextAreaShape {
  kind: string
  sides?: number
  points?: number
  innerRadius?: number
  pathData?: string
  originalBounds?: { width: number; height: number }
}
export interface Insets {
  top: number
  right: number
  bottom: number
  left: number
}
export const layoutFields = (text: TextRecord): LayoutFields => text as LayoutFields

export function getEffectiveFontSize(text: Pick<TextRecord, 'fittedFontSize'> & { fontSize?: number }): number {
  return text.fittedFontSize ?? (text.fontSize || 24)
}

/** What is not said stays open, so that a run can follow its text. */
export function textDecorationOf(decoration: string | Record<string, unknown> | null | undefined) {
  if (!decoration) return {}
  if (typeof decoration === 'string')
    return { underline: decoration.includes('underline'), strikethrough: decoration.includes('line-through') }
  const { underline, strikethrough } = decoration
  return {
    ...(typeof underline === 'boolean' && { underline }),
    ...(typeof strikethrough === 'boolean' && { strikethrough }),
  }
}

export function countSongChords(songLines: unknown): number {
  if (!Array.isArray(songLines)) return 0
  return (songLines as SongLine[]).reduce((total, line) => total + (line?.chords?.length ?? 0), 0)
}

/** The room between a text layer's box and its text. */
export function getTextBoxGeometry(layer: Pick<Layer, 'width' | 'height' | 'text'>) {
  const own = layer.text ? layoutFields(layer.text).inset : undefined
  const inset: Insets = { top: own?.top ?? 0, right: own?.right ?? 0, bottom: own?.bottom ?? 0, left: own?.left ?? 0 }
  return {
    inset,
    usableWidth: Math.max(0, layer.width - inset.left - inset.right),
    usableHeight: Math.max(0, layer.height - inset.top - inset.bottom),
  }
}

/** With the direction in which the language is written. */
export function textBoxInsets(
  layer: Pick<Layer, 'width' | 'height' | 'text'>,
  options: { lang?: string; directionForLanguage?: (language: string) => 'ltr' | 'rtl' } = {},
) {
  const chosen = layer.text?.direction
  const ofLanguage = options.lang ? options.directionForLanguage?.(options.lang) : undefined
  const direction = chosen === 'ltr' || chosen === 'rtl' ? chosen : (ofLanguage ?? 'ltr')
  return { ...getTextBoxGeometry(layer), direction }
}
