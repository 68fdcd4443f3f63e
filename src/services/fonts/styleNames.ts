/** In this order: "Extra Bold" must be found before "Bold". */
export const fontWeightNamePatterns: readonly [words: string, weight: number][] = [
  ['Thin|Hairline', 100],
  ['Ultra ?Light|Extra ?Light', 200],
  ['Light', 300],
  ['Regular|Normal|Book|Roman', 400],
  ['Medium', 500],
  ['Semi ?Bold|Demi ?Bold', 600],
  ['Extra ?Bold|Ultra ?Bold', 800],
  ['Bold', 700],
  ['Black|Heavy', 900],
]
const patterns = fontWeightNamePatterns.map(
  ([words, weight]) => [new RegExp(`\\b(?:${words})(?=\\b|italic|oblique)`, 'i'), weight] as const,
)

export const fontWeightFromStyleName = (style: string): number =>
  patterns.find(([pattern]) => pattern.test(style))?.[1] ?? 400
export const isItalicStyleName = (style: string): boolean => /italic|oblique/i.test(style)
