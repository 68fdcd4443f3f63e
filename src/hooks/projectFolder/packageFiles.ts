import type { Layer } from '../../layers/layer.ts'
import { fileNameForName } from '../../services/projectFolder/fileNames.ts'
import { DEFAULT_CANVAS_SIZE, type CanvasFormat } from '../../model/canvasFormats.ts'
import { buildDocumentFile } from '../../model/documentRecords.ts'
import { buildFileManifest, slideBearingKinds } from '../../model/fileBuilders.ts'
import { normalizeHandoffFileIdMap, type HandoffMap } from '../../model/handoffMap.ts'
import { generateUuid } from '../../model/ids.ts'
import type {
  DocumentFile,
  EditorDocument,
  FileKind,
  HeskFile,
  RichTextNode,
  StoreFile,
  StoreSlide,
} from '../../model/records.ts'
import { parseVariantKey } from '../../model/variantKeys.ts'
import type { PackageProjectData } from '../../services/projectFolder/packages/singleFilePackage.ts'
import { slidesFromImportedPresentation } from '../editorStore/legacy/importedSlides.ts'
import type { LegacyFields } from '../saving/legacyAutoSave.ts'

/** What a package tells of the editor's state, as far as it is content. */
interface PackageContent extends Partial<LegacyFields> {
  layers?: Layer[]
  slides?: StoreSlide[]
  files?: StoreFile[]
  documents?: EditorDocument[]
  availableFormats?: CanvasFormat[]
  /** By file id; they hold over the slides and documents of the same file. */
  storedFiles?: Record<string, ProjectFile>
}
export type ProjectFile = HeskFile | DocumentFile

export async function mapFileLayers(
  file: ProjectFile,
  change: (layers: Layer[]) => Promise<Layer[]>,
): Promise<ProjectFile> {
  if (!('slides' in file)) return file
  const copy = structuredClone(file) as HeskFile
  for (const slide of copy.slides)
    for (const variant of Object.values(slide.variants ?? {})) variant.layers = await change(variant.layers ?? [])
  return copy
}

export interface DocumentMedium {
  src: string
  assetHash?: string | null
  alt?: string | null
  title?: string | null
}
/** The same for the pictures and films between a document's words. */
export async function mapDocumentMedia(
  file: ProjectFile,
  change: (medium: DocumentMedium) => Promise<Partial<DocumentMedium>>,
): Promise<ProjectFile> {
  if ('slides' in file) return file
  const copy = structuredClone(file)
  const visit = async ({ attrs, content }: RichTextNode): Promise<void> => {
    if (typeof attrs?.src === 'string') Object.assign(attrs, await change(attrs as unknown as DocumentMedium))
    for (const child of content ?? []) await visit(child)
  }
  for (const { content } of [copy, ...Object.values(copy.languageVariants ?? {})]) if (content) await visit(content)
  return copy
}

function fileOfSlides(slides: StoreSlide[], name: string, availableFormats: CanvasFormat[] = []): HeskFile {
  const keys = [...new Set(slides.flatMap((slide) => Object.keys(slide.variants)))].flatMap(
    (key) => parseVariantKey(key) ?? [],
  )
  const kind = slides[0]!.fileType as FileKind | undefined
  return buildFileManifest({
    id: generateUuid(),
    name,
    type: kind && slideBearingKinds.has(kind) ? kind : 'design',
    slides: slides.toSorted((a, b) => a.order - b.order),
    languages: [...new Set(keys.map((key) => key.languageCode))],
    formats: [...new Set(keys.map((key) => key.formatId))],
    defaultSize: Object.values(slides[0]!.variants)[0]?.canvasSize ?? { ...DEFAULT_CANVAS_SIZE },
    ...(availableFormats.length && { availableFormats }),
  })
}

const hasContent = (document: EditorDocument) => /"(text|src)":"[^"]/.test(JSON.stringify(document.content ?? null))

type FileIds = ReadonlyMap<string, string>
/** Files come under new ids, so that none stands for that of another project. By the old id. */
export function newIdsOf(data: PackageProjectData): FileIds {
  const { storedFiles = {}, documents = [] } = data as PackageContent
  const ids = [...Object.keys(storedFiles), ...documents.map(({ id }) => id)]
  return new Map(ids.map((id) => [id, generateUuid()]))
}
/** Which presentations follow which document. */
export function handoffsOfPackage(data: PackageProjectData, ids: FileIds): HandoffMap {
  const handoffs = Object.entries(normalizeHandoffFileIdMap(data.handoffFileIdByDocumentId))
  return Object.fromEntries(
    handoffs.flatMap(([documentId, { presentationFileIds, currentId }]) => {
      const [key, current] = [ids.get(documentId), ids.get(currentId)]
      const own = presentationFileIds.flatMap((id) => ids.get(id) ?? [])
      return key && current ? [[key, { presentationFileIds: own, currentId: current }]] : []
    }),
  )
}
function withNewIds(file: ProjectFile, oldId: string, ids: FileIds): ProjectFile {
  const id = ids.get(oldId)!
  if (!('slides' in file)) return { ...file, id }
  const slides = file.slides.map((slide) => {
    const anchor = slide.sourceAnchor as { documentRef?: string } | null | undefined
    const documentRef = ids.get(anchor?.documentRef ?? '')
    return documentRef ? { ...slide, sourceAnchor: { ...anchor, documentRef } } : slide
  })
  return { ...file, id, slides }
}

/** The files of a project that came as one record: an own one for the slides of each, and for each document. */
export function filesOfPackage(data: PackageProjectData, ids: FileIds = newIdsOf(data)): Map<string, ProjectFile> {
  const { slides = [], files = [], documents = [], availableFormats, storedFiles = {}, ...old } = data as PackageContent
  const { manifest, activeDesignId, layers } = old
  const name = data.name || 'Untitled'
  const made = Object.entries(storedFiles).map(([id, file]) => withNewIds(file, id, ids))
  for (const fileId of new Set(slides.map((slide) => slide.fileId))) {
    if (fileId && fileId in storedFiles) continue
    const own = slides.filter((slide) => slide.fileId === fileId)
    made.push(fileOfSlides(own, files.find((file) => file.id === fileId)?.name ?? name, availableFormats))
  }
  // Before there were slides, a project had designs.
  const designs = (made.length ? [] : (manifest?.designs ?? [])).map((design) => ({
    name: design.name,
    canvasSize: design.dimensions,
    // The one on the canvas was saved with it only.
    layers: design.id === activeDesignId && layers ? layers : design.layers,
    backgroundColor: design.background?.enabled ? design.background.color : null,
  }))
  if (designs.length) made.push(fileOfSlides(slidesFromImportedPresentation(designs).slides, name))
  for (const document of documents.filter((one) => hasContent(one) && !(one.id in storedFiles)))
    made.push(buildDocumentFile({ ...document, id: ids.get(document.id)! }, { languages: ['en'] }))
  const named = new Map<string, ProjectFile>()
  for (const file of made) {
    let own = file.name || name
    for (let count = 2; named.has(fileNameForName(own)); count++) own = `${file.name || name} ${count}`
    named.set(fileNameForName(own), { ...file, name: own })
  }
  return named
}
