import { buildCreditFooterLines, collectRequiredCredits } from '../../content/credits.ts'
import { parseChordProSong } from '../../content/songs/parseChordPro.ts'
import { loadLicenses } from '../../services/app/licensesService.ts'
import { errorText } from '../../services/app/errorText.ts'
import type { ExportedWords } from '../../services/document/export/outline.ts'
import { deliverablePathForKind, type DeliverableKind } from '../../services/packs/packLayout.ts'
import { storeFileFilename, toSafeName } from '../../services/projectFolder/fileNames.ts'
import type { FileKind } from '../../model/records.ts'
import { packFiles } from '../../services/projectFolder/packages/archive.ts'
import { toBytes, type StorageBackend } from '../../services/projectFolder/storage/storageBackend.ts'
import { ProPresenter7Exporter, type RenderedSlide } from '../../services/proPresenter/design/ProPresenter7Exporter.ts'
import type { ExportedSlide } from '../exportedSlides.ts'
import { managerFor } from '../exportFile.ts'
import { isText } from '../ExportFiles.ts'
import type { ExportManager } from '../ExportManager.ts'
import type { ExportVariant } from '../exportNames.ts'
import { exportPorts } from '../exportPorts.ts'
import { makeSlideImage, usualQuality } from '../images/slideImage.ts'
import { psdOfSlide, valuesFor } from '../officeFiles.ts'
import { isOpaqueSlide } from '../opaqueCover.ts'
import { defaultDocumentOptions } from '../pdf/pdfOptions.ts'
import { PowerPointExporter } from '../powerPoint/PowerPointExporter.ts'
import { createDesignPainter } from '../proPresenter/designPainter.ts'
import type { PackSlides } from './packSlides.ts'
import { archiveLevel, entryNameOf, generatePsdZip, type WrittenFile } from './psdZips.ts'
import { holdBusy } from '../../services/app/busyGate.ts'

export interface DeliverableJob {
  project: StorageBackend
  pack: PackSlides
  /** Its pictures lie in the project's exports. Another file's would take their names there. */
  isShownInCatalogue: boolean
  signal: AbortSignal
}

const managerOf = async ({ pack, isShownInCatalogue }: DeliverableJob) =>
  isShownInCatalogue ? managerFor(pack.file) : null

async function pictureOf(slide: ExportedSlide, variant: ExportVariant, manager: ExportManager | null) {
  const shown = variant === 'title' ? slide : { ...slide, layers: slide.layers.filter((layer) => !isText(layer)) }
  const type = isOpaqueSlide(shown) ? 'jpg' : 'png'
  const choices = { format: type, quality: usualQuality, scale: 1, transparent: false } as const
  // A slide without words has only the one picture.
  const { blob } = await makeSlideImage(shown, slide.layers.some(isText) ? variant : 'title', choices, manager)
  return { blob, type }
}

async function buildImagesZipDeliverable(job: DeliverableJob, variant: ExportVariant): Promise<Blob> {
  const manager = await managerOf(job)
  const entries: Record<string, Uint8Array> = {}
  for (const { format, slides } of job.pack.formats)
    for (const slide of slides) {
      job.signal.throwIfAborted()
      const { blob, type } = await pictureOf(slide, variant, manager)
      entries[`${toSafeName(format.id, 'format')}/${entryNameOf(slide)}.${type}`] = await toBytes(blob)
    }
  return packFiles(entries, archiveLevel)
}

/** Each slide's texts stay editable over its picture without them. */
async function buildBundle(job: DeliverableJob): Promise<Blob> {
  const [manager, drawn] = [await managerOf(job), firstFormat(job)]
  const slides: RenderedSlide[] = []
  for (const slide of drawn) {
    job.signal.throwIfAborted()
    const { slideId: id, slideName: name, variantKey, canvasSize, layers } = slide
    const { blob: flattenedImage } = await pictureOf(slide, 'notext', manager)
    slides.push({ id, name, variantKey, canvasSize, layers, flattenedImage, sectionGroup: name })
  }
  const { name } = job.pack.file
  const { blob } = await ProPresenter7Exporter.translate(slides, {
    name,
    editability: 'editable-text',
    bundleMedia: true,
    pictureNameOf: (at) => `${toSafeName(name, 'Slides')}_${entryNameOf(drawn[at]!)}`,
    grouping: 'contiguous-runs',
    painter: createDesignPainter(),
    values: valuesFor(drawn[0]),
  })
  return blob
}

/** From the disk: the document may not have been opened. */
async function buildDocumentDeck({ project, pack: { file } }: DeliverableJob): Promise<Blob> {
  const document = await project.readJSON<ExportedWords & { chordProContent?: string }>(
    `files/${storeFileFilename(file)}`,
  )
  if (!document) throw new Error(`"${file.name}" can't be read right now`)
  const song = document.chordProContent ? parseChordProSong(document.chordProContent) : undefined
  const { exportDocumentAsSlideDeck } = await import('../../services/document/export/slideDeck.ts')
  return exportDocumentAsSlideDeck({ ...document, name: file.name, song })
}

type Writer = (job: DeliverableJob) => Promise<Blob>
const firstFormat = ({ pack }: DeliverableJob) => pack.formats[0]?.slides ?? []

const generatePptxDeliverable: Writer = async (job) => {
  const { name } = job.pack.file
  const onSlide = () => job.signal.throwIfAborted()
  return (await PowerPointExporter.translate(firstFormat(job), { name, editability: 'editable-text', onSlide })).blob
}

/** A document as a person reads it; of slides a page each, and on the last whom they have to thank. */
const generatePdfDeliverable: Writer = async (job) => {
  const { file, slides } = job.pack
  if (file.fileType === 'document') return exportPorts.documentPdf!.write(file, defaultDocumentOptions)
  const { renderSlidesToPdf } = await import('../pdf/renderSlidesToPdf.ts')
  const creditFooterLines = buildCreditFooterLines(collectRequiredCredits(slides), (await loadLicenses()).ccli)
  const manager = await managerOf(job)
  return renderSlidesToPdf(firstFormat(job), { scale: 1, creditFooterLines, manager, signal: job.signal })
}

function writerOf(kind: Exclude<DeliverableKind, 'psd'>, fileKind: FileKind): Writer | null {
  const isDocument = fileKind === 'document'
  const writers: Record<typeof kind, Writer | null> = {
    imagesZipTitle: (job) => buildImagesZipDeliverable(job, 'title'),
    imagesZipNoText: (job) => buildImagesZipDeliverable(job, 'notext'),
    pdf: isDocument && !exportPorts.documentPdf ? null : generatePdfDeliverable,
    pptx: isDocument ? buildDocumentDeck : generatePptxDeliverable,
    probundle: buildBundle,
  }
  return writers[kind]
}
/** A kind that this program can't write is neither offered nor asked for. */
export const offersDeliverable = (kind: DeliverableKind, fileKind: FileKind): boolean =>
  kind === 'psd' || writerOf(kind, fileKind) !== null

export interface DeliverableResult {
  generated: (WrittenFile & { kind: DeliverableKind; fileName: string })[]
  errors: { kind: DeliverableKind; fileName: string; reason: string }[]
}

const hasNoSlides = 'the source file may have no slides, or its format/language settings may be missing.'
const emptyReasons: Partial<Record<DeliverableKind, string>> = {
  probundle: 'ProPresenter bundle generator returned no output (project empty?)',
  pptx: `PowerPoint generator produced no output — ${hasNoSlides}`,
  pdf: `PDF generator produced no output — ${hasNoSlides}`,
}

async function writeDeliverable(job: DeliverableJob, kind: DeliverableKind): Promise<WrittenFile[]> {
  const { file, outputName, formats } = job.pack
  if (kind === 'psd') return generatePsdZip(job, (slide) => psdOfSlide(slide, { signal: job.signal }))
  const write = writerOf(kind, file.fileType)
  if (!write) throw new Error('unknown output kind')
  if (file.fileType !== 'document' && !formats.length) throw new Error(emptyReasons[kind] ?? 'There are no slides')
  const path = deliverablePathForKind(kind, outputName)
  const content = await write(job)
  await job.project.writeFile(path, content)
  return [{ path, size: content.size }]
}

/** Writes finished files of one of the project's files anew, one after the other. */
export const generateDeliverables = (job: DeliverableJob, kinds: readonly DeliverableKind[]) =>
  writeEach(job, kinds).finally(holdBusy('export'))
async function writeEach(job: DeliverableJob, kinds: readonly DeliverableKind[]): Promise<DeliverableResult> {
  const result: DeliverableResult = { generated: [], errors: [] }
  const { outputName, file } = job.pack
  const { name: fileName } = file
  for (const kind of kinds) {
    try {
      const written = await writeDeliverable(job, kind)
      result.generated.push(...written.map((one) => ({ ...one, kind, fileName })))
    } catch (error) {
      job.signal.throwIfAborted()
      result.errors.push({ kind, fileName, reason: errorText(error) })
      // What an earlier run left there shows older slides.
      if (kind !== 'psd') await job.project.deleteFile(deliverablePathForKind(kind, outputName))
    }
  }
  return result
}

/** One bundle for each format of the file that the catalogue shows. False when there is none. */
export async function writeProPresenterBundles({ file }: PackSlides): Promise<boolean> {
  const bundles = await (await managerFor(file))?.generateProPresenterBundle({ splitByFormat: true, force: true })
  return Boolean(bundles)
}
