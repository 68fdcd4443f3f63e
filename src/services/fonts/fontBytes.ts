import { bundledFontFiles, nearestBundledFontFiles } from './bundledFontFiles.ts'
import { readDiskFont } from './diskFonts.ts'
import { findAnyEmbeddedFont, findEmbeddedFont } from './embeddedFonts.ts'
import { normalizeFamily, normalizeFontWeight } from './fontFaceKey.ts'
import { fetchGoogleWebFontBytes } from './googleFonts.ts'
import { queryLocalFontBytes } from './localFontQuery.ts'

export type FontSourceName = 'embedded' | 'bundled' | 'disk' | 'local-query' | 'google-main' | 'google-web'
export interface FontData {
  bytes: Uint8Array
  source: FontSourceName
  /** All files of a face whose characters are spread over several; `bytes` is the first. */
  files: readonly Uint8Array[]
}
type Found = Uint8Array | readonly Uint8Array[] | null | undefined
type Step = [source: FontSourceName, find: () => Found | Promise<Found>]

const hostFont = (family: string, weight: number, style: string) =>
  globalThis.desktopAPI?.fetchGoogleFontBinary?.(family, weight, style)

/** Exact faces first, wherever they are; only then what comes near. */
const steps = (family: string, weight: number, style: string): Step[] => [
  ['embedded', () => findEmbeddedFont(family, weight, style)],
  ['bundled', () => bundledFontFiles(family, weight, style)],
  ['disk', () => readDiskFont(family, weight, style, true)],
  ['local-query', () => queryLocalFontBytes(family, weight, style, true)],
  ['google-main', () => hostFont(family, weight, style)],
  ['google-web', () => fetchGoogleWebFontBytes(family, weight)],
  ['bundled', () => nearestBundledFontFiles(family, weight, style)],
  ['disk', () => readDiskFont(family, weight, style, false)],
  ['local-query', () => queryLocalFontBytes(family, weight, style)],
  ['google-web', () => fetchGoogleWebFontBytes(family, null)],
  ['embedded', () => findAnyEmbeddedFont(family, weight, style)],
]

async function find(family: string, weight: number, style: string): Promise<FontData | null> {
  for (const [source, look] of steps(family, weight, style)) {
    // One source that fails must not hide the next.
    const found = await Promise.resolve()
      .then(look)
      .catch(() => null)
    const files = found instanceof Uint8Array ? [found] : (found ?? [])
    if (files[0]?.length) return { bytes: files[0], files, source }
  }
  console.warn('[FontBinaryProvider] no binary for', `"${family}"`, `(${weight} ${style})`, 'from any backend')
  return null
}

const answers = new Map<string, Promise<FontData | null>>()
const prefix = (family: string) => `${normalizeFamily(family)}|`

/** The font's file from the first place that has it. Answers, misses included, hold for the window's life. */
export function resolveFontBytes(
  family: string,
  weight: number | string = 400,
  style = 'normal',
): Promise<FontData | null> {
  const key = `${prefix(family)}${normalizeFontWeight(weight)}|${style}`
  const answer = answers.get(key) ?? find(family, normalizeFontWeight(weight), style)
  answers.set(key, answer)
  return answer
}

/** For a family that has just got new files. */
export function forgetFontAnswers(family: string): void {
  for (const key of Array.from(answers.keys())) if (key.startsWith(prefix(family))) answers.delete(key)
}
