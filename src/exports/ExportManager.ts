import { errorText } from '../services/app/errorText.ts'
import type { Layer } from '../layers/layer.ts'
import type { Size } from '../layers/mask.ts'
import { digest } from '../renderer/hash.ts'
import { sameFormat } from '../model/canvasFormats.ts'
import { parseVariantKey, type VariantKey } from '../model/variantKeys.ts'
import type { SlideRecord, VariantRecord } from '../services/projectFolder/previews/slideRecords.ts'
import type { SlideService } from '../services/projectFolder/previews/SlideService.ts'
import type { ProjectService } from '../services/projectFolder/project/ProjectService.ts'
import type { StorageBackend } from '../services/projectFolder/storage/storageBackend.ts'
import { borrowedLook } from './borrowedLook.ts'
import { ExportFiles, isText, typeOf, type ExportPlace } from './ExportFiles.ts'
import type { ExportExtension, ExportPreviewSize, ExportVariant } from './exportNames.ts'
import { inlineLayerImagesForExport, type ExportFormat, type ExportRenderFunction } from './exportRender.ts'
import { isOpaqueSlide } from './opaqueCover.ts'
import { SourceSlidePictures } from './SourceSlidePictures.ts'
import { isBusy, whenNotBusy } from '../services/app/busyGate.ts'

export interface ExportStatus {
  isGenerating: boolean
  generatingCount: number
  pendingCount: number
  generatingKeys: string[]
}
/** One picture, made or not. */
export interface ExportResult {
  slideId: string
  formatKey: string
  variant: ExportVariant
  success: boolean
  previews?: Record<ExportPreviewSize, boolean>
  error?: string
}
export type OnExportProgress = (finished: number, total: number) => void
export interface GenerateOptions {
  /** By default as the manager is set up. */
  generatePreviews?: boolean
  /** Draws anew what is up to date. */
  force?: boolean
  onProgress?: OnExportProgress
}
export interface ExportManagerConfig {
  debounceMs: number
  autoGenerate: boolean
  autoGeneratePreviews: boolean
  readOnly: boolean
  /** Filled by the owner; the project's own when absent. */
  slides?: SlideService
  /** Fills them with the slides of the file that has this one. */
  openFileOf?: (slideId: string) => Promise<void>
}
interface Picture {
  layers: readonly Layer[]
  canvasSize: Size
  backgroundColor?: string
  backgroundEnabled?: boolean
  backgroundUrl?: string
}
interface PictureRequest extends Picture {
  exportVariant: ExportVariant
  contentHash: string
  format: ExportFormat
  quality: number
  force?: boolean
}
export interface ExportImageRequest extends Picture {
  slideId: string
  variantKey: VariantKey
  slideNumber: number
  slideName: string
  exportVariant: ExportVariant
  format: 'jpeg' | 'png' | 'webp'
  quality?: number
  contentHash: string
  force?: boolean
}
export interface ExportedImage {
  blob: Blob
  /** Of the file, with the project's folder. */
  path: string
  fromCache: boolean
}

const noRenderFunction = 'ExportManager: no render function set'
const noPreviews = { hero: false, preview: false, thumb: false }
const extensionOf = (format: ExportFormat): ExportExtension =>
  format === 'jpeg' || format === 'jpg' ? 'jpg' : format === 'webp' ? 'webp' : 'png'
export const isPreviewOnly = (layer: Layer) => (layer as { previewOnly?: boolean }).previewOnly === true

/** Keeps a finished picture of every slide of a project, with and without its words, and small ones of both. */
export class ExportManager extends ExportFiles {
  readonly config: ExportManagerConfig
  private readonly sourceSlides: SourceSlidePictures
  private renderFunction: ExportRenderFunction | null = null
  private readonly scheduledExports = new Map<string, ReturnType<typeof setTimeout>>()
  private readonly generatingExports = new Set<string>()
  private lastTurn: Promise<void> = Promise.resolve()
  private readonly statusListeners = new Set<(status: ExportStatus) => void>()
  isDestroyed = false

  constructor(
    projectPath: string,
    storage: StorageBackend,
    project: ProjectService,
    config: Partial<ExportManagerConfig> = {},
  ) {
    super(projectPath, storage, project, config)
    const defaults = { debounceMs: 3000, autoGenerate: true, autoGeneratePreviews: true, readOnly: false }
    this.config = { ...defaults, ...config }
    this.sourceSlides = new SourceSlidePictures(project, this.slides, () => this.renderFunction)
  }
  setRenderFunction = (render: ExportRenderFunction): void => void (this.renderFunction = render)

  getStatus = (): ExportStatus => ({
    isGenerating: this.generatingExports.size > 0,
    generatingCount: this.generatingExports.size,
    pendingCount: this.scheduledExports.size,
    generatingKeys: [...this.generatingExports],
  })
  addStatusListener(listener: (status: ExportStatus) => void): () => void {
    this.statusListeners.add(listener)
    listener(this.getStatus())
    return () => void this.statusListeners.delete(listener)
  }
  /** The same, as managers of the open project are followed. */
  subscribe = (listener: (status: ExportStatus) => void): (() => void) => this.addStatusListener(listener)
  private notifyStatusChange(): void {
    const status = this.getStatus()
    for (const listener of this.statusListeners) {
      try {
        listener(status)
      } catch (error) {
        console.error('[ExportManager] Status listener error:', error)
      }
    }
  }

  /** What needs the slides of one file, one after the other, and not while a person exports another. */
  inTurn(work: () => Promise<void>): Promise<void> {
    const done = this.lastTurn.then(whenNotBusy).then(() => (this.isDestroyed ? undefined : work()))
    this.lastTurn = done.catch(() => {})
    return done
  }

  /** After an edit; the last of several in a row is drawn, and none during a live session or another export. */
  scheduleExport(slideId: string, variantKey: VariantKey, variant: VariantRecord): void {
    if (!this.config.autoGenerate || this.isDestroyed) return
    const job = `${slideId}:${variantKey}`
    clearTimeout(this.scheduledExports.get(job))
    const generate = async () => {
      const isThere = async () => (await this.slides.getSlideIds()).includes(slideId)
      // Another file may have been saved or exported since.
      if (!(await isThere())) await this.config.openFileOf?.(slideId)
      if (await isThere()) await this.generateForVariant(slideId, variantKey, variant)
      this.notifyStatusChange()
    }
    const run = () => {
      if (isBusy()) return this.scheduleExport(slideId, variantKey, variant)
      this.scheduledExports.delete(job)
      this.inTurn(generate).catch((error: unknown) => {
        console.error('[ExportManager] Scheduled generation failed:', error)
      })
    }
    this.scheduledExports.set(job, setTimeout(run, this.config.debounceMs))
    this.notifyStatusChange()
  }

  private resolveAssetUrlsInLayers = (layers: readonly Layer[]) =>
    inlineLayerImagesForExport(layers, (hash) => this.project.assetService.getAssetUrl(hash))

  /** The slide as designed and without its words, each with its small pictures. */
  async generateForVariant(
    slideId: string,
    variantKey: VariantKey,
    variant: VariantRecord,
    options: GenerateOptions = {},
  ): Promise<ExportResult[]> {
    if (!this.renderFunction) console.warn('[ExportManager] No render function set')
    const place = this.renderFunction && (await this.requirePlace(slideId, variantKey))
    if (!place) return []
    const resolved = await this.resolveAssetUrlsInLayers(variant.layers)
    const created: string[] = []
    try {
      const layers = await this.sourceSlides.bakeSlideRenderFills(resolved, slideId, place.format.id, created)
      const exported = layers.filter((layer) => !isPreviewOnly(layer))
      const hasText = layers.some(isText)
      const entry = (await this.slides.getIndexEntry(slideId))?.variants.find(({ key }) => key === variantKey)
      const { width, height } = place.format
      const common = {
        canvasSize: variant.canvasSize ?? { width, height },
        contentHash: await this.sourceSlides.composeContentHashWithSlideRenders(
          entry?.contentHash ?? '',
          resolved,
          place.format.id,
          slideId,
        ),
        ...(variant.backgroundColor && { backgroundColor: variant.backgroundColor }),
      }
      const make = (exportVariant: ExportVariant, shown: readonly Layer[], previewLayers?: readonly Layer[]) =>
        this.generateExportWithPreviews(
          slideId,
          place,
          { ...common, exportVariant, layers: shown, previewLayers },
          options,
        )
      const results: ExportResult[] = []
      if (!hasText || exported.some(isText))
        results.push(await make('title', exported, exported.length < layers.length ? layers : undefined))
      else if (options.generatePreviews ?? this.config.autoGeneratePreviews)
        results.push(...(await this.generatePreviewsOnlyForVariant(slideId, variantKey, variant)))
      if (hasText)
        results.push(
          await make(
            'notext',
            exported.filter((layer) => !isText(layer)),
          ),
        )
      else if (parseVariantKey(variantKey)?.snapshotId === 'main') await this.deleteNotext(place)
      options.onProgress?.(1, 1)
      return results
    } finally {
      for (const url of created) URL.revokeObjectURL(url)
    }
  }
  generateAllFormats: ExportManager['generateForVariant'] = (...variant) => this.generateForVariant(...variant)

  /** For slides and words that are shown in previews and never exported. */
  async generatePreviewsOnlyForVariant(
    slideId: string,
    variantKey: VariantKey,
    variant: VariantRecord,
    { onProgress }: GenerateOptions = {},
  ): Promise<ExportResult[]> {
    const place = this.renderFunction && (await this.requirePlace(slideId, variantKey))
    if (!place) return []
    const created: string[] = []
    try {
      const resolved = await this.resolveAssetUrlsInLayers(variant.layers)
      const layers = await this.sourceSlides.bakeSlideRenderFills(resolved, slideId, place.format.id, created)
      const { backgroundColor, canvasSize } = variant
      const picture = { layers, canvasSize, ...(backgroundColor && { backgroundColor }) }
      const image = await this.draw(place, { ...picture, ...this.encodingOf(picture) })
      await this.savePreviews(place, 'title', image)
      onProgress?.(1, 1)
      const previews = { hero: true, preview: true, thumb: true }
      return [{ slideId, formatKey: place.format.id, variant: 'title', success: true, previews }]
    } finally {
      for (const url of created) URL.revokeObjectURL(url)
    }
  }

  /** What may have transparent parts is kept without loss. */
  private encodingOf(picture: Picture): { format: 'jpeg' | 'png'; quality: number } {
    return isOpaqueSlide(picture) ? { format: 'jpeg', quality: 0.95 } : { format: 'png', quality: 1 }
  }

  async generateExportWithPreviews(
    slideId: string,
    place: ExportPlace,
    picture: Omit<PictureRequest, 'format' | 'quality'> & { previewLayers?: readonly Layer[] },
    options: GenerateOptions = {},
  ): Promise<ExportResult> {
    const { exportVariant, previewLayers, ...shown } = picture
    const result = { slideId, formatKey: place.format.id, variant: exportVariant }
    if (!this.renderFunction) return { ...result, success: false, error: 'No render function' }
    const job = [slideId, place.format.id, exportVariant].join('_')
    this.generatingExports.add(job)
    this.notifyStatusChange()
    try {
      const request = { ...shown, exportVariant, ...this.encodingOf(shown), force: options.force === true }
      const { blob, fromCache } = await this.renderOrReuse(place, request)
      if (!fromCache) await this.deleteOtherForms(place, exportVariant, extensionOf(request.format))
      if (fromCache || !(options.generatePreviews ?? this.config.autoGeneratePreviews))
        return { ...result, success: true }
      const previews = await this.makePreviews(place, request, blob, previewLayers)
      return { ...result, success: true, previews }
    } catch (error) {
      console.error('[ExportManager] Failed to generate export:', error)
      return { ...result, success: false, error: errorText(error) }
    } finally {
      this.generatingExports.delete(job)
      this.notifyStatusChange()
    }
  }
  private async makePreviews(
    place: ExportPlace,
    request: PictureRequest,
    exported: Blob,
    previewLayers: readonly Layer[] | undefined,
  ): Promise<Record<ExportPreviewSize, boolean>> {
    try {
      const image = previewLayers ? await this.draw(place, { ...request, layers: previewLayers }) : exported
      await this.savePreviews(place, request.exportVariant, image)
      return { hero: request.exportVariant === 'title', preview: true, thumb: true }
    } catch (error) {
      console.error('[ExportRender] Failed to generate previews:', error)
      return { ...noPreviews }
    }
  }
  private async draw(
    { language }: ExportPlace,
    { layers, canvasSize, format, quality, ...background }: Omit<PictureRequest, 'exportVariant' | 'contentHash'>,
  ) {
    if (!this.renderFunction) throw new Error(noRenderFunction)
    const { backgroundColor, backgroundEnabled = Boolean(backgroundColor), backgroundUrl } = background
    return this.renderFunction(layers, canvasSize, {
      targetWidth: canvasSize.width,
      targetHeight: canvasSize.height,
      format,
      quality,
      backgroundEnabled,
      ...(backgroundColor && { backgroundColor }),
      ...(backgroundUrl && { backgroundUrl }),
      ...(language && { languageCode: language }),
    })
  }

  /** The stored picture when it shows the same content, else a new one, which is stored. */
  async renderOrReuse(place: ExportPlace, request: PictureRequest): Promise<ExportedImage> {
    const { exportVariant, canvasSize, format, force } = request
    const look = await borrowedLook(request.layers)
    const contentHash = request.contentHash && look ? digest(request.contentHash + look) : request.contentHash
    const extension = extensionOf(format)
    const { folder, filename } = this.fileOf(place, exportVariant, extension)
    const path = this.getExportPath(place, exportVariant, extension)
    const known = force || !contentHash ? null : await this.cache.getExportMeta(folder, filename)
    const isCurrent =
      known?.contentHash === contentHash &&
      known.extension === extension &&
      known.width === canvasSize.width &&
      known.height === canvasSize.height
    const stored = isCurrent ? await this.storage.readFile(path).catch(() => null) : null
    if (stored?.length) return { blob: new Blob([stored], { type: typeOf(extension) }), path, fromCache: true }
    const blob = await this.draw(place, request)
    await this.writeFileWithRetry(path, blob)
    await this.cache.updateExportManifest(folder, filename, { ...canvasSize, contentHash, extension })
    return { blob, path, fromCache: false }
  }

  /** Without a format of the project a picture has no place in its exports. */
  async hasFormatOf(variantKey: VariantKey): Promise<boolean> {
    const manifest = await this.project.loadProject()
    const formatId = parseVariantKey(variantKey)?.formatId
    return manifest?.settings?.availableFormats?.some(({ id }) => sameFormat(id, formatId)) ?? false
  }

  /** One picture for another exporter, from disk where it is up to date. */
  async exportImage(request: ExportImageRequest): Promise<ExportedImage> {
    if (!this.renderFunction) throw new Error(noRenderFunction)
    const manifest = await this.project.loadProject()
    if (!manifest) throw new Error('ExportManager: no project')
    const found = await this.placeOf(manifest, request.slideId, request.variantKey)
    if (!found) throw new Error(`ExportManager: the project has no format for ${request.variantKey}`)
    const { slideId, slideNumber, slideName, format } = request
    const quality = request.quality ?? { jpeg: 0.95, webp: 0.9, png: 1 }[format]
    const resolved = await this.resolveAssetUrlsInLayers(request.layers)
    const created: string[] = []
    try {
      const formatId = found.format.id
      const layers = await this.sourceSlides.bakeSlideRenderFills(resolved, slideId, formatId, created)
      const hash = await this.sourceSlides.composeContentHashWithSlideRenders(
        request.contentHash,
        resolved,
        formatId,
        slideId,
      )
      const place = { ...found, slideNumber, slideName }
      return await this.renderOrReuse(place, { ...request, layers, quality, contentHash: hash })
    } finally {
      for (const url of created) URL.revokeObjectURL(url)
    }
  }

  /** What has changed since its last picture. */
  async generateStale(options: GenerateOptions = {}): Promise<ExportResult[]> {
    await this.ensureExportDirectories()
    const stale = await this.slides.getStaleVariants()
    const results: ExportResult[] = []
    for (const [position, { slideId, variantKey }] of stale.entries()) {
      if (this.isDestroyed) break
      const variant = await this.slides.getVariant(slideId, variantKey)
      if (!variant) continue
      const onProgress: OnExportProgress = (done, total) => options.onProgress?.(position + done, stale.length * total)
      results.push(...(await this.generateForVariant(slideId, variantKey, variant, { ...options, onProgress })))
    }
    return results
  }
  /** Every slide in every format and language. */
  async generateAll(options: GenerateOptions = {}): Promise<ExportResult[]> {
    await this.ensureExportDirectories()
    const slideIds = await this.slides.getSlideIds()
    const results: ExportResult[] = []
    for (const [position, slideId] of slideIds.entries()) {
      const slide = await this.slides.loadSlide(slideId)
      if (slide) results.push(...(await this.generateSlide(slide, options)))
      if (this.isDestroyed) break
      options.onProgress?.(position + 1, slideIds.length)
    }
    return results
  }
  private async generateSlide(slide: SlideRecord, { onProgress: _own, ...options }: GenerateOptions) {
    const results: ExportResult[] = []
    for (const [key, variant] of Object.entries(slide.variants)) {
      if (this.isDestroyed || (parseVariantKey(key)?.snapshotId ?? 'main') !== 'main') continue
      const made = slide.previewOnly
        ? await this.generatePreviewsOnlyForVariant(slide.id, key, variant)
        : await this.generateForVariant(slide.id, key, variant, options)
      results.push(...made)
    }
    return results
  }

  /** Pictures that are being drawn are finished; nothing new begins. */
  destroy(): void {
    this.isDestroyed = true
    for (const timer of this.scheduledExports.values()) clearTimeout(timer)
    this.scheduledExports.clear()
    this.generatingExports.clear()
    this.statusListeners.clear()
  }
}
