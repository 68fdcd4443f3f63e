/** Red, green, blue and opacity, each 0 to 1. */
export type Rgba = [red: number, green: number, blue: number, alpha: number]
export type PaletteColor = string | { color: string }
/** What a manifest says about the colours that it takes. */
export interface PaletteManifest {
  palette?: { fixed?: readonly unknown[]; list?: { min?: number; max?: number } }
  presets?: readonly { palette?: readonly string[] }[]
}

const black: Readonly<Rgba> = [0, 0, 0, 1]

/** Of 3, 4, 6 or 8 hex digits; black where there is no colour to read. */
export function toRgba(entry: PaletteColor): Rgba {
  const text = typeof entry === 'string' ? entry : entry.color
  const digits = /^#?([\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/i.exec(text)?.[1]
  if (!digits) return [...black]
  const pairs = digits.length < 6 ? Array.from(digits, (digit) => digit + digit) : digits.match(/../g)!
  const [red = 0, green = 0, blue = 0, alpha = 1] = pairs.map((pair) => parseInt(pair, 16) / 255)
  return [red, green, blue, alpha]
}

/** A recipe's colours as the manifest's named slots and its open list; what is missing comes from the first preset. */
export function splitPaletteColors(
  colors: readonly PaletteColor[],
  { palette, presets }: PaletteManifest,
): { fixed: Rgba[]; list: Rgba[] } {
  const count = palette?.fixed?.length ?? 0
  const given = colors.map(toRgba)
  const preset = (presets?.[0]?.palette ?? []).map(toRgba)
  const fixed = Array.from({ length: count }, (_, slot): Rgba => given[slot] ?? preset[slot] ?? [...black])
  if (!palette?.list) return { fixed, list: [] }
  const { min = 0, max = Infinity } = palette.list
  let list = given.slice(count, count + max)
  if (!list.length) list = preset.slice(count, count + max)
  while (preset.length && list.length < Math.max(1, min)) list.push(preset[(count + list.length) % preset.length]!)
  return { fixed, list }
}
