import { collectSlideRenderRefs } from '../renderer/engine/slideRenders.ts'
import { normalizeFormatId } from '../model/canvasFormats.ts'
import type { StoreSlide } from '../model/records.ts'
import { LIVE_PREVIEW_ROOT, stillSegment } from './stillFiles.ts'

/** Ids as they stand in paths. Of a file without an entry in the maps nothing is known, and nothing is removed. */
export interface LivePreviewScope {
  liveFileIds: ReadonlySet<string>
  slideIdsByFile: ReadonlyMap<string, ReadonlySet<string>>
  formatIdsByFile: ReadonlyMap<string, ReadonlySet<string>>
  indexedKeysByFile?: ReadonlyMap<string, ReadonlySet<string>>
}
export interface SweepIo {
  listPreviews(subPath: string): Promise<string[] | undefined>
  deletePreview(path: string): Promise<boolean>
  indexedKeys?(fileId: string): Promise<Set<string>>
  dropIndexEntries?(fileId: string, keys: string[]): Promise<void>
}
interface ProjectState {
  files: readonly { id: string }[]
  slides: readonly Pick<StoreSlide, 'id' | 'fileId' | 'variants'>[]
  activeFileId: string | null
  availableFormats: readonly { id: string }[]
}

export function buildLivePreviewScope({
  files,
  slides,
  activeFileId,
  availableFormats,
}: ProjectState): LivePreviewScope {
  const shown = slides
    .flatMap(({ variants }) => Object.values(variants))
    .flatMap(({ layers }) => collectSlideRenderRefs(layers))
  const liveFileIds = new Set([...files.map(({ id }) => id), ...shown.map(({ fileId }) => fileId)].map(stillSegment))
  const slideIds = slides.filter(({ fileId }) => fileId === activeFileId).map(({ id }) => stillSegment(id))
  const formatIds = availableFormats.map(({ id }) => stillSegment(normalizeFormatId(id)))
  const active = stillSegment(activeFileId ?? '')
  const ofActive = (ids: string[]) => new Map(liveFileIds.has(active) && ids.length ? [[active, new Set(ids)]] : [])
  return { liveFileIds, slideIdsByFile: ofActive(slideIds), formatIdsByFile: ofActive(formatIds) }
}

const stemOf = (name: string) => name.replace(/(\.tile)?\.[^.]*$/, '')
function readPath(path: string) {
  const [root, fileId, formatId, name, ...more] = path.split('/')
  if (root !== LIVE_PREVIEW_ROOT || !fileId || !formatId || name === '' || more.length) return null
  if (name === undefined) return formatId === 'index.json' ? { fileId, still: null } : null
  return { fileId, still: { formatId, name, slideId: stemOf(name), key: `${formatId}/${stemOf(name)}` } }
}

/** Whole folders first, then single pictures. A store without files never empties the folder. */
export function planLivePreviewSweep(paths: readonly string[], scope: LivePreviewScope): string[] {
  if (!scope.liveFileIds.size) return []
  const [folders, singles] = [new Set<string>(), [] as string[]]
  for (const path of paths) {
    const { fileId, still } = readPath(path) ?? {}
    if (!fileId) continue
    const slideIds = scope.slideIdsByFile.get(fileId)
    if (!scope.liveFileIds.has(fileId)) folders.add(`${LIVE_PREVIEW_ROOT}/${fileId}`)
    else if (still && slideIds) {
      const isFormatGone = scope.formatIdsByFile.get(fileId)?.has(still.formatId) === false
      const isOldStamp = still.name.endsWith('.stamp') && scope.indexedKeysByFile?.get(fileId)?.has(still.key)
      if (isFormatGone || isOldStamp || !slideIds.has(still.slideId)) singles.push(path)
    }
  }
  return [...folders, ...singles]
}

/** Removes the stills that show nothing any more, and answers their paths. */
export async function sweepLivePreviews(io: SweepIo, scope: LivePreviewScope): Promise<string[]> {
  const paths = (await io.listPreviews(LIVE_PREVIEW_ROOT)) ?? []
  if (!paths.length) return []
  const indexedKeysByFile = new Map<string, Set<string>>()
  for (const fileId of scope.slideIdsByFile.keys())
    indexedKeysByFile.set(fileId, (await io.indexedKeys?.(fileId).catch(() => null)) ?? new Set())
  const deleted: string[] = []
  for (const path of planLivePreviewSweep(paths, { ...scope, indexedKeysByFile }))
    if (await io.deletePreview(path).catch(() => false)) deleted.push(path)
  const stills = deleted.filter((path) => path.endsWith('.webp')).flatMap((path) => readPath(path) ?? [])
  for (const fileId of new Set(stills.map((one) => one.fileId))) {
    const keys = stills.flatMap((one) => (one.fileId === fileId && one.still ? [one.still.key] : []))
    await io.dropIndexEntries?.(fileId, [...new Set(keys)]).catch(() => {})
  }
  return deleted
}
