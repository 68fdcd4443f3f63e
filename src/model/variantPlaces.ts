import { sameFormat } from './canvasFormats.ts'
import { getVariantKey, parseVariantKey, type VariantKey, type VariantKeyParts } from './variantKeys.ts'

/** An address in its parts, as the editor holds its active one. */
export interface VariantPlace extends VariantKeyParts {
  slideId: string
}
export const placeKey = (place: VariantKeyParts): VariantKey =>
  getVariantKey(place.languageCode, place.formatId, place.snapshotId)

/** The slide's own spelling of a key: older files call a format by another name than the editor does. */
export function findVariantKey(
  slide: { variants: Record<VariantKey, unknown> },
  wanted: VariantKey,
): VariantKey | null {
  if (slide.variants[wanted]) return wanted
  const parts = parseVariantKey(wanted)
  if (!parts) return null
  const found = Object.keys(slide.variants).find((key) => {
    const own = parseVariantKey(key)
    return (
      own?.languageCode === parts.languageCode &&
      own.snapshotId === parts.snapshotId &&
      sameFormat(own.formatId, parts.formatId)
    )
  })
  return found ?? null
}
