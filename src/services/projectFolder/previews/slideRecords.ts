import { computeVariantContentHash } from '../../../model/contentFingerprints.ts'
import type { HeskSlideVariant, SlideFields, StoreSlide, StoreVariant } from '../../../model/records.ts'
import type { VariantKey, VariantKeyParts } from '../../../model/variantKeys.ts'

type CarriedFields = Pick<SlideFields, 'designRole' | 'themeRef' | 'contentSource' | 'styleOverrides'>
/** Times are ISO texts. */
export interface VariantRecord
  extends VariantKeyParts, Pick<HeskSlideVariant, 'canvasSize' | 'backgroundColor' | 'layers' | 'projection'> {
  key: VariantKey
  snapshotName: string
  createdAt: string
  updatedAt: string
}
export interface SlideRecord extends CarriedFields {
  id: string
  name: string
  createdAt: string
  updatedAt: string
  variants: Record<VariantKey, VariantRecord>
  previewOnly?: boolean
}

export interface VariantIndexEntry extends VariantKeyParts {
  key: VariantKey
  snapshotName: string
  /** Empty until it was computed. */
  contentHash: string
  /** The content that the last picture shows; empty when there is none. */
  previewHash: string
  previewStale: boolean
  updatedAt: string
}
export interface SlideIndexEntry {
  id: string
  name: string
  order: number
  variants: VariantIndexEntry[]
  createdAt: string
  updatedAt: string
  slideType?: string
  source?: string
}
export interface SlideIndex {
  slides: SlideIndexEntry[]
}

const toIso = (time: unknown) => new Date(typeof time === 'number' && Number.isFinite(time) ? time : 0).toISOString()
const fill = <T extends object>(fields: T): Partial<T> =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as Partial<T>

const indexEntryOf = (variant: VariantRecord, contentHash = ''): VariantIndexEntry => ({
  key: variant.key,
  languageCode: variant.languageCode,
  formatId: variant.formatId,
  snapshotId: variant.snapshotId,
  snapshotName: variant.snapshotName,
  contentHash,
  previewHash: '',
  previewStale: true,
  updatedAt: variant.updatedAt,
})
export const hashedIndexEntryOf = (variant: VariantRecord): VariantIndexEntry =>
  indexEntryOf(variant, computeVariantContentHash(variant))

const variantRecordOf = (key: VariantKey, variant: StoreVariant): VariantRecord => ({
  key,
  languageCode: variant.languageCode,
  formatId: variant.formatId,
  snapshotId: variant.snapshotId,
  snapshotName: variant.snapshotName || 'Main',
  canvasSize: variant.canvasSize,
  layers: variant.layers,
  ...fill({ backgroundColor: variant.backgroundColor, projection: variant.projection }),
  createdAt: toIso(variant.createdAt),
  updatedAt: toIso(variant.updatedAt ?? variant.createdAt),
})

export function recordsOfStoreSlide(
  slide: StoreSlide,
  position: number,
): { record: SlideRecord; entry: SlideIndexEntry } {
  const { id, slideType, source, previewOnly, designRole, themeRef, contentSource, styleOverrides } = slide
  const variants = Object.entries(slide.variants).map(([key, variant]) => variantRecordOf(key, variant))
  const common = {
    id,
    name: slide.name || `Slide ${position + 1}`,
    createdAt: toIso(slide.createdAt),
    updatedAt: toIso(slide.updatedAt ?? slide.createdAt),
  }
  return {
    record: {
      ...common,
      variants: Object.fromEntries(variants.map((variant) => [variant.key, variant])),
      ...fill({ previewOnly, designRole, themeRef, contentSource, styleOverrides }),
    },
    entry: {
      ...common,
      order: typeof slide.order === 'number' ? slide.order : position,
      ...fill({ slideType, source }),
      variants: variants.map((variant) => indexEntryOf(variant)),
    },
  }
}
