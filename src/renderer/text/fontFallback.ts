import { inUnicodeRange, parseUnicodeRange } from '../../services/fonts/googleFonts.ts'

export interface FontFallback {
  family?: string
  /** "U+0590-05FF"; absent where the font serves every character. */
  unicodeRange?: string
}
export interface FamilyRun {
  text: string
  family: string
}

/** Characters outside every range must still find the layer's own font. */
export function withCatchAllFallback(
  primary: string,
  fallback?: readonly FontFallback[] | null,
): FontFallback[] | null {
  if (!fallback?.length) return null
  return fallback.some((entry) => !entry.unicodeRange) ? Array.from(fallback) : [...fallback, { family: primary }]
}

export function splitTextByFallbackFont(text: string, primary: string, fallback: readonly FontFallback[]): FamilyRun[] {
  const entries = fallback.map((entry) => ({ ...entry, ranges: parseUnicodeRange(entry.unicodeRange ?? '') }))
  const runs: FamilyRun[] = []
  for (const character of text) {
    const codePoint = character.codePointAt(0)!
    const family = entries.find((entry) => inUnicodeRange(entry.ranges, codePoint))?.family || primary
    const last = runs.at(-1)
    if (last?.family === family) last.text += character
    else runs.push({ text: character, family })
  }
  return runs
}
