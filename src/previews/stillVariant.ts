import { normalizeFormatId } from '../model/canvasFormats.ts'
import type { StoreSlide } from '../model/records.ts'
import { getVariantLayers } from '../model/variantLayers.ts'
import { findVariantKey } from '../model/variantPlaces.ts'
import { getPrimaryKey, getVariantKey, parseVariantKey, type VariantKey } from '../model/variantKeys.ts'
import type { StillReading } from './stillFiles.ts'

type WithVariants<V> = Pick<StoreSlide, 'primaryLanguage' | 'primaryFormatId'> & { variants: Record<VariantKey, V> }
export interface StillVariant<V> {
  key: VariantKey
  variant: V
  /** It belongs to the format asked for. */
  isExact: boolean
}

/** The variant that stands for a slide in a format; null for a slide that has nothing to show. */
export function findStillVariant<V extends { layers: readonly unknown[] }>(
  slide: WithVariants<V>,
  formatId: string,
  reading?: StillReading,
): StillVariant<V> | null {
  const own = findVariantKey(slide as never, getVariantKey(slide.primaryLanguage, formatId, 'main'))
  const isMain = (key: VariantKey) => {
    const parts = parseVariantKey(key)
    return parts?.snapshotId === 'main' && normalizeFormatId(parts.formatId) === normalizeFormatId(formatId)
  }
  const exact = own ?? Object.keys(slide.variants).find(isMain)
  const read =
    reading &&
    [reading.snapshotId, 'main']
      .map((snapshotId) => findVariantKey(slide as never, getVariantKey(reading.languageCode, formatId, snapshotId)))
      .find(Boolean)
  const key = read ?? exact ?? findVariantKey(slide as never, getPrimaryKey(slide))
  const stored = key ? slide.variants[key] : undefined
  if (!key || !stored) return null
  const layers = getVariantLayers(slide as never, key)
  const variant = layers === stored.layers ? stored : { ...stored, layers }
  return layers.length ? { key, variant, isExact: key === exact } : null
}
