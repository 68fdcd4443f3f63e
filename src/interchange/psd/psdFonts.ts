import { ensureFontReady } from '../../services/fonts/fontReadiness.ts'
import { fontWeightNamePatterns } from '../../services/fonts/styleNames.ts'
import { ensureSystemFontsLoaded, getSystemFontFace } from '../../services/fonts/systemFonts.ts'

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
