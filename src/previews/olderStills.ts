import { isRecord } from '../model/equality.ts'
import { formatIdAliases, normalizeFormatId } from '../model/canvasFormats.ts'
import type { StoreSlide } from '../model/records.ts'
import { compactName } from '../services/projectFolder/fileNames.ts'
import { loadProjectSlides } from '../services/projectFolder/project/folderReaders.ts'
import { parseJson } from '../services/projectFolder/storage/readRecord.ts'
import { LIVE_PREVIEW_ROOT, liveFolderOf, previewFilesOf, stillPath, stillSegment, webpBlob } from './stillFiles.ts'
import { readLivePreviewStamp } from './stillStamps.ts'

export interface StillQuery {
  /** The project's folder. */
  projectId: string
  fileId?: string | undefined
  slideId: string
  preferFormatId?: string | null | undefined
}
export interface StillHit {
  blob: Blob | null
  /** It is of the format asked for. */
  exactFormat: boolean
  /** What it was made from; null where nobody noted that. */
  stamp: string | null
}
const nothing: StillHit = Object.freeze({ blob: null, exactFormat: false, stamp: null })

interface ProjectPictures {
  /** Below the project's `previews`. */
  names: string[]
  /** Those that a content pack names, by slide. */
  ofPack: Map<string, string[]>
}
const maxCached = 20
const picturesOfProject = new Map<string, Promise<ProjectPictures>>()
const hits = new Map<string, Promise<StillHit>>()

/** A pack's small pictures lie beside those that its list names. */
function packPictures(manifest: unknown): ProjectPictures['ofPack'] {
  const found = new Map<string, string[]>()
  const formats = isRecord(manifest) && isRecord(manifest['formats']) ? Object.values(manifest['formats']) : []
  for (const slide of formats.flatMap((format) => (isRecord(format) ? Object.values(format['slides'] ?? {}) : []))) {
    if (!isRecord(slide) || typeof slide['slideId'] !== 'string') continue
    const named = [slide['title'], slide['hero']].filter((name) => typeof name === 'string')
    const small = named.slice(0, 1).map((name) => name.replace('_preview.webp', '_thumb.webp'))
    found.set(slide['slideId'], [...(found.get(slide['slideId']) ?? []), ...small, ...named])
  }
  return found
}
async function listPictures(projectPath: string): Promise<ProjectPictures> {
  const files = await previewFilesOf(projectPath).catch(() => null)
  const names = (await files?.list().catch(() => [])) ?? []
  const manifest = names.includes('manifest.json') ? await files!.read('manifest.json').catch(() => null) : null
  return { names, ofPack: packPictures(parseJson(manifest)) }
}
function picturesOf(projectPath: string): Promise<ProjectPictures> {
  const known = picturesOfProject.get(projectPath) ?? listPictures(projectPath)
  picturesOfProject.set(projectPath, known)
  if (picturesOfProject.size > maxCached) picturesOfProject.delete(picturesOfProject.keys().next().value!)
  return known
}

const folderOf = (name: string) => name.slice(0, name.lastIndexOf('/'))
/** "hd-1920x1080", or "widescreen_1920x1080" in older projects. */
const formatOfFolder = (name: string): string =>
  normalizeFormatId(
    folderOf(name)
      .split('/')
      .at(-1)!
      .replace(/[-_]\d+x\d+$/, '')
      .toLowerCase(),
  )

/** The exporter numbers slides by their place in their file. */
function exportedName(slide: StoreSlide, slides: readonly StoreSlide[]): RegExp {
  const own = slides.filter(({ fileId }) => fileId === slide.fileId).toSorted((a, b) => (a.order ?? 0) - (b.order ?? 0))
  const number = String(own.indexOf(slide) + 1).padStart(2, '0')
  const name = compactName(slide.name ?? '') || `(?:slide|Slide${Number(number)})`
  return new RegExp(`[_-]${name}_[A-Za-z]+${number}(?:_[A-Za-z]{2,3}(?:-[A-Za-z0-9]{2,8})?)?_thumb\\.webp$`)
}

/** The slide's pictures beside its live one, each with its format: the surest first. */
async function candidates({ projectId, fileId, slideId }: StillQuery): Promise<{ name: string; formatId: string }[]> {
  const { names, ofPack } = await picturesOf(projectId)
  const others = names.filter((name) => !name.startsWith(`${LIVE_PREVIEW_ROOT}/`) && !name.startsWith('files/'))
  if (!others.length && !fileId) return []
  const live = fileId ? names.filter((name) => name.startsWith(`${liveFolderOf(fileId)}/`)) : []
  const displays = live.filter((name) => name.endsWith(`/${stillSegment(slideId)}.webp`))
  const byName = others.filter((name) => name.startsWith(`${slideId}.`) && name.endsWith('.main_thumb.webp'))
  const packed = (ofPack.get(slideId) ?? []).filter((name) => names.includes(name))
  const inFolders = others.filter((name) => name.includes('/') && name.endsWith('_thumb.webp'))
  const slides = inFolders.length && !packed.length ? await loadProjectSlides(projectId).catch(() => []) : []
  const slide = slides.find((one) => one.id === slideId && (!fileId || one.fileId === fileId))
  const pattern = slide && exportedName(slide, slides)
  const exported = pattern ? inFolders.filter((name) => pattern.test(name)) : []
  return [
    ...displays.map((name) => ({ name, formatId: formatOfFolder(name) })),
    ...byName.map((name) => ({ name, formatId: normalizeFormatId(name.split('.').at(-3)) })),
    ...[...packed, ...exported].map((name) => ({ name, formatId: formatOfFolder(name) })),
  ]
}

async function find(query: StillQuery): Promise<StillHit> {
  const { projectId, fileId, slideId, preferFormatId } = query
  const files = await previewFilesOf(projectId).catch(() => null)
  if (!files) return nothing
  const read = async (name: string) => {
    const bytes = await files.read(name).catch(() => null)
    return bytes?.length ? webpBlob(bytes) : null
  }
  for (const formatId of fileId && preferFormatId ? formatIdAliases(preferFormatId) : []) {
    const address = { fileId: fileId!, slideId, formatId }
    const blob = await read(stillPath(address, 'display'))
    if (blob) return { blob, exactFormat: true, stamp: await readLivePreviewStamp(projectId, address) }
  }
  const wanted = preferFormatId ? normalizeFormatId(preferFormatId) : null
  const found = await candidates(query)
  const rank = ({ formatId }: { formatId: string }) => (formatId === wanted ? 0 : formatId === 'hd' ? 1 : 2)
  for (const { name, formatId } of found.toSorted((a, b) => rank(a) - rank(b))) {
    const blob = await read(name)
    if (blob) return { blob, exactFormat: !wanted || formatId === wanted, stamp: null }
  }
  return nothing
}

/** A slide's stored picture wherever older versions, exports and content packs keep one. Draws nothing. */
export function loadSlideThumbnailHit(query: StillQuery): Promise<StillHit> {
  const key = [query.projectId, query.fileId, query.slideId, query.preferFormatId].join('\0')
  const known = hits.get(key) ?? find(query)
  hits.set(key, known)
  if (hits.size > maxCached * 20) hits.delete(hits.keys().next().value!)
  return known
}
export const loadSlideThumbnailFromRef = async (query: StillQuery): Promise<Blob | null> =>
  (await loadSlideThumbnailHit(query)).blob

/** After pictures of the project were written or deleted. */
export const invalidateProjectSlideCache = (projectPath: string): void => void picturesOfProject.delete(projectPath)
export const invalidateSlideThumbCache = (): void => hits.clear()
