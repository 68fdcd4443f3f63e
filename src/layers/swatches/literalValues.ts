import type { GradientFill } from '../../fills/fill.ts'
import type { Swatch } from '../../fills/swatchRef.ts'
import { normalizeHexColor } from '../../model/layerLists.ts'

export type LiteralKind = 'color' | 'media' | 'font' | 'gradient'

/** The first family of a CSS list, without its quotes. */
export function normalizeFontFamily(family: unknown): string | undefined {
  if (typeof family !== 'string') return undefined
  return family.split(',')[0]!.replace(/["']/g, '').replace(/\s+/g, ' ').trim() || undefined
}

/** Equal for gradients that look the same; also the id of their swatch. */
export function gradientKey({ type, angle, centerX, centerY, radius, colorStops }: GradientFill): string {
  const stops = (colorStops ?? []).map(({ offset, color, opacity }) => [
    offset,
    normalizeHexColor(color) ?? color,
    opacity ?? 1,
  ])
  const geometry = type === 'radial' ? [centerX ?? 0.5, centerY ?? 0.5, radius ?? 0.5] : [angle ?? 0]
  let hash = 0n
  for (const letter of JSON.stringify([type, geometry, stops]))
    hash = (hash * 131n + BigInt(letter.codePointAt(0)!)) % 2305843009213693951n
  return `sw_gradient_${hash.toString(36)}`
}

/** A value in use, by which its swatch is found or made. */
export interface Literal extends Pick<Swatch, 'id' | 'name' | 'value'> {
  kind: LiteralKind
  /** Equal for values that are the same, however they are written. */
  key: string
}
export function colorLiteral(text: unknown): Literal | undefined {
  const hex = normalizeHexColor(text)
  return hex ? { kind: 'color', key: `color ${hex}`, id: `sw_color_${hex.slice(1)}`, name: hex, value: hex } : undefined
}
export function fontLiteral(text: unknown): Literal | undefined {
  const family = normalizeFontFamily(text)
  if (!family) return undefined
  const lower = family.toLowerCase()
  return {
    kind: 'font',
    key: `font ${lower}`,
    id: `sw_font_${lower.replace(/[^\p{L}\p{N}]+/gu, '-')}`,
    name: family,
    value: { family },
  }
}
export function gradientLiteral(gradient: GradientFill | undefined): Literal | undefined {
  const key = gradient && gradientKey(gradient)
  return key ? { kind: 'gradient', key, id: key, name: 'Gradient', value: gradient } : undefined
}
export const mediaLiteral = (assetHash: string | undefined, name = assetHash): Literal | undefined =>
  assetHash
    ? {
        kind: 'media',
        key: `media ${assetHash}`,
        id: `sw_${assetHash.slice(0, 10)}`,
        name: name!,
        value: { assetHash },
      }
    : undefined

/** Nothing for styles and the other kinds that no single value of a layer equals. */
export function literalOfSwatch(swatch: Pick<Swatch, 'kind' | 'value'> | undefined): Literal | undefined {
  const fields = (swatch?.value ?? {}) as { family?: string; assetHash?: string }
  if (swatch?.kind === 'color') return colorLiteral(swatch.value)
  if (swatch?.kind === 'font') return fontLiteral(fields.family)
  if (swatch?.kind === 'gradient') return gradientLiteral(swatch.value as GradientFill)
  return swatch?.kind === 'media' ? mediaLiteral(typeof fields === 'string' ? fields : fields.assetHash) : undefined
}

export const swatchOfLiteral = ({ id, kind, name, value }: Literal, now: number): Swatch => ({
  id,
  kind,
  name,
  value,
  permissions: { editable: kind !== 'media', replaceable: true },
  createdAt: now,
  lastModified: now,
})
