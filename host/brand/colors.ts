import { toRgba } from '../../src/fills/paletteColors.ts'
import { normalizeHexColor } from '../../src/model/layerLists.ts'

const NEUTRAL_CHROMA_THRESHOLD = 0.02
const CUSTOM_PROPERTY_WEIGHT = 4
const DECLARATION_WEIGHT = 1
const extraColors = 4

const srgbChannelToLinear = (channel: number) =>
  channel <= 0.04045 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4

/** How far a colour is from grey, by the eye's measure (OKLCH): 0 for greys, about 0.3 for the strongest. */
export function chromaOf(hex: string): number {
  const [r, g, b] = toRgba(hex).slice(0, 3).map(srgbChannelToLinear) as [number, number, number]
  const l = Math.cbrt(0.4122214708 * r + 0.5363325363 * g + 0.0514459929 * b)
  const m = Math.cbrt(0.2119034982 * r + 0.6806995451 * g + 0.1073969566 * b)
  const s = Math.cbrt(0.0883024619 * r + 0.2817188376 * g + 0.6299787005 * b)
  const greenToRed = 1.9779984951 * l - 2.428592205 * m + 0.4505937099 * s
  const blueToYellow = 0.0259040371 * l + 0.7827717662 * m - 0.808675766 * s
  return Math.hypot(greenToRed, blueToYellow)
}

// Lengths are bounded and names found at their beginning: a hostile style sheet could otherwise hold the host.
const colorToken = String.raw`(#[\da-f]{3,8}|rgba?\([^)]{0,80}\))`
const painted = 'color|background-color|background|border-color|border-[a-z]+-color|fill|stroke|outline-color'
const rankedPlaces = [
  { pattern: new RegExp(String.raw`(?<![\w-])--[\w-]+\s*:\s*${colorToken}`, 'gi'), weight: CUSTOM_PROPERTY_WEIGHT },
  {
    pattern: new RegExp(String.raw`(?<![^;{,\s])(?:${painted})\s*:\s*${colorToken}`, 'gi'),
    weight: DECLARATION_WEIGHT,
  },
]

function countColors(css: string): Map<string, number> {
  const tally = new Map<string, number>()
  for (const { pattern, weight } of rankedPlaces) {
    for (const [, token] of css.matchAll(pattern)) {
      const color = normalizeHexColor(token)
      if (color) tally.set(color, (tally.get(color) ?? 0) + weight)
    }
  }
  return tally
}

/** The colours by which a site is known: used often, and no greys. */
export function extractColorsFromSources({ css, themeColor }: { css: string[]; themeColor: string | null }) {
  const scored = Array.from(countColors(css.join('\n')), ([color, count]) => ({
    color,
    count,
    chroma: chromaOf(color),
  }))
  const ranked = scored
    .filter(({ chroma }) => chroma >= NEUTRAL_CHROMA_THRESHOLD)
    .toSorted((a, b) => b.count * 10 + b.chroma * 100 - (a.count * 10 + a.chroma * 100))
    .map(({ color }) => color)
  const isTheme = themeColor !== null && chromaOf(themeColor) >= NEUTRAL_CHROMA_THRESHOLD
  const primary = (isTheme ? themeColor : ranked[0]) ?? null
  return { primary, extras: ranked.filter((color) => color !== primary).slice(0, extraColors) }
}
