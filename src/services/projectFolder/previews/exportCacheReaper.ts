import type { HeskFile, ProjectFileEntry, ProjectFormatSetting, ProjectManifest } from '../../../model/records.ts'
import { sha256Hex } from '../../../model/digest.ts'
import { slideBearingKinds } from '../../../model/fileBuilders.ts'
import { compactName, foldName } from '../fileNames.ts'
import { fileThumbnailName, splitFilePath } from '../project/projectLayout.ts'
import { getLibraryService } from '../library/LibraryService.ts'
import { getProjectFileService } from '../project/ProjectFileService.ts'
import { getCurrentProjectService } from '../project/ProjectService.ts'
import { parseRecord } from '../storage/readRecord.ts'
import type { StorageBackend } from '../storage/storageBackend.ts'
import { naming, type ExportNaming, type FolderOf } from './exportNaming.ts'

/** By filename. In a library each of thousands is compared with all others. */
const letters = new Map<string, string>()
function lettersOf(filename: string): string {
  const found = letters.get(filename) ?? foldName(compactName(filename.replace(/\.hesk$/i, '')))
  letters.set(filename, found)
  return found
}

/** Slides are counted within their file: the pictures of all files but the project's first carry its name too. */
export function exportFileLabel({ files }: Pick<ProjectManifest, 'files'>, filename: string): string {
  const [first, ...others] = files.filter(({ type }) => !type || slideBearingKinds.has(type))
  if (!first || first.filename === filename) return ''
  const label = filename.replace(/\.hesk$/i, '')
  const own = lettersOf(filename)
  const sameLetters = others.find((other) => lettersOf(other.filename) === own)
  if (!sameLetters || sameLetters.filename === filename) return label
  // Of "Easter" and "Easter!" only the letters go into the pictures' names.
  return `${sha256Hex(new TextEncoder().encode(filename)).slice(0, 8)} ${label}`
}

export interface SlideListing {
  fileLabel?: string
  name: string
  folder: string | null
  slides: { id: string; name: string; order: number }[]
}
export interface LiveKeys {
  exportKeys: Set<string>
  previewKeys: Set<string>
  exportCacheBaseKeys: Set<string>
  liveThumbBasenames: Set<string>
}
export interface SweepPlan {
  previewsToDelete: string[]
  exportsToDelete: string[]
  thumbsToDelete: string[]
  cacheKeysToDelete: string[]
}
type FolderNames = Record<string, readonly string[]>
const emptyPlan = (): SweepPlan => ({
  previewsToDelete: [],
  exportsToDelete: [],
  thumbsToDelete: [],
  cacheKeysToDelete: [],
})
const withoutExtension = (name: string) => name.replace(/\.(jpg|png|webp)$/, '')

function listingOf(file: HeskFile, { filename }: ProjectFileEntry): SlideListing {
  const slides = Array.isArray(file.slides) ? file.slides.filter((slide) => typeof slide?.id === 'string') : []
  return {
    name: file.name ?? '',
    folder: splitFilePath(filename).folder ?? null,
    slides: slides.map(({ id, name, order }) => ({ id, name: name ?? '', order: order ?? 0 })),
  }
}
/** Null when one can't be read: all its pictures would look like leftovers. */
export async function listSlideBearingFiles(storage: StorageBackend): Promise<SlideListing[] | null> {
  const manifest = parseRecord<ProjectManifest>(
    await storage.readFile('project.hesk').catch(() => null),
    'project.hesk',
  )
  if (!Array.isArray(manifest?.files)) return null
  const listings: SlideListing[] = []
  for (const entry of manifest.files) {
    if (!entry?.filename || (entry.type && !slideBearingKinds.has(entry.type))) continue
    const file = parseRecord<HeskFile>(await storage.readFile(`files/${entry.filename}`).catch(() => null))
    if (!file) return null
    listings.push({ ...listingOf(file, entry), fileLabel: exportFileLabel(manifest, entry.filename) })
  }
  return listings
}

interface Project {
  name: string
  formats: readonly ProjectFormatSetting[]
  /** One empty entry for a project with one language. */
  languages: readonly string[]
  hasMultipleLanguages: boolean
}
const forEachPlace = (project: Project, visit: (format: ProjectFormatSetting, language: string) => void) =>
  project.formats.forEach((format) => project.languages.forEach((language) => visit(format, language)))

/** Every name that the project's content can still produce. */
export function collectLiveExportKeys(
  project: Project,
  listings: readonly SlideListing[],
  names: ExportNaming,
): LiveKeys {
  const live: LiveKeys = {
    exportKeys: new Set(),
    previewKeys: new Set(),
    exportCacheBaseKeys: new Set(),
    liveThumbBasenames: new Set(),
  }
  const { name: projectName, hasMultipleLanguages } = project
  const addSlide = (slideName: string, number: number, fileLabel?: string) =>
    forEachPlace(project, (format, language) => {
      const context = { fileLabel, slideName, hasMultipleLanguages, language }
      const exports = names.exportFolderPath(hasMultipleLanguages, true, language, format)
      const previews = names.previewFolderPath(hasMultipleLanguages, true, language, format)
      for (const variant of names.variants) {
        for (const extension of names.extensions) {
          const key = `${exports}/${names.exportFileName(projectName, format.id, number, variant, extension, context)}`
          live.exportKeys.add(key)
          live.exportCacheBaseKeys.add(withoutExtension(key))
        }
        for (const size of names.previewSizes) {
          const file = names.previewFileName(projectName, format.id, number, size, variant, context)
          live.previewKeys.add(`${previews}/${file}`)
        }
      }
    })
  for (const { name, folder, slides, fileLabel } of listings) {
    if (name) live.liveThumbBasenames.add(fileThumbnailName(name, folder))
    const inOrder = [...slides].sort((a, b) => a.order - b.order)
    for (const [position, slide] of inOrder.entries()) addSlide(slide.name, position + 1, fileLabel)
  }
  return live
}

export interface SweepFindings {
  namePrefix: string
  isExportName: ExportNaming['isExportName']
  previewEntries: FolderNames
  exportEntries: FolderNames
  thumbEntries: readonly string[]
  exportCacheKeys: readonly string[]
  live: LiveKeys
  filesFound: boolean
}
/** Only names that the export writer makes: what somebody put beside them stays. */
export function planExportCacheSweep(found: SweepFindings): SweepPlan {
  const { live } = found
  if (!found.filesFound) return emptyPlan()
  const orphans = (entries: FolderNames, keys: ReadonlySet<string>) =>
    Object.entries(entries).flatMap(([folder, names]) =>
      names
        .filter(
          (name) =>
            name.startsWith(`${found.namePrefix}_`) && found.isExportName(name) && !keys.has(`${folder}/${name}`),
        )
        .map((name) => `${folder}/${name}`),
    )
  return {
    previewsToDelete: orphans(found.previewEntries, live.previewKeys),
    exportsToDelete: orphans(found.exportEntries, live.exportKeys),
    thumbsToDelete: found.thumbEntries
      .filter((name) => name.endsWith('_thumb.webp') && !live.liveThumbBasenames.has(name))
      .map((name) => `previews/files/${name}`),
    cacheKeysToDelete: found.exportCacheKeys.filter((key) => !live.exportCacheBaseKeys.has(key)),
  }
}

async function listNames(storage: StorageBackend, folder: string): Promise<string[]> {
  const entries = (await storage.listDirectory?.(folder).catch(() => [])) ?? []
  return entries.filter(({ type }) => type === 'file').map(({ name }) => name)
}
interface ExportCache {
  exports?: Record<string, unknown>
}

function projectOf({ name, settings }: ProjectManifest): Project {
  const codes = (settings?.availableLanguages ?? []).map(({ code }) => code)
  const hasMultipleLanguages = codes.length > 1
  const languages = hasMultipleLanguages ? codes : ['']
  return { name, formats: settings?.availableFormats ?? [], languages, hasMultipleLanguages }
}
async function listFolders(storage: StorageBackend, project: Project, folderOf: FolderOf): Promise<FolderNames> {
  const folders = new Set<string>()
  forEachPlace(project, (format, language) =>
    folders.add(folderOf(project.hasMultipleLanguages, true, language, format)),
  )
  return Object.fromEntries(
    await Promise.all(Array.from(folders, async (folder) => [folder, await listNames(storage, folder)])),
  )
}

async function planSweep(storage: StorageBackend, manifest: ProjectManifest, listings: readonly SlideListing[]) {
  const project = projectOf(manifest)
  const live = collectLiveExportKeys(project, listings, naming!)
  // Pictures are also named after the file itself, and files without slides have some too.
  for (const { filename } of manifest.files) {
    const { stem, folder } = splitFilePath(filename)
    live.liveThumbBasenames.add(fileThumbnailName(stem, folder))
  }
  const cache = parseRecord<ExportCache>(await storage.readFile('export-cache.json').catch(() => null))
  const plan = planExportCacheSweep({
    namePrefix: naming!.exportNamePrefix(project.name),
    isExportName: naming!.isExportName,
    previewEntries: await listFolders(storage, project, naming!.previewFolderPath),
    exportEntries: await listFolders(storage, project, naming!.exportFolderPath),
    thumbEntries: await listNames(storage, 'previews/files'),
    exportCacheKeys: Object.keys(cache?.exports ?? {}),
    live,
    filesFound: true,
  })
  return { plan, cache }
}

export async function sweepExportCache(options: {
  /** Rooted at the project. */
  storage: StorageBackend
  loadProject: () => Promise<ProjectManifest | null>
}): Promise<SweepPlan> {
  const { storage } = options
  const manifest = await options.loadProject()
  if (!manifest || !naming) return emptyPlan()
  // A library holds thousands of files: they are only read where one of them could still need what is there.
  const files = getLibraryService().getFilesByProject({ origin: 'workspace', id: manifest.id ?? '' })
  const named = files.map(({ name }) => ({ name, folder: null, slides: [] }))
  const { plan: atMost } = await planSweep(storage, manifest, named)
  if (Object.values(atMost).every((paths) => !paths.length)) return emptyPlan()
  const listings = await listSlideBearingFiles(storage)
  if (!listings?.length) return emptyPlan()
  const { plan, cache } = await planSweep(storage, manifest, listings)
  await carryOut(plan, storage, cache)
  return plan
}

async function carryOut(plan: SweepPlan, storage: StorageBackend, cache: ExportCache | null): Promise<void> {
  for (const path of [...plan.previewsToDelete, ...plan.exportsToDelete, ...plan.thumbsToDelete])
    await storage.deleteFile(path).catch(() => {})
  if (!plan.cacheKeysToDelete.length || !cache?.exports) return
  for (const key of plan.cacheKeysToDelete) delete cache.exports[key]
  await storage.writeJSON('export-cache.json', cache)
}

const sweepAfterMs = 20_000
let isScheduled = false
const whenIdle = (work: () => void) =>
  'requestIdleCallback' in globalThis ? requestIdleCallback(work, { timeout: 10_000 }) : setTimeout(work)

async function sweepExportCachesForProject(): Promise<void> {
  try {
    const project = getCurrentProjectService()
    // What somebody else's computer exports there is not ours to judge.
    if (!project || getProjectFileService().isReadOnly()) return
    const plan = await sweepExportCache({
      storage: project.getScopedBackend(),
      loadProject: () => project.loadProject(),
    })
    const count = plan.previewsToDelete.length + plan.exportsToDelete.length + plan.thumbsToDelete.length
    if (count) console.log(`[exportCacheReaper] removed ${count} orphaned preview/export path(s)`)
  } catch (error) {
    console.warn('[exportCacheReaper] sweep failed', error)
  } finally {
    isScheduled = false
  }
}
/** Deletes pictures of slides, formats and languages that are gone, some time later. One sweep at a time. */
export function scheduleExportCacheSweep(): void {
  if (isScheduled) return
  isScheduled = true
  setTimeout(() => whenIdle(() => void sweepExportCachesForProject()), sweepAfterMs)
}
