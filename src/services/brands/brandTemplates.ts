import type { StoreSlide } from '../../model/records.ts'
import type { BrandTemplate } from './brandRecords.ts'

/** Every subscriber holds all templates in memory. */
export const templateLimits = { bytes: 512 * 1024, count: 50 }

const sizeOf = (slide: StoreSlide) => new TextEncoder().encode(JSON.stringify(slide)).length

/** A new slide has a role before it has anything else: as a template it would empty every subscriber's new slides. */
export const isBrandTemplate = ({ designRole, variants }: StoreSlide): boolean =>
  Boolean(designRole) && Object.values(variants).some(({ layers }) => layers.length)

/** The slides that a brand offers as templates, without those that are too large or too many. */
export function capBrandTemplates(slides: readonly StoreSlide[], brandId?: string): BrandTemplate[] {
  const { bytes, count } = templateLimits
  const offered = slides.filter(isBrandTemplate).map((slide) => ({ designRole: slide.designRole!, slide }))
  const fitting = offered.filter(({ slide }) => sizeOf(slide) <= bytes)
  const kept = fitting.slice(0, count)
  if (kept.length < offered.length) {
    const brand = brandId ? `brand "${brandId}"` : 'brand'
    const tooLarge = `${offered.length - fitting.length} over ${bytes / 1024}KB`
    const tooMany = `${fitting.length - kept.length} over the ${count}-template cap`
    console.warn(`[brand] ${brand} template cap: kept ${kept.length}/${count} — dropped ${tooLarge}, ${tooMany}`)
  }
  return kept
}
