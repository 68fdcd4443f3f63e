import { folderState } from '../hooks/projectFolder/folderState.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { counted } from '../services/app/amountTexts.ts'
import { toastService } from '../services/app/toastService.ts'
import { toSafeName } from '../services/projectFolder/fileNames.ts'
import type { StoreFile } from '../model/records.ts'
import { getProjectFileService } from '../services/projectFolder/project/ProjectFileService.ts'
import type { ReportProgress } from './dialogs/useExportRun.ts'
import { saveArchive } from './exportArchive.ts'
import { exportedSlides, type ExportedSlide } from './exportedSlides.ts'
import type { ExportManager } from './ExportManager.ts'
import { formatFolderSlug } from './exportNames.ts'
import { exportImages } from './images/exportImages.ts'
import { usualQuality, type ImageChoices } from './images/slideImage.ts'
import type { OfferedFormat } from './offeredFormats.ts'
import { psdOfSlide } from './officeFiles.ts'
import { renderSlidesToPdf } from './pdf/renderSlidesToPdf.ts'
import { PowerPointExporter } from './powerPoint/PowerPointExporter.ts'
import type { Editability } from './powerPoint/writeDeck.ts'
import { ProjectExports } from './ProjectExports.ts'
import { psdFileName } from './psd/psdNames.ts'
import { saveExport, type SaveTarget } from './saveTarget.ts'

export interface ChosenFormat {
  format: OfferedFormat
  snapshotIds: readonly string[]
  scale: number
}
/** The slides of one format, snapshot and language, with what tells them from the others. */
export interface SlideSet {
  parts: string[]
  slides: ExportedSlide[]
  scale: number
}

/** Sets without slides are left out. A part is named only where there are several to tell apart. */
function slideSets(
  file: StoreFile,
  formats: readonly ChosenFormat[],
  languages: readonly string[],
  nameOf: (format: OfferedFormat) => string,
): SlideSet[] {
  const state = useEditorStore.getState()
  return languages.flatMap((languageCode) =>
    formats.flatMap(({ format, snapshotIds, scale }) =>
      snapshotIds.flatMap((snapshotId) => {
        const slides = exportedSlides(state, file, { languageCode, formatId: format.id, snapshotId })
        const snapshot = format.variants.find(({ id }) => id === snapshotId)?.name ?? snapshotId
        const parts = [
          ...(languages.length > 1 ? [languageCode] : []),
          ...(formats.length > 1 ? [nameOf(format)] : []),
          ...(snapshotIds.length > 1 ? [snapshot] : []),
        ]
        return slides.length ? { parts: parts.map((part) => toSafeName(part, 'slides')), slides, scale } : []
      }),
    ),
  )
}

/** The open project's exports, made ready for the file; null outside a project. */
export async function managerFor(file: StoreFile): Promise<ExportManager | null> {
  const { exportManager } = folderState.getState()
  if (!(exportManager instanceof ProjectExports)) return null
  await exportManager.openFile(file)
  return exportManager.manager
}

interface Run {
  file: StoreFile
  formats: readonly ChosenFormat[]
  languages: readonly string[]
  target: SaveTarget
  report: ReportProgress
  signal: AbortSignal
}

export async function exportFileAsImages(
  { file, formats, languages, target, report, signal }: Run,
  choices: Omit<ImageChoices, 'scale'> & { withoutText: boolean },
): Promise<void> {
  useEditorStore.getState().saveCurrentLayersToVariant()
  const sets = slideSets(file, formats, languages, (format) => formatFolderSlug({ ...format }))
  const manager = await managerFor(file)
  const groups = sets.map(({ parts, ...set }) => ({ ...set, folder: parts.map((part) => `${part}/`).join('') }))
  const { withoutText } = choices
  let failed = 0
  await saveArchive({ ...target, signal }, async (archive) => {
    const onProgress = (done: number, total: number, name: string) =>
      report({ share: done / total, message: name || 'Creating ZIP file...' })
    failed = await exportImages(archive, { groups, choices, withoutText, manager, signal, onProgress })
  })
  if (failed) toastService.warning(`${failed} ${failed === 1 ? 'picture' : 'pictures'} could not be made`)
}

function setsToExport({ file, formats, languages }: Run): SlideSet[] {
  useEditorStore.getState().saveCurrentLayersToVariant()
  const sets = slideSets(file, formats, languages, ({ label }) => label)
  if (!sets.length) throw new Error('There are no slides to export')
  return sets
}

type WriteDocument = (slides: ExportedSlide[], onSlide: (index: number) => void) => Promise<Blob>
/** One document of each set; several go into an archive. */
async function exportDocuments(run: Run, extension: string, write: WriteDocument): Promise<void> {
  const { file, target, report, signal } = run
  const sets = setsToExport(run)
  const total = sets.reduce((sum, { slides }) => sum + slides.length, 0)
  let before = 0
  const makeNext = async ({ slides }: SlideSet) => {
    const written = await write(slides, (index) => {
      signal.throwIfAborted()
      report({ share: (before + index) / total, message: slides[index]?.slideName ?? 'Writing the document...' })
    })
    before += slides.length
    signal.throwIfAborted()
    return written
  }
  if (sets.length === 1) return saveExport(target, await makeNext(sets[0]!))
  await saveArchive({ ...target, signal }, async (archive) => {
    for (const set of sets) {
      const name = toSafeName([file.name, ...set.parts].join(' - '), 'slides')
      await archive.add(`${name}.${extension}`, await makeNext(set))
    }
  })
}

export const exportFileAsPdf = (run: Run, { rasterFormat, scale }: { rasterFormat: 'jpg' | 'png'; scale: number }) =>
  exportDocuments(run, 'pdf', async (slides, onProgress) => {
    const [manager, { signal }] = [await managerFor(run.file), run]
    return renderSlidesToPdf(slides, { rasterFormat, scale, quality: usualQuality, manager, signal, onProgress })
  })

export const exportFileAsPptx = (run: Run, editability: Editability) =>
  exportDocuments(run, 'pptx', async (slides, onSlide) => {
    const { blob } = await PowerPointExporter.translate(slides, { name: run.file.name, editability, onSlide })
    return blob
  })

/** A layered file of each slide, in one archive. One that fails is left out, and the person told. */
export async function exportFileAsPsd(run: Run, { includeEffects }: { includeEffects: boolean }): Promise<void> {
  const { target, report, signal } = run
  const projectName = getProjectFileService().manifest?.name ?? run.file.name
  const entries = setsToExport(run).flatMap(({ parts, slides }) =>
    slides.map((slide) => ({ slide, path: [...parts, psdFileName(projectName, slide)].join('/') })),
  )
  const failures: unknown[] = []
  await saveArchive({ ...target, signal }, async (archive) => {
    for (const [index, { slide, path }] of entries.entries()) {
      report({ share: index / entries.length, message: slide.slideName })
      const layered = await psdOfSlide(slide, { includeEffects, signal }).catch((error: unknown) => {
        signal.throwIfAborted()
        console.error(`[ExportManager] Failed to generate PSD for ${path}:`, error)
        failures.push(error)
      })
      if (layered) await archive.add(path, layered)
    }
    if (failures.length === entries.length) throw failures[0]
  })
  if (failures.length) toastService.warning(`${counted(failures.length, 'slide')} could not be made`)
}
