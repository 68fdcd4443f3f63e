import type { Layer } from '../layers/layer.ts'
import { collectTextFontFaces } from '../renderer/text/textFaces.ts'
import { getFontCatalog } from '../services/fonts/fontCatalog.ts'
import { normalizeFontWeight } from '../services/fonts/fontFaceKey.ts'

export interface UsedFont {
  family: string
  /** Numbers as text, the lightest first. */
  weights: string[]
  source: 'google' | 'adobe' | 'local' | (string & {})
  /** Where the family is offered; absent when only this computer may have it. */
  sourceUrl?: string
}

/** Every computer fills these as it likes. */
const generic = new Set(['sans-serif', 'serif', 'monospace', 'cursive', 'fantasy'])

export const specimenAddress = (family: string): string =>
  `https://fonts.google.com/specimen/${encodeURIComponent(family).replaceAll('%20', '+')}`

/** What another computer needs to show these layers as this one does. */
export function collectUsedFonts(layers: readonly Layer[]): UsedFont[] {
  const used = new Map<string, Set<number>>()
  for (const face of layers.flatMap(collectTextFontFaces)) {
    const family = face.family.replace(/["']/g, '').trim()
    if (!family || generic.has(family.toLowerCase())) continue
    used.set(family, (used.get(family) ?? new Set()).add(normalizeFontWeight(face.weight)))
  }
  const catalog = getFontCatalog()
  const fonts = Array.from(used, ([family, found]): UsedFont => {
    const weights = Array.from(found)
      .toSorted((a, b) => a - b)
      .map(String)
    if (!catalog.has(family)) return { family, weights, source: 'local' }
    return { family, weights, source: 'google', sourceUrl: specimenAddress(family) }
  })
  return fonts.toSorted((a, b) => a.family.localeCompare(b.family))
}
