/** The switches of a font that the program offers; `tag` is the font's own name for each. */
export const fontFeatures = [
  { key: 'ligatures', label: 'Ligatures', tag: 'liga' },
  { key: 'discretionaryLigatures', label: 'Discretionary ligatures', tag: 'dlig' },
  { key: 'kerning', label: 'Kerning', tag: 'kern' },
  { key: 'smallCaps', label: 'Small caps', tag: 'smcp' },
  { key: 'tabularNums', label: 'Tabular numbers', tag: 'tnum' },
  { key: 'oldstyleNums', label: 'Old-style numbers', tag: 'onum' },
  { key: 'fractions', label: 'Fractions', tag: 'frac' },
  { key: 'ordinals', label: 'Ordinals', tag: 'ordn' },
  { key: 'slashedZero', label: 'Slashed zero', tag: 'zero' },
  { key: 'swashes', label: 'Swashes', tag: 'swsh' },
  { key: 'stylisticAlternates', label: 'Stylistic alternates', tag: 'salt' },
] as const

export const fontAxes = [
  { key: 'weight', label: 'Weight', tag: 'wght', min: 0, decimals: 0 },
  { key: 'width', label: 'Width', tag: 'wdth', min: 0, decimals: 0 },
  { key: 'slant', label: 'Slant', tag: 'slnt', min: -90, decimals: 0 },
  { key: 'opticalSize', label: 'Optical size', tag: 'opsz', min: 0, decimals: 0 },
  { key: 'grade', label: 'Grade', tag: 'GRAD', min: -1000, decimals: 0 },
] as const

export const textLimits = { maxFallbackEntries: 8, minFitFontSize: 4, maxFitFontSize: 800 } as const

export type FontFeatureMap = Record<string, unknown>
export type FontAxisMap = Record<string, unknown>

const isTag = (key: string): boolean => /^[\x20-\x7e]{4}$/.test(key)

/** By tag: the known switches first, then entries that are tags themselves. */
export function featureTags(features: FontFeatureMap = {}): Record<string, number> {
  const tags: Record<string, number> = {}
  for (const { key, tag } of fontFeatures) if (typeof features[key] === 'boolean') tags[tag] = features[key] ? 1 : 0
  const known: readonly string[] = fontFeatures.map(({ key }) => key)
  for (const [key, value] of Object.entries(features))
    if (!known.includes(key) && isTag(key)) tags[key] = Number(value) || 0
  return tags
}

export function axisTags(axes: FontAxisMap = {}): Record<string, number> {
  const tags: Record<string, number> = {}
  for (const { key, tag } of fontAxes) if (typeof axes[key] === 'number') tags[tag] = axes[key]
  const known: readonly string[] = fontAxes.map(({ key }) => key)
  for (const [key, value] of Object.entries(axes))
    if (!known.includes(key) && isTag(key) && typeof value === 'number') tags[key] = value
  return tags
}
