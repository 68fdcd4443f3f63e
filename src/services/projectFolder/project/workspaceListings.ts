import type { FolderEntry } from '../../../../bridge/areas/files.ts'
import type { AssetManifest } from '../assets/assetRecords.ts'
import type { ProjectManifest } from '../../../model/records.ts'
import { readProjectManifest } from './libraryFolderService.ts'
import { ProjectPaths } from './projectLayout.ts'
import { projectPorts } from './projectPorts.ts'
import { countFiles, type ProjectSummary } from './projectSummary.ts'
import { listWebProjects } from './webProjects.ts'
import {
  getDownloadsPath,
  getPackRegistryPath,
  getProjectsPath,
  getThemesPath,
  hostFs,
  isOnDisk,
  listFolder,
  readHostRecord,
} from './workspaceFolders.ts'

export interface PackRegistryEntry {
  name: string
  hydration: 'full' | 'partial' | 'previews'
  [field: string]: unknown
}
export interface PackRegistry {
  packs: Record<string, PackRegistryEntry>
  [field: string]: unknown
}

const maxThumbnails = 4
/** Smaller pictures are empty slides. */
const minThumbnailBytes = 1000

export async function loadPackRegistry(workspaceRoot: string): Promise<PackRegistry> {
  const found = await readHostRecord<PackRegistry>(getPackRegistryPath(workspaceRoot))
  if (!found?.packs || typeof found.packs !== 'object' || Array.isArray(found.packs)) return { packs: {} }
  const packs = Object.entries(found.packs).map(([name, entry]) => [
    name,
    { ...entry, hydration: entry?.hydration ?? 'full' },
  ])
  return { ...found, packs: Object.fromEntries(packs) as PackRegistry['packs'] }
}

async function fileThumbnails(folder: string): Promise<string[]> {
  const entries = await listFolder(`${folder}/previews/files`)
  const isShown = ({ name, isDirectory, size }: FolderEntry) =>
    !isDirectory && name.endsWith('_thumb.webp') && size > minThumbnailBytes
  return entries
    .filter(isShown)
    .slice(0, maxThumbnails)
    .map(({ name }) => `${folder}/previews/files/${name}`)
}

/** The media list lies at its older place in packs, and in projects until they are opened. */
async function countAssets(folder: string): Promise<number> {
  const { ASSET_MANIFEST, LEGACY_ASSET_MANIFEST } = ProjectPaths
  const manifest =
    (await readHostRecord<AssetManifest>(`${folder}/${ASSET_MANIFEST}`)) ??
    (await readHostRecord<AssetManifest>(`${folder}/${LEGACY_ASSET_MANIFEST}`))
  return Object.keys(manifest?.assets ?? {}).length
}

async function summarize(path: string, entry: FolderEntry, manifest: ProjectManifest | null): Promise<ProjectSummary> {
  const counts = countFiles(manifest)
  const [hasThumbnail, assetCount, designThumbnailPaths] = await Promise.all([
    isOnDisk(`${path}/thumbnail.webp`),
    countAssets(path),
    // Presentations have pictures too, and most projects hold nothing else.
    manifest?.files?.length ? fileThumbnails(path) : [],
  ])
  return {
    ...counts,
    name: entry.name,
    path,
    lastModified: entry.mtime,
    hasThumbnail,
    size: entry.size,
    assetCount,
    ...(manifest?.createdAt && { createdAt: manifest.createdAt }),
    designThumbnailPaths,
  }
}

/** One card for each folder for which `make` gives one, newest first. One bad folder never fails the others. */
async function listCards(
  root: string,
  make: (path: string, entry: FolderEntry) => Promise<ProjectSummary | null>,
): Promise<ProjectSummary[]> {
  const folders = (await listFolder(root)).filter((entry) => entry.isDirectory && !entry.name.startsWith('.'))
  const cards = await Promise.all(folders.map((entry) => make(`${root}/${entry.name}`, entry).catch(() => null)))
  return cards.filter((card) => card !== null).sort((a, b) => b.lastModified - a.lastModified)
}
const holdsProject = async (path: string) => (await isOnDisk(`${path}/project.hesk`)) || isOnDisk(`${path}/files`)

/** `unchanged`: cards of projects in which nothing has changed since. */
export async function listWorkspaceProjects(
  workspaceRoot: string,
  unchanged: readonly ProjectSummary[] = [],
): Promise<ProjectSummary[]> {
  if (!hostFs()) return listWebProjects()
  return listCards(getProjectsPath(workspaceRoot), async (path, entry) => {
    // A card without an id was made while the project could not be read.
    const known = unchanged.find((card) => card.id && card.path === path && card.lastModified === entry.mtime)
    if (known) return known
    if (!(await holdsProject(path))) return null
    const manifest = await readProjectManifest(path)
    return {
      ...(await summarize(path, entry, manifest)),
      ...(manifest?.pack === true && { pack: true }),
      ...(manifest?.id && { id: manifest.id }),
      ...(manifest?.isBrand === true && manifest.brandMeta ? { isBrand: true, brandMeta: manifest.brandMeta } : {}),
    }
  })
}

/** Songs and passages go there, whatever project is open. Null while it holds none. */
export async function summarizeLibrary(workspaceRoot: string): Promise<ProjectSummary | null> {
  const entry = (await listFolder(workspaceRoot)).find(({ name }) => name === 'Library')
  const path = `${workspaceRoot}/Library`
  const hasFiles = entry && (await listFolder(`${path}/files`)).some(({ name }) => !name.startsWith('.'))
  return hasFiles ? summarize(path, entry, await readProjectManifest(path)) : null
}

interface PackPreviews {
  formats?: { slides?: { featuredImages?: { primary?: string }; title?: string; hero?: string }[] }[] | object
  featuredImages?: { primary?: string }
}
/** The picture that a downloaded pack shows itself with; none or one. */
export async function featuredPicture(path: string): Promise<string[]> {
  const previews = await readHostRecord<PackPreviews>(`${path}/previews/manifest.json`)
  const [format] = Object.values(previews?.formats ?? {}) as { slides?: { title?: string; hero?: string }[] }[]
  const slide = Object.values(format?.slides ?? {})[0]
  const picture = previews?.featuredImages?.primary || slide?.title || slide?.hero
  return picture && !picture.split(/[\\/]/).includes('..') ? [`${path}/previews/${picture}`] : []
}

/** The user's own name wins, then what the catalogue calls the pack today. */
function packName(folderName: string, registered: string | undefined, manifest: ProjectManifest | null): string {
  const own = typeof manifest?.name === 'string' ? manifest.name.trim() : ''
  if (manifest?.packNameOverride === true && own) return own
  return projectPorts.catalogueNameForPack(folderName) || registered || own || folderName
}

export async function listDownloadedPacks(workspaceRoot: string): Promise<ProjectSummary[]> {
  if (!hostFs()) return []
  const { packs } = await loadPackRegistry(workspaceRoot)
  return listCards(getDownloadsPath(workspaceRoot), async (path, entry) => {
    const registered = Object.hasOwn(packs, entry.name) ? packs[entry.name] : undefined
    if (registered?.hydration === 'previews' || !(await isOnDisk(`${path}/project.hesk`))) return null
    const manifest = await readProjectManifest(path)
    const card = await summarize(path, entry, manifest)
    if (!card.designThumbnailPaths.length) card.designThumbnailPaths = await featuredPicture(path)
    return { ...card, name: packName(entry.name, registered?.name, manifest) }
  })
}

export async function listThemeProjects(workspaceRoot: string): Promise<ProjectSummary[]> {
  if (!hostFs()) return []
  return listCards(getThemesPath(workspaceRoot), async (path, { name, mtime, size }) => {
    if (!(await holdsProject(path))) return null
    const hasThumbnail = await isOnDisk(`${path}/thumbnail.webp`)
    const nothing = { designCount: 0, documentCount: 0, assetCount: 0, designThumbnailPaths: [] }
    return { name, path, lastModified: mtime, hasThumbnail, size, ...nothing }
  })
}

export interface PackLocalFile {
  name: string
  path: string
  size: number
  /** The extension, in small letters. */
  type: string
}
export interface DownloadedPackFiles {
  slug: string
  name: string
  downloadedAt: string
  variant: string
  ppSyncEnabled: boolean
  ppSyncedAt: null
  files: PackLocalFile[]
}
const packFileTypes = ['png', 'jpg', 'jpeg', 'webp', 'gif', 'svg', 'mp4', 'webm', 'mov', 'pdf']

async function listFilesBelow(folder: string): Promise<PackLocalFile[]> {
  const found: PackLocalFile[] = []
  for (const { name, isDirectory, size } of await hostFs()!.readdir(folder)) {
    const path = `${folder}/${name}`
    const type = name.slice(name.lastIndexOf('.') + 1).toLowerCase()
    if (isDirectory) found.push(...(await listFilesBelow(path)))
    else if (packFileTypes.includes(type)) found.push({ name, path, size: size ?? 0, type })
  }
  return found
}

export async function listDownloadedPackFiles(
  workspaceRoot: string,
  slug: string,
): Promise<DownloadedPackFiles | null> {
  const folder = `${getDownloadsPath(workspaceRoot)}/${slug}`
  if (!hostFs() || /[\\/]|^\./.test(slug) || !(await isOnDisk(folder))) return null
  const files = await listFilesBelow(folder).catch(() => null)
  return files && { slug, name: slug, downloadedAt: '', variant: '', ppSyncEnabled: false, ppSyncedAt: null, files }
}
