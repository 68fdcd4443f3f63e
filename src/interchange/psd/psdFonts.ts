import { ensureFontReady } from '../../services/fonts/fontReadiness.ts'
import { registerFontBinary } from '../../services/fonts/fontRegistry.ts'
import type { ParsedFont } from '../../services/fonts/parsedFont.ts'
import { fontWeightNamePatterns } from '../../services/fonts/styleNames.ts'
import { ensureSystemFontsLoaded, getSystemFontFace, readLocalFontBytes } from '../../services/fonts/systemFonts.ts'

export interface PsdFace {
  family: string
  weight: number
  style: 'normal' | 'italic'
}
export interface ResolvedPsdFont extends PsdFace {
  source: 'system' | 'static-map' | 'heuristic'
}

/** Families that their PostScript names do not spell out. */
const wellKnownFamilies: readonly [name: RegExp, family: string][] = [
  [/^Arial-Black$/, 'Arial Black'],
  [/^ArialNarrow(-|$)/, 'Arial Narrow'],
  [/^Arial(MT$|-)/, 'Arial'],
  [/^TimesNewRomanPS/, 'Times New Roman'],
  [/^CourierNewPS/, 'Courier New'],
  [/^TrebuchetMS/, 'Trebuchet MS'],
  [/^SegoeUI(-|$)/, 'Segoe UI'],
  [/^DMSans-/, 'DM Sans'],
  [/^PTSans-/, 'PT Sans'],
  [/^PTSerif-/, 'PT Serif'],
  [/^EBGaramond-/, 'EB Garamond'],
  [/^SourceSans3-/, 'Source Sans 3'],
]

export function parsePostScriptFontName(name: string): PsdFace {
  // Only with its capital or a dash: Outfit and Kanit stand upright.
  const shortItalic = /[-_]?It$|[-_]it$/
  const style = /italic|oblique/i.test(name) || shortItalic.test(name) ? 'italic' : 'normal'
  const upright = name.replace(/[-_]?(italic|oblique)$/i, '').replace(shortItalic, '')
  const rows = fontWeightNamePatterns.map(([words, weight]) => ({ words: new RegExp(`[-_]?(${words})`, 'i'), weight }))
  const row = rows.find(({ words }) => words.test(upright))
  const family = (row ? upright.replace(row.words, '') : upright)
    .replace(/[-_]+(PSMT|PS|MT)$/, '')
    .replace(/[-_]+$/, '')
    .replace(/([a-z])([A-Z])/g, '$1 $2')
    .replace(/\s+/g, ' ')
    .trim()
  return { family: family || 'sans-serif', weight: row?.weight ?? 400, style }
}

export async function resolvePsdFont(name: string): Promise<ResolvedPsdFont> {
  const parsed = parsePostScriptFontName(name)
  if (name) await ensureSystemFontsLoaded()
  const installed = getSystemFontFace(name)
  if (installed) return { ...parsed, family: installed.family, source: 'system' }
  const family = wellKnownFamilies.find(([pattern]) => pattern.test(name))?.[1]
  if (!family) return { ...parsed, source: 'heuristic' }
  // The "Roman" of Times New Roman is no weight.
  const { weight } = parsePostScriptFontName(name.split('-')[1] ?? '')
  return { ...parsed, family, weight, source: 'static-map' }
}

/** Null when the page can't tell. */
export function isFontFaceAvailable(family: string, weight: number, style: string): boolean | null {
  try {
    return document.fonts.check(`${style} ${weight} 16px ${JSON.stringify(family)}`)
  } catch {
    return null
  }
}

const localFonts = new Map<string, Promise<ParsedFont | null>>()
/** The file of an installed font, read once. */
export function loadLocalFontBinary(postScriptName: string): Promise<ParsedFont | null> {
  const read = async () => {
    const bytes = await readLocalFontBytes(postScriptName)
    return bytes && registerFontBinary(`local:${postScriptName}`, bytes, postScriptName)
  }
  const known = localFonts.get(postScriptName)
  if (known) return known
  const loading = read().catch((error: unknown) => {
    console.warn(`[FontResolver] Failed to load font binary for "${postScriptName}":`, error)
    return null
  })
  localFonts.set(postScriptName, loading)
  return loading
}

export interface FontFallback extends PsdFace {
  /** The PostScript name. */
  requested: string
  substituted: string
  reason: 'unavailable' | 'substituted'
}
/** Fonts of a document that will not look as they did there. */
export async function listFontFallbacks(names: Iterable<string>): Promise<FontFallback[]> {
  const fallbacks: FontFallback[] = []
  for (const requested of new Set(names)) {
    const { source, ...face } = await resolvePsdFont(requested)
    const isThere = await ensureFontReady(face.family, face.weight, face.style)
    const isDrawn = isThere && isFontFaceAvailable(face.family, face.weight, face.style) !== false
    if (isDrawn && source !== 'static-map') continue
    fallbacks.push({ ...face, requested, substituted: face.family, reason: isDrawn ? 'substituted' : 'unavailable' })
  }
  return fallbacks
}

export interface LineInk {
  width: number
  ascent: number
  descent: number
}
/** Without a canvas, an estimate. */
export async function measureTextOnCanvas(text: string, face: PsdFace, size: number, spacing = 0): Promise<LineInk> {
  const spread = spacing * Math.max(0, text.length - 1)
  const pen = typeof OffscreenCanvas === 'undefined' ? null : new OffscreenCanvas(1, 1).getContext('2d')
  if (!pen) return { width: text.length * size * 0.6 + spread, ascent: size * 0.8, descent: size * 0.2 }
  await ensureFontReady(face.family, face.weight, face.style)
  pen.font = `${face.style} ${face.weight} ${size}px ${JSON.stringify(face.family)}, sans-serif`
  const ink = pen.measureText(text)
  return {
    width: Math.max(ink.width, ink.actualBoundingBoxLeft + ink.actualBoundingBoxRight) + spread,
    ascent: ink.actualBoundingBoxAscent,
    descent: ink.actualBoundingBoxDescent,
  }
}
