import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { sameFormat } from '../../model/canvasFormats.ts'
import { normalizeCanvasFormat } from '../../model/formatLists.ts'
import type { ProjectManifest, StoreFile, StoreSlide } from '../../model/records.ts'
import type { StorageBackend } from '../../services/projectFolder/storage/storageBackend.ts'
import { exportedSlides, type ExportedSlide } from '../exportedSlides.ts'
import { managerFor } from '../exportFile.ts'
import type { ExportResult } from '../ExportManager.ts'
import { previewFileName, previewFolderPath, type ExportPreviewSize, type ExportVariant } from '../exportNames.ts'
import { offeredFormats, type OfferedFormat } from '../offeredFormats.ts'
import { readSlides } from '../ProjectExports.ts'
import { exportFileLabel } from '../../services/projectFolder/previews/exportCacheReaper.ts'
import { holdBusy } from '../../services/app/busyGate.ts'
import { packOutputNames } from '../../services/packs/packLayout.ts'
import { prepareSubmissionManifest } from '../../services/packs/submission/projectContents.ts'
import { storeFileFilename } from '../../services/projectFolder/fileNames.ts'

/** One file of a project as it goes into a pack: in the project's first language, in each format that its slides have. */
export interface PackSlides {
  file: StoreFile
  /** What its finished files are called after. */
  outputName: string
  manifest: ProjectManifest
  language: string
  hasMultipleLanguages: boolean
  slides: StoreSlide[]
  formats: { format: OfferedFormat; slides: ExportedSlide[] }[]
}

export async function readPackSlides(manifest: ProjectManifest, file: StoreFile): Promise<PackSlides> {
  useEditorStore.getState().saveCurrentLayersToVariant()
  const slides = (file.fileType === 'document' ? [] : await readSlides(file)).toSorted((a, b) => a.order - b.order)
  const editor = useEditorStore.getState()
  // The editor knows the formats of the open file, the project also those that others have of their own.
  const known = [...editor.availableFormats, ...manifest.settings.availableFormats.map(normalizeCanvasFormat)]
  const state = { ...editor, slides, availableFormats: known }
  const languages = manifest.settings.availableLanguages
  const language = languages[0]?.code ?? 'en'
  const formats = offeredFormats(state, file.id).map((format) => ({
    format,
    slides: exportedSlides(state, file, { languageCode: language, formatId: format.id, snapshotId: 'main' }),
  }))
  return {
    file,
    outputName: packOutputNames(prepareSubmissionManifest(manifest).files).get(storeFileFilename(file)) ?? file.name,
    manifest,
    language,
    hasMultipleLanguages: languages.length > 1,
    slides,
    formats: formats.filter((one) => one.slides.length),
  }
}

export interface NamedSlide {
  slideNumber: number
  slideName: string
}
export const nameContextOf = (
  { manifest, file, language, hasMultipleLanguages }: PackSlides,
  { slideName }: NamedSlide,
) => ({
  fileLabel: exportFileLabel(manifest, storeFileFilename(file)),
  slideName,
  language,
  hasMultipleLanguages,
})
/** Also the slides that are shown in previews alone. */
export const namedSlides = ({ slides }: PackSlides) =>
  slides.map(({ id, name }, index) => ({
    slideId: id,
    slideNumber: index + 1,
    slideName: name || `Slide ${index + 1}`,
  }))

/** From the project's folder. */
export function previewPathOf(
  pack: PackSlides,
  format: OfferedFormat,
  slide: NamedSlide,
  size: ExportPreviewSize,
  variant: ExportVariant = 'title',
): string {
  const folder = previewFolderPath(pack.hasMultipleLanguages, true, pack.language, { ...format })
  return `${folder}/${previewFileName(pack.manifest.name, format.id, slide.slideNumber, size, variant, nameContextOf(pack, slide))}`
}

function missingOf({ success, formatKey, variant, previews }: ExportResult): string[] {
  if (!success) return [`export_${formatKey}_${variant}`]
  const lacking = variant === 'title' ? Object.entries(previews ?? {}).filter(([, isMade]) => !isMade) : []
  return lacking.map(([size]) => `preview_${size}`)
}

interface ExportsRun {
  signal: AbortSignal
  onProgress: (done: number, total: number) => void
}
/**
 * Draws all exports and previews of the file anew: those on the disk may show older slides, or another file's of the
 * same name. Answers what could not be made.
 */
export const generatePackExports = (pack: PackSlides, run: ExportsRun): Promise<string[]> =>
  drawPackExports(pack, run).finally(holdBusy('export'))
async function drawPackExports(pack: PackSlides, { signal, onProgress }: ExportsRun): Promise<string[]> {
  const manager = await managerFor(pack.file)
  if (!manager) return ['project']
  if (!pack.formats.length) return ['slide']
  const report = (done: number, total: number) => {
    signal.throwIfAborted()
    onProgress(done, total)
  }
  report(0, pack.slides.length)
  const results = await manager.generateAll({ force: true, generatePreviews: true, onProgress: report })
  const undrawn = pack.formats.filter(
    ({ format }) => !results.some(({ formatKey }) => sameFormat(formatKey, format.id)),
  )
  return [...new Set([...results.flatMap(missingOf), ...undrawn.map(({ format }) => `export_${format.id}_title`)])]
}

export interface FeaturedImageOption {
  /** From the project's folder. */
  path: string
  label: string
  picture: Blob
}
/** The pictures that may stand for a format of the pack on the website. */
export async function listFeaturedOptions(
  project: StorageBackend,
  pack: PackSlides,
  format: OfferedFormat,
): Promise<FeaturedImageOption[]> {
  const options = namedSlides(pack).map(async (slide) => {
    const bytes = await project.readFile(previewPathOf(pack, format, slide, 'thumb'))
    const path = previewPathOf(pack, format, slide, 'hero')
    return bytes
      ? [{ path, label: `Slide ${slide.slideNumber}`, picture: new Blob([bytes], { type: 'image/webp' }) }]
      : []
  })
  return (await Promise.all(options)).flat()
}
