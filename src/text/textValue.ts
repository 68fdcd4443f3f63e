import type { SwatchRef } from '../fills/swatchRef.ts'

/** Text by language code. */
export type MultilingualValue =
  | { values: Record<string, string>; locked?: Record<string, boolean> }
  | { [languageCode: string]: string }

export type TextValue =
  | string
  | { literal: MultilingualValue }
  | { variable: unknown; fallback?: MultilingualValue }
  | { binding: { providerId: string; variableId: string }; fallback?: MultilingualValue }
  | SwatchRef

export interface TextContext {
  activeLanguage: string
  primaryLanguage?: string
  swatchResolver?: (
    swatchId: string,
    source?: string,
    brandId?: string,
  ) => { values: Record<string, string>; locked?: Record<string, boolean> } | null | undefined
}

/** Text properties; what is absent is taken from the level above. */
export interface TextStyle {
  fontFamily?: string
  fontSize?: number
  fontWeight?: number | string
  fontStyle?: string
  fill?: string
  textDecoration?: Record<string, unknown>
  [property: string]: unknown
}
export interface StructuredCharacter {
  char: string
  /** Into `content`. */
  index: number
  style?: TextStyle
  animation?: unknown
}
export interface StructuredWord {
  text: string
  startIndex: number
  /** Exclusive. */
  endIndex: number
  characters?: StructuredCharacter[]
  style?: TextStyle
  animation?: unknown
}
export interface StructuredLine {
  text: string
  startIndex: number
  endIndex: number
  words: StructuredWord[]
  style?: TextStyle
  animation?: unknown
  /** True for every line but the last. */
  isHardBreak?: boolean
}
export interface StructuredText {
  content: string
  lines: StructuredLine[]
}
