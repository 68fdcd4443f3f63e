import type { Layer } from '../../../layers/layer.ts'
import type { Size } from '../../../layers/mask.ts'
import { toSafeName } from '../fileNames.ts'
import type { VariantKey } from '../../../model/variantKeys.ts'
import type { StorageBackend } from '../storage/storageBackend.ts'
import type { VariantRecord } from './slideRecords.ts'
import type { SlideService } from './SlideService.ts'

export type PreviewSize = 'thumb' | 'preview' | 'hero'
export interface PreviewStatus {
  isGenerating: boolean
  generatingCount: number
  pendingCount: number
  generatingKeys: string[]
}
export interface PreviewResult {
  slideId: string
  variantKey: VariantKey
  size: PreviewSize
  success: boolean
  error?: string
}
interface RenderOptions {
  backgroundColor?: string
  targetWidth: number
  targetHeight: number
  format: 'webp'
  quality: number
}
export type PreviewRender = (layers: readonly Layer[], canvasSize: Size, options: RenderOptions) => Promise<Blob>
interface GenerateOptions {
  sizes?: readonly PreviewSize[]
  force?: boolean
  onProgress?: (done: number, total: number) => void
}

const variantSizes: readonly PreviewSize[] = ['thumb', 'preview']
const projectSizes: readonly PreviewSize[] = ['thumb', 'preview', 'hero']
const longestSide: Record<PreviewSize, number> = { thumb: 320, preview: 960, hero: 1920 }
const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error))

/** Makes and keeps the pictures of a project's slides, and those of the project itself. */
export class PreviewManager {
  private readonly projectPath: string
  private readonly storage: StorageBackend
  private readonly slides: SlideService
  private readonly config: { debounceMs: number; autoGenerate: boolean }
  private render: PreviewRender | null = null
  private readonly pending = new Map<string, ReturnType<typeof setTimeout>>()
  private readonly generating = new Set<string>()
  private listeners: ((status: PreviewStatus) => void)[] = []
  private readonly urls = new Map<string, string>()
  private destroyed = false

  constructor(
    projectPath: string,
    storage: StorageBackend,
    slides: SlideService,
    config: { debounceMs?: number; autoGenerate?: boolean } = {},
  ) {
    this.projectPath = projectPath
    this.storage = storage
    this.slides = slides
    this.config = { debounceMs: 2000, autoGenerate: true, ...config }
  }
  setRenderFunction = (render: PreviewRender): void => void (this.render = render)

  private at = (name: string) => `${this.projectPath ? `${this.projectPath}/` : ''}previews/${name}.webp`
  private variantPath = (slideId: string, key: VariantKey, size: PreviewSize) =>
    this.at(`${toSafeName(`${slideId}.${key}`, 'slide')}_${size}`)
  private projectImagePath = (size: PreviewSize) => this.at(`project_${size}`)

  async generatePreview(_slideId: string, variant: VariantRecord, size: PreviewSize): Promise<Blob> {
    if (!this.render) throw new Error('Render function not set. Call setRenderFunction first.')
    const { width, height } = variant.canvasSize
    const scale = Math.min(1, longestSide[size] / Math.max(width, height))
    return this.render(variant.layers, variant.canvasSize, {
      ...(variant.backgroundColor && { backgroundColor: variant.backgroundColor }),
      targetWidth: Math.max(1, Math.round(width * scale)),
      targetHeight: Math.max(1, Math.round(height * scale)),
      format: 'webp',
      quality: 0.92,
    })
  }
  async generateAndSavePreview(slideId: string, variant: VariantRecord, size: PreviewSize): Promise<PreviewResult> {
    const job = `${slideId}.${variant.key}.${size}`
    const result = { slideId, variantKey: variant.key, size }
    this.generating.add(job)
    this.notifyListeners()
    try {
      const image = await this.generatePreview(slideId, variant, size)
      await this.save(slideId, variant.key, size, image)
      return { ...result, success: true }
    } catch (error) {
      return { ...result, success: false, error: messageOf(error) }
    } finally {
      this.generating.delete(job)
      this.notifyListeners()
    }
  }
  private async save(slideId: string, key: VariantKey, size: PreviewSize, image: Blob): Promise<void> {
    await this.storage.writeFile(this.variantPath(slideId, key, size), image)
    this.invalidatePreviewUrl(slideId, key, size)
    if (size === 'thumb') await this.slides.markPreviewGenerated(slideId, key)
  }
  async generateAllSizes(slideId: string, variant: VariantRecord, sizes = variantSizes): Promise<PreviewResult[]> {
    const results: PreviewResult[] = []
    for (const size of sizes) results.push(await this.generateAndSavePreview(slideId, variant, size))
    return results
  }
  async generateForSlide(
    slideId: string,
    { sizes, force, onProgress }: GenerateOptions = {},
  ): Promise<PreviewResult[]> {
    const slide = await this.slides.loadSlide(slideId)
    if (!slide) throw new Error(`Slide not found: ${slideId}`)
    const entry = await this.slides.getIndexEntry(slideId)
    const variants = Object.values(slide.variants)
    const isFresh = ({ key }: VariantRecord) => entry?.variants.find((one) => one.key === key)?.previewStale === false
    const wanted = variants.filter((variant) => force || !isFresh(variant))
    const results: PreviewResult[] = []
    for (const [position, variant] of wanted.entries()) {
      results.push(...(await this.generateAllSizes(slideId, variant, sizes)))
      onProgress?.(position + 1, variants.length)
    }
    return results
  }
  async generateStale({ sizes, onProgress }: Omit<GenerateOptions, 'force'> = {}): Promise<PreviewResult[]> {
    const stale = await this.slides.getStaleVariants()
    const results: PreviewResult[] = []
    for (const [position, { slideId, variantKey }] of stale.entries()) {
      const variant = await this.slides.getVariant(slideId, variantKey)
      if (!variant) continue
      results.push(...(await this.generateAllSizes(slideId, variant, sizes)))
      onProgress?.(position + 1, stale.length)
    }
    return results
  }
  /** The project's own pictures, taken from one slide. */
  async generateProjectPreviews(slideId?: string, variantKey?: VariantKey): Promise<PreviewResult[]> {
    const id = slideId ?? (await this.slides.getSlideIds())[0]
    const variants = (id && (await this.slides.loadSlide(id))?.variants) || {}
    const variant = (variantKey && variants[variantKey]) || Object.values(variants)[0]
    if (!id || !variant) return []
    const results: PreviewResult[] = []
    for (const size of projectSizes) {
      const result = { slideId: id, variantKey: variant.key, size }
      try {
        await this.storage.writeFile(this.projectImagePath(size), await this.generatePreview(id, variant, size))
        this.forgetUrl(`project:${size}`)
        results.push({ ...result, success: true })
      } catch (error) {
        results.push({ ...result, success: false, error: messageOf(error) })
      }
    }
    return results
  }

  /** After an edit. Only the last of several edits in a row is drawn. */
  schedulePreview(slideId: string, variantKey: VariantKey, variant: VariantRecord): void {
    if (!this.config.autoGenerate || this.destroyed) return
    this.cancelScheduled(slideId, variantKey)
    const key = `${slideId}.${variantKey}`
    const generate = () => {
      this.pending.delete(key)
      this.generateAllSizes(slideId, variant).catch((error: unknown) => {
        console.error('[PreviewManager] Scheduled generation failed:', error)
      })
    }
    this.pending.set(key, setTimeout(generate, this.config.debounceMs))
  }
  cancelScheduled(slideId: string, variantKey: VariantKey): void {
    const key = `${slideId}.${variantKey}`
    clearTimeout(this.pending.get(key))
    this.pending.delete(key)
  }
  cancelAllScheduled(): void {
    for (const timer of this.pending.values()) clearTimeout(timer)
    this.pending.clear()
  }

  async savePreviewFromDataUrl(slideId: string, key: VariantKey, size: PreviewSize, dataUrl: string): Promise<void> {
    if (this.destroyed) return
    await this.save(slideId, key, size, await (await fetch(dataUrl)).blob())
  }

  getPreviewUrl = (slideId: string, key: VariantKey, size: PreviewSize): Promise<string | null> =>
    this.urlOf(`preview:${slideId}:${key}:${size}`, this.variantPath(slideId, key, size))
  getProjectPreviewUrl = (size: PreviewSize): Promise<string | null> =>
    this.urlOf(`project:${size}`, this.projectImagePath(size))
  private async urlOf(name: string, path: string): Promise<string | null> {
    const known = () => (this.destroyed ? null : this.urls.get(name))
    if (known() !== undefined) return known()!
    const bytes = await this.storage.readFile(path)
    // Ended, or read by another caller, meanwhile.
    if (!bytes || known() !== undefined) return known() ?? null
    const url = URL.createObjectURL(new Blob([bytes], { type: 'image/webp' }))
    this.urls.set(name, url)
    return url
  }
  private forgetUrl(name: string): void {
    const url = this.urls.get(name)
    if (url) URL.revokeObjectURL(url)
    this.urls.delete(name)
  }
  invalidatePreviewUrl = (slideId: string, key: VariantKey, size: PreviewSize): void =>
    this.forgetUrl(`preview:${slideId}:${key}:${size}`)
  invalidateVariantUrls(slideId: string, key: VariantKey): void {
    for (const size of projectSizes) this.invalidatePreviewUrl(slideId, key, size)
  }

  getStatus = (): PreviewStatus => ({
    isGenerating: this.generating.size > 0,
    generatingCount: this.generating.size,
    pendingCount: this.pending.size,
    generatingKeys: [...this.generating],
  })
  private notifyListeners(): void {
    const status = this.getStatus()
    for (const listener of this.listeners) listener(status)
  }
  addStatusListener = (listener: (status: PreviewStatus) => void): (() => void) => {
    this.listeners = [...this.listeners, listener]
    return () => void (this.listeners = this.listeners.filter((each) => each !== listener))
  }
  /** The same, as managers of the open project are followed. */
  subscribe = this.addStatusListener

  destroy(): void {
    this.destroyed = true
    this.cancelAllScheduled()
    this.listeners = []
    for (const name of this.urls.keys()) this.forgetUrl(name)
  }
}
