import { parseChordProSong } from '../../content/songs/parseChordPro.ts'
import { errorText } from '../../services/app/errorText.ts'
import type { ExportedWords } from '../../services/document/export/outline.ts'
import { deliverablePathForKind, type DeliverableKind } from '../../services/packs/packLayout.ts'
import { storeFileFilename, toSafeName } from '../../services/projectFolder/fileNames.ts'
import type { FileKind } from '../../services/projectFolder/model/records.ts'
import { packFiles } from '../../services/projectFolder/packages/archive.ts'
import { toBytes, type StorageBackend } from '../../services/projectFolder/storage/storageBackend.ts'
import { convertDesign } from '../../services/proPresenter/design/convertDesign.ts'
import { exportDesignsToProPresenter } from '../../services/proPresenter/design/designExporter.ts'
import type { ExportedSlide } from '../exportedSlides.ts'
import { managerFor } from '../exportFile.ts'
import { isText } from '../ExportFiles.ts'
import type { ExportManager } from '../ExportManager.ts'
import type { ExportVariant } from '../exportNames.ts'
import { exportPorts } from '../exportPorts.ts'
import { makeSlideImage, usualQuality } from '../images/slideImage.ts'
import { pptxOfSlides, psdOfSlide } from '../officeFiles.ts'
import { isOpaqueSlide } from '../opaqueCover.ts'
import { defaultDocumentOptions } from '../pdf/pdfOptions.ts'
import { createDesignPainter } from '../proPresenter/designPainter.ts'
import type { PackSlides } from './packSlides.ts'
import { archiveLevel, entryNameOf, generatePsdZips } from './psdZips.ts'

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

async function buildImagesZip(job: DeliverableJob, variant: ExportVariant): Promise<Blob> {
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
  const [manager, slides] = [await managerOf(job), firstFormat(job)]
  const flattenedImages = new Map<string, { picture: Blob; baseName: string }>()
  for (const slide of slides) {
    job.signal.throwIfAborted()
    const { blob } = await pictureOf(slide, 'notext', manager)
    flattenedImages.set(slide.slideId, {
      picture: blob,
      baseName: `${toSafeName(job.pack.file.name, 'Slides')}_${entryNameOf(slide)}`,
    })
  }
  const designs = slides.map(
    ({ slideId: id, slideName: name, layers, canvasSize: dimensions, backgroundColor: color }) =>
      convertDesign({ id, name, layers, dimensions, background: { color } }, 'editable-text'),
  )
  const request = {
    name: job.pack.file.name,
    format: 'probundle',
    painter: createDesignPainter(),
    flattenedImages,
  } as const
  return (await exportDesignsToProPresenter(designs, request)).blob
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
const firstFormat = ({ pack }: DeliverableJob) => pack.formats[0]!.slides
function writerOf(kind: Exclude<DeliverableKind, 'psd'>, fileKind: FileKind): Writer | null {
  const { documentPdf } = exportPorts
  const deckOfSlides: Writer = (job) =>
    pptxOfSlides(firstFormat(job), {
      name: job.pack.file.name,
      editability: 'editable-text',
      onSlide: () => job.signal.throwIfAborted(),
    })
  const writers: Record<typeof kind, Writer | null> = {
    imagesZipTitle: (job) => buildImagesZip(job, 'title'),
    imagesZipNoText: (job) => buildImagesZip(job, 'notext'),
    pdf: documentPdf && (({ pack }) => documentPdf.write(pack.file, defaultDocumentOptions)),
    pptx: fileKind === 'document' ? buildDocumentDeck : deckOfSlides,
    probundle: buildBundle,
  }
  return writers[kind]
}
/** A kind that this program can't write is neither offered nor asked for. */
export const offersDeliverable = (kind: DeliverableKind, fileKind: FileKind): boolean =>
  kind === 'psd' || writerOf(kind, fileKind) !== null

/** Writes finished files of one of the project's files anew, one after the other. Answers those that failed. */
export async function generateDeliverables(job: DeliverableJob, kinds: readonly DeliverableKind[]) {
  const errors: { kind: DeliverableKind; reason: string }[] = []
  for (const kind of kinds) {
    const path = deliverablePathForKind(kind, job.pack.file.name)
    try {
      if (kind === 'psd') await generatePsdZips(job, (slide) => psdOfSlide(slide, { signal: job.signal }))
      else await job.project.writeFile(path, await writerOf(kind, job.pack.file.fileType)!(job))
    } catch (error) {
      job.signal.throwIfAborted()
      errors.push({ kind, reason: errorText(error) })
      // What an earlier run left there shows older slides.
      if (kind !== 'psd') await job.project.deleteFile(path)
    }
  }
  return errors
}

/** One bundle for each format of the file that the catalogue shows. False when there is none. */
export async function writeProPresenterBundles({ file }: PackSlides): Promise<boolean> {
  const bundles = await (await managerFor(file))?.generateProPresenterBundle({ splitByFormat: true, force: true })
  return Boolean(bundles)
}
