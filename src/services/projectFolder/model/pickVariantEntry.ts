import { normalizeFormatId } from './canvasFormats.ts'
import { formatIdOfVariantKey } from './formatLists.ts'
import { getPrimaryKey, parseVariantKey, type VariantKey } from './variantKeys.ts'

interface WithVariants<V> {
  primaryLanguage: string
  primaryFormatId: string
  variants: Record<VariantKey, V>
}

/** What stands for a slide in a format: its own variant there, else its primary one. */
export function pickVariantEntry<V>(slide: WithVariants<V>, formatId?: string | null): [VariantKey, V] | null {
  const keys = Object.keys(slide.variants)
  const wanted = formatId ? normalizeFormatId(formatId) : null
  const ofFormat = keys.filter((key) => formatIdOfVariantKey(key) === wanted)
  const isMain = (key: VariantKey) => parseVariantKey(key)?.snapshotId === 'main'
  const own = ofFormat.filter((key) => parseVariantKey(key)?.languageCode === slide.primaryLanguage)
  const primary = getPrimaryKey(slide)
  const key =
    own.find(isMain) ?? own[0] ?? ofFormat.find(isMain) ?? ofFormat[0] ?? (slide.variants[primary] ? primary : keys[0])
  return key ? [key, slide.variants[key]!] : null
}
