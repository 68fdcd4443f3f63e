import type { Size } from '../../../layers/mask.ts'
import type { Layer } from '../../../layers/layer.ts'
import { generateUuid } from '../../../model/ids.ts'
import { normalizeLegacyLayers } from '../../../model/legacyLayers.ts'
import type { StoreSlide } from '../../../model/records.ts'
import { getVariantKey, type VariantKey, type VariantKeyParts } from '../../../model/variantKeys.ts'
import type { StorageBackend } from '../storage/storageBackend.ts'
import { hashedIndexEntryOf, recordsOfStoreSlide } from './slideRecords.ts'
import type { SlideIndex, SlideIndexEntry, SlideRecord, VariantIndexEntry, VariantRecord } from './slideRecords.ts'

const now = () => new Date().toISOString()
const variantDefaults = { languageCode: 'en', formatId: 'widescreen', snapshotId: 'main' }

interface NewSlide extends Partial<VariantKeyParts> {
  id?: string
  name: string
  snapshotName?: string
  canvasSize: Size
}
interface NewVariant extends VariantKeyParts {
  snapshotName: string
  canvasSize: Size
  backgroundColor?: string
  layers?: Layer[]
}

/**
 * One view of a project's slides for exports and previews, which tells stale pictures from fresh ones. It lives in
 * memory and is filled from the editor; only projects of the first layouts have slide files of their own to read.
 */
export class SlideService {
  private readonly projectPath: string
  private readonly storage: StorageBackend
  private index: SlideIndex | null = null
  private readonly slides = new Map<string, SlideRecord>()

  constructor(projectPath: string, storage: StorageBackend) {
    this.projectPath = projectPath
    this.storage = storage
  }
  getPath = (path: string): string => (this.projectPath ? `${this.projectPath}/${path}` : path)

  async loadIndex(): Promise<SlideIndex> {
    if (this.index) return this.index
    const path = this.getPath('slides/index.json')
    const stored = (await this.storage.fileExists(path)) ? await this.storage.readJSON<SlideIndex>(path) : null
    return (this.index ??= Array.isArray(stored?.slides) ? stored : { slides: [] })
  }
  async saveIndex(index: SlideIndex): Promise<void> {
    this.index = index
  }

  async hydrateFromEditorSlides(slides: readonly StoreSlide[]): Promise<void> {
    const filled = slides.map(recordsOfStoreSlide)
    for (const { record } of filled) this.slides.set(record.id, record)
    this.index = { slides: filled.map(({ entry }) => entry) }
    console.debug(`[SlideService] hydrateFromEditorSlides: ${slides.length} slides cached for export`)
  }
  async saveAllSlidesBulk(slides: readonly SlideRecord[]): Promise<void> {
    const time = now()
    const entries = slides.map(({ id, name, createdAt, updatedAt, variants }, order): SlideIndexEntry => {
      const hashed = Object.values(variants).map(hashedIndexEntryOf)
      const indexed = hashed.map((entry) => ({ ...entry, updatedAt: entry.updatedAt || time }))
      return { id, name, order, variants: indexed, createdAt: createdAt || time, updatedAt: updatedAt || time }
    })
    for (const slide of slides) this.slides.set(slide.id, slide)
    this.index = { slides: entries }
  }

  getIndexEntry = async (slideId: string): Promise<SlideIndexEntry | null> =>
    (await this.loadIndex()).slides.find(({ id }) => id === slideId) ?? null
  private async requireEntry(slideId: string): Promise<SlideIndexEntry> {
    const entry = await this.getIndexEntry(slideId)
    if (!entry) throw new Error(`Slide not found: ${slideId}`)
    return entry
  }
  private async requireSlide(slideId: string): Promise<SlideRecord> {
    const slide = await this.loadSlide(slideId)
    if (!slide) throw new Error(`Slide not found: ${slideId}`)
    return slide
  }
  async updateIndexEntry(slideId: string, fields: Partial<SlideIndexEntry>): Promise<void> {
    Object.assign(await this.requireEntry(slideId), fields, { updatedAt: now() })
  }
  async getSlideIds(): Promise<string[]> {
    const { slides } = await this.loadIndex()
    return [...slides].sort((a, b) => a.order - b.order).map(({ id }) => id)
  }
  async reorderSlides(slideIds: readonly string[]): Promise<void> {
    const { slides } = await this.loadIndex()
    for (const slide of slides) if (slideIds.includes(slide.id)) slide.order = slideIds.indexOf(slide.id)
  }

  async loadSlide(slideId: string): Promise<SlideRecord | null> {
    const known = this.slides.get(slideId)
    if (known) return known
    const path = this.getPath(`slides/${slideId}.json`)
    if (/[\\/]/.test(slideId) || !(await this.storage.fileExists(path))) return null
    const slide = await this.storage.readJSON<SlideRecord>(path)
    if (!slide) return null
    for (const variant of Object.values(slide.variants ?? {})) normalizeLegacyLayers(variant.layers)
    this.slides.set(slideId, slide)
    return slide
  }
  async preloadSlides(slideIds: readonly string[]): Promise<void> {
    await Promise.all(slideIds.map((id) => this.loadSlide(id)))
  }
  async saveSlide(slide: SlideRecord): Promise<void> {
    const updatedAt = now()
    this.slides.set(slide.id, Object.assign(slide, { updatedAt }))
    Object.assign(await this.requireEntry(slide.id), { updatedAt })
  }
  async createSlide({ id = generateUuid(), name, canvasSize, snapshotName = 'Main', ...given }: NewSlide) {
    const { languageCode, formatId, snapshotId } = { ...variantDefaults, ...given }
    const variant = this.buildVariant({ languageCode, formatId, snapshotId, snapshotName, canvasSize })
    const { createdAt, updatedAt } = variant
    const slide: SlideRecord = { id, name, createdAt, updatedAt, variants: { [variant.key]: variant } }
    const { slides } = await this.loadIndex()
    slides.push({ id, name, order: slides.length, variants: [hashedIndexEntryOf(variant)], createdAt, updatedAt })
    await this.saveSlide(slide)
    return slide
  }
  async deleteSlide(slideId: string): Promise<void> {
    const { slides } = await this.loadIndex()
    this.index = { slides: slides.filter(({ id }) => id !== slideId) }
    this.slides.delete(slideId)
  }
  async renameSlide(slideId: string, name: string): Promise<void> {
    await this.saveSlide(Object.assign(await this.requireSlide(slideId), { name }))
    await this.updateIndexEntry(slideId, { name })
  }

  private buildVariant({ layers = [], ...given }: NewVariant): VariantRecord {
    const key = getVariantKey(given.languageCode, given.formatId, given.snapshotId)
    const time = now()
    return { key, ...given, layers, createdAt: time, updatedAt: time }
  }
  getVariant = async (slideId: string, key: VariantKey): Promise<VariantRecord | null> =>
    (await this.loadSlide(slideId))?.variants[key] ?? null
  async saveVariant(slideId: string, variant: VariantRecord): Promise<void> {
    const slide = await this.requireSlide(slideId)
    const { key } = variant
    const updatedAt = now()
    slide.variants[key] = Object.assign(variant, { updatedAt })
    const { contentHash } = hashedIndexEntryOf(variant)
    const known = (await this.getIndexEntry(slideId))?.variants.find((entry) => entry.key === key)
    const isChanged = known?.contentHash !== contentHash
    const hashes = `${known?.contentHash.slice(0, 8) || 'none'} → ${contentHash.slice(0, 8)}`
    console.debug(`[SlideService] saveVariant "${key}": contentChanged=${isChanged}`, hashes)
    const changes = isChanged ? { contentHash, previewStale: true, updatedAt } : { updatedAt }
    await this.updateVariantIndex(slideId, key, changes)
    await this.saveSlide(slide)
  }
  async createVariant(slideId: string, given: NewVariant): Promise<VariantRecord> {
    const slide = await this.requireSlide(slideId)
    const variant = this.buildVariant(given)
    if (slide.variants[variant.key]) throw new Error(`Variant already exists: ${variant.key}`)
    slide.variants[variant.key] = variant
    ;(await this.getIndexEntry(slideId))?.variants.push(hashedIndexEntryOf(variant))
    await this.saveSlide(slide)
    return variant
  }
  async deleteVariant(slideId: string, key: VariantKey): Promise<void> {
    const slide = await this.requireSlide(slideId)
    delete slide.variants[key]
    await this.saveSlide(slide)
    const entry = await this.requireEntry(slideId)
    entry.variants = entry.variants.filter((variant) => variant.key !== key)
  }

  async updateVariantIndex(slideId: string, key: VariantKey, fields: Partial<VariantIndexEntry>): Promise<void> {
    const slide = await this.getIndexEntry(slideId)
    if (!slide) return
    let entry = slide.variants.find((variant) => variant.key === key)
    if (!entry) {
      const [languageCode, formatId, snapshotId] = key.split('.')
      const parts = {
        languageCode: languageCode || variantDefaults.languageCode,
        formatId: formatId || variantDefaults.formatId,
        snapshotId: snapshotId || variantDefaults.snapshotId,
      }
      const empty = { snapshotName: 'Main', contentHash: '', previewHash: '', previewStale: true, updatedAt: now() }
      slide.variants.push((entry = { key, ...parts, ...empty }))
    }
    Object.assign(entry, fields)
    if (fields.contentHash || fields.previewHash) entry.previewStale = entry.contentHash !== entry.previewHash
  }
  async markPreviewGenerated(slideId: string, key: VariantKey): Promise<void> {
    const slide = await this.getIndexEntry(slideId)
    if (!slide) return console.warn('[SlideService] markPreviewGenerated: slide not found', slideId)
    const entry = slide.variants.find((variant) => variant.key === key)
    if (!entry) return console.warn('[SlideService] markPreviewGenerated: variant not found', key)
    Object.assign(entry, { previewHash: entry.contentHash, previewStale: false })
  }
  async getStaleVariants(): Promise<{ slideId: string; variantKey: VariantKey }[]> {
    const { slides } = await this.loadIndex()
    return slides.flatMap(({ id, variants }) =>
      variants.filter(({ previewStale }) => previewStale).map(({ key }) => ({ slideId: id, variantKey: key })),
    )
  }
  async getStaleVariantsForSlide(slideId: string): Promise<VariantKey[]> {
    const stale = await this.getStaleVariants()
    return stale.filter((entry) => entry.slideId === slideId).map(({ variantKey }) => variantKey)
  }
  isSlideStale = async (slideId: string): Promise<boolean> => (await this.getStaleVariantsForSlide(slideId)).length > 0

  clearCache(): void {
    this.index = null
    this.slides.clear()
  }
  clearSlideCache = (slideId: string): void => void this.slides.delete(slideId)
}
