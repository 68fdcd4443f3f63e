import type { Size } from '../layers/mask.ts'
import { normalizeFormatId, type CanvasFormat } from './canvasFormats.ts'
import { formatIdOfVariantKey, synthesizeVariantFormat } from './formatLists.ts'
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

/** Those of the requested formats in which some slide has a variant, each once. */
export function collectUsedFormats(
  slides: readonly { variants: Record<VariantKey, { canvasSize: Size }> }[],
  requestedIds: readonly string[],
  known: readonly CanvasFormat[] = [],
): CanvasFormat[] {
  const entries = slides.flatMap(({ variants }) => Object.entries(variants))
  return [...new Set(requestedIds.map(normalizeFormatId))].flatMap((id) => {
    const variant = entries.find(([key]) => formatIdOfVariantKey(key) === id)?.[1]
    return variant ? { ...synthesizeVariantFormat(id, known, variant)!, id } : []
  })
}
