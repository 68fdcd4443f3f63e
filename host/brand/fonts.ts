import { CURATED_FAMILIES } from '../../src/services/fonts/curatedFonts.ts'

const keptFonts = 2
const GENERIC_FONT_KEYWORDS = new Set(
  'serif sans-serif monospace cursive fantasy system-ui ui-sans-serif ui-serif ui-monospace ui-rounded math inherit initial unset revert -apple-system blinkmacsystemfont'.split(
    ' ',
  ),
)

export const stripQuotes = (text: string): string =>
  text
    .trim()
    .replace(/^(["'])(.*)\1$/s, '$2')
    .trim()

/** The families that a site's style sheets name first, the most frequent ahead. */
export function extractFontsFromSources({ css }: { css: string[] }, families: readonly string[] = CURATED_FAMILIES) {
  const curated = new Set(families.map((family) => family.toLowerCase()))
  const tally = new Map<string, { family: string; frequency: number; loadable: boolean }>()
  for (const [, value] of css.join('\n').matchAll(/font-family\s*:([^;{}]*)/gi)) {
    const family = stripQuotes(value!.split(',', 1)[0]!)
    const key = family.toLowerCase()
    if (!family || GENERIC_FONT_KEYWORDS.has(key)) continue
    const font = tally.get(key) ?? { family, frequency: 0, loadable: curated.has(key) }
    tally.set(key, { ...font, frequency: font.frequency + 1 })
  }
  return [...tally.values()].toSorted((a, b) => b.frequency - a.frequency).slice(0, keptFonts)
}
