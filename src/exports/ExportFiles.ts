import type { HeskFile, ProjectFormatSetting, ProjectManifest } from '../services/projectFolder/model/records.ts'
import { resizeImageToBlob } from '../services/projectFolder/assets/resizeImage.ts'
import type { Layer } from '../layers/layer.ts'
import { sameFormat } from '../services/projectFolder/model/canvasFormats.ts'
import { parseVariantKey, type VariantKey } from '../services/projectFolder/model/variantKeys.ts'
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
import type { BundleOptions } from './proPresenter/bundles.ts'

/** Where a slide's pictures lie, and how they are called. */
export interface ExportPlace {
  projectName: string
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
  getExportMeta = (folder: string, filename: string): Promise<ExportMeta | null> => this.cache.find(folder, filename)

  protected async savePreviews(place: ExportPlace, variant: ExportVariant, image: Blob): Promise<void> {
    const { hasMultipleLanguages, hasMultipleFormats, language, format, projectName, slideNumber } = place
    const folder = previewFolderPath(hasMultipleLanguages, hasMultipleFormats, language, format)
    for (const size of previewSizesOf[variant]) {
      const width = Math.min(previewWidths[size], Math.max(format.width, format.height))
      const small = await resizeImageToBlob(image, { width, format: 'webp' })
      const name = previewFileName(projectName, format.id, slideNumber, size, variant, place)
      await this.writeFileWithRetry(this.at(`${folder}/${name}`), small)
    }
  }

  private async hasExport(place: ExportPlace, variant: ExportVariant): Promise<boolean> {
    const isThere = (extension: ExportExtension) =>
      this.storage.fileExists(this.getExportPath(place, variant, extension))
    return (await isThere('jpg')) || isThere('png')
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
    for (const [position, slide] of (await this.slidesInFile(manifest, fileId)).entries()) {
      const place: ExportPlace = {
        projectName: manifest.name,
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
    const write = (path: string, content: Blob) => this.writeFileWithRetry(this.at(path), content)
    return generateProPresenterBundle(
      { project: this.project, slides: this.slides, readBackground, read, write },
      options,
    )
  }
  private async readExport(place: ExportPlace, variant: ExportVariant): Promise<Blob | null> {
    for (const extension of ['jpg', 'png'] as const) {
      const bytes = await this.storage.readFile(this.getExportPath(place, variant, extension))
      if (bytes?.length) return new Blob([bytes], { type: typeOf(extension) })
    }
    return null
  }
  private async slidesInFile(manifest: ProjectManifest, fileId: string): Promise<HeskFile['slides']> {
    const kinds = ['presentation', 'design', 'video', 'print']
    for (const { filename, type } of manifest.files) {
      if (type && !kinds.includes(type)) continue
      const file = await this.storage.readJSON<HeskFile>(this.at(`files/${filename}`)).catch((error: unknown) => {
        console.error('[ExportManager] failed to read file entry', filename, error)
        return null
      })
      if (file?.id === fileId) return (file.slides ?? []).toSorted((a, b) => (a.order ?? 0) - (b.order ?? 0))
    }
    return []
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
