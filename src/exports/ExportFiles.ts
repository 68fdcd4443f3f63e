import type { HeskFile, ProjectFormatSetting, ProjectManifest } from '../model/records.ts'
import { resizeImageToBlob } from '../services/projectFolder/assets/resizeImage.ts'
import type { Layer } from '../layers/layer.ts'
import { sameFormat } from '../model/canvasFormats.ts'
import { parseVariantKey, type VariantKey } from '../model/variantKeys.ts'
import type { SlideService } from '../services/projectFolder/previews/SlideService.ts'
import type { ProjectService } from '../services/projectFolder/project/ProjectService.ts'
import type { StorageBackend } from '../services/projectFolder/storage/storageBackend.ts'
import { ExportCache, type ExportMeta } from './exportCache.ts'
import {
  exportFileName,
  exportFolderPath,
  previewFileName,
  previewFolderPath,
  type ExportExtension,
  type ExportPreviewSize,
  type ExportVariant,
} from './exportNames.ts'
import type { OnExportProgress } from './ExportManager.ts'
import {
  buildShortcutFiles,
  saveShortcutFiles,
  type ShortcutFiles,
  type ShortcutFormat,
} from './packs/shortcutFiles.ts'
import type { BundleOptions } from './proPresenter/bundles.ts'
import { collectUsedFonts, type UsedFont } from './usedFonts.ts'
import { exportFileLabel } from '../services/projectFolder/previews/exportCacheReaper.ts'

/** Where a slide's pictures lie, and how they are called. */
export interface ExportPlace {
  projectName: string
  fileLabel: string
  slideNumber: number
  slideName: string
  language: string
  format: ProjectFormatSetting
  hasMultipleLanguages: boolean
  hasMultipleFormats: boolean
}

const previewWidths: Record<ExportPreviewSize, number> = { hero: 1920, preview: 960, thumb: 320 }
const previewSizesOf: Record<ExportVariant, readonly ExportPreviewSize[]> = {
  title: ['hero', 'preview', 'thumb'],
  notext: ['preview', 'thumb'],
}
export const typeOf = (extension: ExportExtension) => `image/${extension === 'jpg' ? 'jpeg' : extension}`
export const isText = ({ type }: Layer) => type === 'text'
const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds))
const formatsAndLanguages = ({ settings }: ProjectManifest) => {
  // Older projects have no settings.
  const { availableFormats, availableLanguages } = (settings ?? {}) as Partial<ProjectManifest['settings']>
  return { formats: availableFormats ?? [], languages: availableLanguages ?? [] }
}

/** The exported pictures of a project on disk: where they lie, what is there, and how they get there. */
export class ExportFiles {
  readonly projectPath: string
  protected readonly storage: StorageBackend
  protected readonly project: ProjectService
  protected readonly cache: ExportCache
  protected readonly slides: SlideService
  private readonly isReadOnly: boolean
  /** Of the file whose slides it has, as the project lists it. */
  filename: string | null = null

  constructor(
    projectPath: string,
    storage: StorageBackend,
    project: ProjectService,
    { readOnly = false, slides = project.slideService }: { readOnly?: boolean; slides?: SlideService },
  ) {
    this.projectPath = projectPath
    this.storage = storage
    this.project = project
    this.isReadOnly = readOnly
    this.slides = slides
    this.cache = new ExportCache(storage, this.at('export-cache.json'), readOnly)
  }
  private at = (path: string) => (this.projectPath ? `${this.projectPath}/${path}` : path)

  protected async placeOf(manifest: ProjectManifest, slideId: string, key: VariantKey): Promise<ExportPlace | null> {
    const place = parseVariantKey(key)
    const { formats, languages } = formatsAndLanguages(manifest)
    const format = formats.find(({ id }) => sameFormat(id, place?.formatId))
    if (!place || !format) {
      console.warn('[ExportManager] Format not found:', place?.formatId)
      return null
    }
    const slideNumber = (await this.slides.getSlideIds()).indexOf(slideId) + 1
    const entry = await this.slides.getIndexEntry(slideId)
    return {
      projectName: manifest.name,
      fileLabel: this.filename ? exportFileLabel(manifest, this.filename) : '',
      slideNumber,
      slideName: entry?.name || `Slide ${slideNumber}`,
      language: place.languageCode,
      format,
      hasMultipleLanguages: languages.length > 1,
      hasMultipleFormats: formats.length > 1,
    }
  }
  protected async requirePlace(slideId: string, key: VariantKey): Promise<ExportPlace | null> {
    const manifest = await this.project.loadProject()
    if (!manifest) console.warn('[ExportManager] Project not found')
    return manifest && this.placeOf(manifest, slideId, key)
  }

  /** Relative to the project. */
  protected fileOf(place: ExportPlace, variant: ExportVariant, extension: ExportExtension) {
    const { hasMultipleLanguages, hasMultipleFormats, language, format, projectName, slideNumber } = place
    return {
      folder: exportFolderPath(hasMultipleLanguages, hasMultipleFormats, language, format),
      filename: exportFileName(projectName, format.id, slideNumber, variant, extension, place),
    }
  }
  getExportPath(place: ExportPlace, variant: ExportVariant, extension: ExportExtension = 'jpg'): string {
    const { folder, filename } = this.fileOf(place, variant, extension)
    return this.at(`${folder}/${filename}`)
  }
  getExportMeta = (folder: string, filename: string): Promise<ExportMeta | null> =>
    this.cache.getExportMeta(folder, filename)

  /** A slide that became clear, or no longer is, leaves a picture of its older self, and packs would take that one. */
  protected async deleteOtherForms(place: ExportPlace, variant: ExportVariant, extension?: ExportExtension) {
    const others = (['jpg', 'png', 'webp'] as const).filter((one) => one !== extension && !this.isReadOnly)
    for (const other of others) await this.storage.deleteFile(this.getExportPath(place, variant, other)).catch(() => {})
  }
  /** Packs would offer what a slide looked like while it had words. */
  protected async deleteNotext(place: ExportPlace): Promise<void> {
    await this.deleteOtherForms(place, 'notext')
    if (this.isReadOnly) return
    for (const size of previewSizesOf.notext)
      await this.storage.deleteFile(this.previewPathOf(place, 'notext', size)).catch(() => {})
  }
  private previewPathOf(place: ExportPlace, variant: ExportVariant, size: ExportPreviewSize): string {
    const { hasMultipleLanguages, hasMultipleFormats, language, format, projectName, slideNumber } = place
    const folder = previewFolderPath(hasMultipleLanguages, hasMultipleFormats, language, format)
    return this.at(`${folder}/${previewFileName(projectName, format.id, slideNumber, size, variant, place)}`)
  }

  protected async savePreviews(place: ExportPlace, variant: ExportVariant, image: Blob): Promise<void> {
    const { width: across, height: down } = place.format
    for (const size of previewSizesOf[variant]) {
      const width = Math.min(previewWidths[size], Math.max(across, down))
      const small = await resizeImageToBlob(image, { width, format: 'webp' })
      await this.writeFileWithRetry(this.previewPathOf(place, variant, size), small)
    }
  }

  private async hasExport(place: ExportPlace, variant: ExportVariant): Promise<boolean> {
    const isThere = (extension: ExportExtension) =>
      this.storage.fileExists(this.getExportPath(place, variant, extension))
    return (await isThere('jpg')) || isThere('png')
  }
  async isExported(slideId: string, key: VariantKey): Promise<boolean> {
    const place = await this.requirePlace(slideId, key)
    return place !== null && this.hasExport(place, 'title')
  }
  /** What a pack of this slide still lacks. */
  async checkExportsReady(slideId: string): Promise<{ ready: boolean; missing: string[] }> {
    const manifest = await this.project.loadProject()
    const slide = manifest && (await this.slides.loadSlide(slideId))
    if (!manifest || !slide) return { ready: false, missing: [manifest ? 'slide' : 'project'] }
    const variants = Object.entries(slide.variants)
    const hasText = variants.some(([, { layers }]) => layers.some(isText))
    const missing: string[] = []
    for (const variant of hasText ? (['title', 'notext'] as const) : (['title'] as const)) {
      for (const [key] of variants) {
        const place = await this.placeOf(manifest, slideId, key)
        if (!place || !(await this.hasExport(place, variant))) missing.push(`${key}_${variant}`)
      }
    }
    return { ready: missing.length === 0, missing }
  }

  /** The pictures of a file's slides that are there. Draws nothing. */
  async generateForFile(fileId: string, formatId: string, variant: ExportVariant = 'title'): Promise<Blob[]> {
    const manifest = await this.project.loadProject()
    const format = (manifest ? formatsAndLanguages(manifest).formats : []).find(({ id }) => sameFormat(id, formatId))
    if (!manifest || !format) return []
    const { formats, languages } = formatsAndLanguages(manifest)
    const images: Blob[] = []
    const { slides, fileLabel } = await this.slidesInFile(manifest, fileId)
    for (const [position, slide] of slides.entries()) {
      const place: ExportPlace = {
        projectName: manifest.name,
        fileLabel,
        slideNumber: position + 1,
        slideName: slide.name || `Slide ${position + 1}`,
        language: languages[0]?.code ?? '',
        format,
        hasMultipleLanguages: languages.length > 1,
        hasMultipleFormats: formats.length > 1,
      }
      const image = await this.readExport(place, variant).catch((error: unknown) => {
        console.error('[ExportManager] _generateBlobForSlide failed:', error)
        return null
      })
      if (image) images.push(image)
    }
    return images
  }
  /** Writes them into the project's folder "propresenter", from the pictures that are exported already. */
  async generateProPresenterBundle(options: BundleOptions = {}): Promise<Blob[] | null> {
    const { generateProPresenterBundle } = await import('./proPresenter/bundles.ts')
    const readBackground = async (slideId: string, key: VariantKey, hasText: boolean) => {
      const place = await this.requirePlace(slideId, key)
      // A slide without words has only the one picture.
      const variant = hasText ? 'notext' : 'title'
      const picture = place && (await this.readExport(place, variant))
      return picture && { picture, baseName: this.fileOf(place, variant, 'png').filename.replace(/\.png$/, '') }
    }
    const read = async (path: string) => {
      const bytes = await this.storage.readFile(this.at(path))
      return bytes && new Blob([bytes])
    }
    return generateProPresenterBundle(
      { project: this.project, slides: this.slides, readBackground, read, write: this.write },
      options,
    )
  }
  private write = (path: string, content: Blob) => this.writeFileWithRetry(this.at(path), content)
  /** Into the project's folder "psd": one for each slide and format. */
  async generatePsdFiles(formatIds?: readonly string[], onProgress?: OnExportProgress): Promise<string[]> {
    const { generatePsdFiles } = await import('./psd/projectPsds.ts')
    const manifest = this.filename ? await this.project.loadProject() : null
    const fileLabel = manifest ? exportFileLabel(manifest, this.filename!) : ''
    return generatePsdFiles(
      { project: this.project, slides: this.slides, write: this.write, fileLabel },
      formatIds,
      onProgress,
    )
  }
  async extractAllFonts(): Promise<UsedFont[]> {
    const slides = await Promise.all((await this.slides.getSlideIds()).map((id) => this.slides.loadSlide(id)))
    const variants = slides.flatMap((slide) => Object.values(slide?.variants ?? {}))
    return collectUsedFonts(variants.flatMap(({ layers }) => layers))
  }
  /** Shortcuts to the fonts' pages, and one that opens the project in the editor, in its folder "shortcuts". */
  async generateUrlFiles(editorUrl: string, format: ShortcutFormat = 'url'): Promise<ShortcutFiles> {
    if (!(await this.project.loadProject())) {
      console.warn('[ExportManager] No project found for URL file generation')
      return { fonts: [], editorUrl: { filename: '', content: '', format } }
    }
    const files = buildShortcutFiles(await this.extractAllFonts(), editorUrl, format)
    await saveShortcutFiles(files, (path, content) => this.writeFileWithRetry(this.at(path), content))
    return files
  }
  async generateUrlFilesAllPlatforms(editorUrl: string): Promise<Record<'windows' | 'mac', ShortcutFiles>> {
    const windows = await this.generateUrlFiles(editorUrl, 'url')
    return { windows, mac: await this.generateUrlFiles(editorUrl, 'webloc') }
  }
  private async readExport(place: ExportPlace, variant: ExportVariant): Promise<Blob | null> {
    for (const extension of ['jpg', 'png'] as const) {
      const bytes = await this.storage.readFile(this.getExportPath(place, variant, extension))
      if (bytes?.length) return new Blob([bytes], { type: typeOf(extension) })
    }
    return null
  }
  private async slidesInFile(manifest: ProjectManifest, fileId: string) {
    const kinds = ['presentation', 'design', 'video', 'print']
    for (const { filename, type } of manifest.files) {
      if (type && !kinds.includes(type)) continue
      const file = await this.storage.readJSON<HeskFile>(this.at(`files/${filename}`)).catch((error: unknown) => {
        console.error('[ExportManager] failed to read file entry', filename, error)
        return null
      })
      if (file?.id !== fileId) continue
      const slides = (file.slides ?? []).toSorted((a, b) => (a.order ?? 0) - (b.order ?? 0))
      return { slides, fileLabel: exportFileLabel(manifest, filename) }
    }
    return { slides: [], fileLabel: '' }
  }

  /** Folders of a cloud drive can be away for a moment. */
  async writeFileWithRetry(path: string, data: Blob | Uint8Array, attempts = 3, baseDelayMs = 100): Promise<void> {
    if (this.isReadOnly) return
    for (let attempt = 1; ; attempt++) {
      try {
        return await this.storage.writeFile(path, data)
      } catch (error) {
        console.warn(`[ExportManager] writeFile failed (attempt ${attempt}/${attempts}):`, path, error)
        if (attempt >= attempts) throw error
        await pause(baseDelayMs * 2 ** (attempt - 1))
        const folder = path.slice(0, Math.max(0, path.lastIndexOf('/')))
        if (folder) await this.storage.createDirectory?.(folder).catch(() => {})
      }
    }
  }
  async ensureExportDirectories(): Promise<void> {
    const manifest = this.isReadOnly ? null : await this.project.loadProject()
    if (!manifest || !this.storage.createDirectory) return
    const { formats, languages } = formatsAndLanguages(manifest)
    const isNested = languages.length > 1
    const codes = isNested ? languages.map(({ code }) => code) : ['']
    for (const format of formats)
      for (const language of codes)
        for (const folderOf of [exportFolderPath, previewFolderPath]) {
          const folder = folderOf(isNested, formats.length > 1, language, format)
          await this.storage.createDirectory(this.at(folder)).catch(() => {})
        }
  }
}
