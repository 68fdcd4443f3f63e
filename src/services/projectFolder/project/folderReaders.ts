import { storedNameInSource } from '../assets/assetSources.ts'
import { normalizeCanvasFormat } from '../../../model/formatLists.ts'
import { getCanvasFormat, type CanvasFormat } from '../../../model/canvasFormats.ts'
import { createEmptyDesignManifest, slideBearingKinds } from '../../../model/fileBuilders.ts'
import { generateUuid } from '../../../model/ids.ts'
import type {
  FileKind,
  HeskFile,
  HeskSlide,
  ProjectFileEntry,
  ProjectManifest,
  StoreSlide,
} from '../../../model/records.ts'
import { loadFileSlides, storeSlideToHeskSlide } from '../../../model/slideConversion.ts'
import { parseVariantKey } from '../../../model/variantKeys.ts'
import { DesktopStorageBackend } from '../storage/desktopStorageBackend.ts'
import { folderKey } from '../storage/scopeBackend.ts'
import { parseRecord, readRecord } from '../storage/readRecord.ts'
import type { StorageBackend } from '../storage/storageBackend.ts'
import { enqueueKeyedWrite, fileWriteKey } from './fileWriteChain.ts'
import { getManifestStore, manifestPlace } from './manifestStore.ts'
import { projectPorts } from './projectPorts.ts'
import { UnreadableFileError } from './swatchesFile.ts'

const maxCachedFolders = 20
const slidesOfFolder = new Map<string, Promise<StoreSlide[]>>()

const isSafeName = (name: unknown): name is string =>
  typeof name === 'string' && !name.includes('\\') && !name.includes('..')
const isUsable = ({ filename, type }: ProjectFileEntry) =>
  isSafeName(filename) && (type === undefined || slideBearingKinds.has(type))

/** The slide-bearing files of a folder in the manifest's order; what can't be read is left out. */
async function* slideFiles(project: StorageBackend): AsyncGenerator<{ file: HeskFile; entry: ProjectFileEntry }> {
  const manifest = parseRecord<ProjectManifest>(await project.readFile('project.hesk'), 'project.hesk')
  if (!Array.isArray(manifest?.files)) return
  for (const entry of manifest.files.filter(isUsable)) {
    const file = parseRecord<HeskFile>(await project.readFile(`files/${entry.filename}`), entry.filename)
    if (file) yield { file, entry }
  }
}

export async function loadProjectSlidesFromBackend(project: StorageBackend): Promise<StoreSlide[]> {
  const slides: StoreSlide[] = []
  for await (const { file, entry } of slideFiles(project)) {
    if (!Array.isArray(file.slides)) continue
    const own = new Map(file.slides.map((slide) => [slide?.id, (slide as Partial<StoreSlide> | null)?.fileId]))
    const fileType: FileKind = file.type ?? entry.type ?? 'design'
    for (const slide of loadFileSlides(file, file.id).slides) {
      slides.push({ ...slide, fileType, fileId: own.get(slide.id) ?? file.id })
    }
  }
  return slides
}

/** Every slide of a project that is not open. Kept until `forgetProjectSlides`; the list is shared, don't change it. */
export function loadProjectSlides(folderPath: string): Promise<StoreSlide[]> {
  if (!globalThis.desktopAPI?.fs) return Promise.resolve([])
  const key = folderKey(folderPath)
  const known = slidesOfFolder.get(key)
  if (known) return known
  const slides = loadProjectSlidesFromBackend(new DesktopStorageBackend(folderPath))
  slidesOfFolder.set(key, slides)
  slides.catch(() => slidesOfFolder.delete(key))
  if (slidesOfFolder.size > maxCachedFolders) slidesOfFolder.delete(slidesOfFolder.keys().next().value!)
  return slides
}
/** The folder's first slide of a kind, and the file that has it; null when there is none. */
export async function findProjectSlide(
  folderPath: string,
  isWanted: (slide: HeskSlide) => boolean,
): Promise<{ slideId: string; filePath: string } | null> {
  for await (const { file, entry } of slideFiles(new DesktopStorageBackend(folderPath))) {
    const slide = Array.isArray(file.slides) && file.slides.find((one) => one && isWanted(one))
    if (slide) return { slideId: slide.id, filePath: `${folderPath}/files/${entry.filename}` }
  }
  return null
}
const followers = new Set<(folderPath: string) => void>()
/** Hears of every folder whose slides may have changed. */
export const onProjectSlidesChanged = (listener: (folderPath: string) => void): void => void followers.add(listener)
/** After a write into the folder. */
export function forgetProjectSlides(folderPath: string): void {
  slidesOfFolder.delete(folderKey(folderPath))
  for (const tell of followers) tell(folderPath)
}
export const forgetAllProjectSlides = (): void => slidesOfFolder.clear()

function formatIdsOf(file: HeskFile): string[] {
  const declared = (file.availableFormats ?? []).map((format) => format.id)
  if (declared.length) return declared
  if (file.formats?.length) return file.formats
  const used = (file.slides ?? []).flatMap((slide) => [
    slide.primaryFormatId,
    ...Object.keys(slide.variants ?? {}).map((key) => parseVariantKey(key)?.formatId),
  ])
  return used.flatMap((id) => id || [])
}

/** The canvas formats of the folder's first slide file that has any. */
export async function readProjectFolderFormats(folderPath: string): Promise<CanvasFormat[]> {
  if (!globalThis.desktopAPI?.fs) return []
  for await (const { file } of slideFiles(new DesktopStorageBackend(folderPath))) {
    const own = (file.availableFormats ?? []).map(normalizeCanvasFormat)
    const formats = formatIdsOf(file).flatMap((id) => getCanvasFormat(id, own) ?? [])
    const distinct = new Map(formats.map((format) => [format.id, format]))
    if (distinct.size) return [...distinct.values()]
  }
  return []
}

const templatesFile = 'Templates.hesk'
const isStoreSlide = (slide: StoreSlide | HeskSlide): slide is StoreSlide => Array.isArray((slide as StoreSlide).layers)

function copyForFile(slide: StoreSlide | HeskSlide, designRole: string): HeskSlide {
  const stored = isStoreSlide(slide) ? storeSlideToHeskSlide(slide) : slide
  const copy = JSON.parse(JSON.stringify(stored)) as HeskSlide & { fileId?: string; documentId?: string }
  for (const field of ['fileId', 'source', 'documentId'] as const) delete copy[field]
  return { ...copy, id: generateUuid(), designRole }
}

/** Answers the slides that the file holds then. */
async function addSlideToFile(folderPath: string, filename: string, slide: HeskSlide): Promise<HeskSlide[]> {
  const path = `${folderPath}/files/${filename}`
  const read = async () => {
    const found = await readRecord<HeskFile>(new DesktopStorageBackend(folderPath), `files/${filename}`)
    if (found.state === 'unreadable') throw new UnreadableFileError(filename)
    return found.state === 'ok' ? found.value : null
  }
  if (await projectPorts.addSlideToOpenFile(path, slide)) return (await read())?.slides ?? []
  return enqueueKeyedWrite(fileWriteKey(path), async () => {
    const empty = () => ({ ...createEmptyDesignManifest('Templates', { width: 1920, height: 1080 }), slides: [] })
    const file: HeskFile = (await read()) ?? empty()
    const slides = [...(file.slides ?? []), slide]
    await globalThis.desktopAPI!.heskfile.write(path, { ...file, slides })
    return slides
  })
}

/** Adds a copy of a slide to the folder's first slide file and answers its id; null outside the program. */
export async function appendSlideToProjectFile(
  folderPath: string,
  slide: StoreSlide | HeskSlide,
  designRole: string,
): Promise<string | null> {
  if (!globalThis.desktopAPI?.fs) return null
  const manifests = getManifestStore(manifestPlace(new DesktopStorageBackend(folderPath)))
  const entries = (await manifests.read())?.files ?? []
  const target = entries.find((entry) => entry.type && isUsable(entry))?.filename ?? templatesFile
  const added = copyForFile(slide, designRole)
  const slides = await addSlideToFile(folderPath, target, added)
  if (!entries.some((entry) => entry.filename === target)) {
    const entry: ProjectFileEntry = { filename: target, type: 'design', order: entries.length }
    // Opening the project lists the file anyway.
    await manifests.change((fresh) => ({ ...fresh, files: [...(fresh.files ?? []), entry] })).catch(() => {})
  }
  forgetProjectSlides(folderPath)
  await projectPorts.themes.afterThemeFileWrite(folderPath, target, slides)
  projectPorts.themes.notifyThemeFolderChanged(folderPath)
  return added.id
}

export interface SlideAssetRefs {
  assetHashes: Set<string>
  swatchIds: Set<string>
  legacyFilenames: Set<string>
}
/** All media and swatches that the records mention, at any depth. */
export function collectSlideAssetRefs(records: unknown): SlideAssetRefs {
  const refs: SlideAssetRefs = { assetHashes: new Set(), swatchIds: new Set(), legacyFilenames: new Set() }
  const walk = (value: unknown, key = ''): void => {
    if (!value || typeof value !== 'object') return
    if (Array.isArray(value)) return value.forEach((entry) => walk(entry))
    const { assetHash, src, swatchId } = value as Record<string, unknown>
    if (typeof assetHash === 'string' && assetHash) refs.assetHashes.add(assetHash)
    const name = typeof src === 'string' ? storedNameInSource(src) : null
    if (name) refs.legacyFilenames.add(name)
    // "colorRef", "gradientRef", "assetRef" and the others.
    if (key.endsWith('Ref') && typeof swatchId === 'string' && swatchId) refs.swatchIds.add(swatchId)
    for (const [name, below] of Object.entries(value)) walk(below, name)
  }
  walk(records)
  return refs
}
