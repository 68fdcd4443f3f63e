import type { AssetManifest } from '../../projectFolder/assets/assetRecords.ts'
import { getMimeTypeFromFilename } from '../../projectFolder/assets/mediaTypes.ts'
import { isRecord } from '../../../model/equality.ts'
import type { ProjectManifest } from '../../../model/records.ts'
import { packFiles } from '../../projectFolder/packages/archive.ts'
import { refuseUnread } from '../../projectFolder/packages/packageContent.ts'
import { collectContent } from '../../projectFolder/packages/projectPackage.ts'
import { stripShareOnlyFields, type ProvenanceOptions } from '../../projectFolder/packages/shareFields.ts'
import { ProjectPaths } from '../../projectFolder/project/projectLayout.ts'
import { hostFs } from '../../projectFolder/project/workspaceFolders.ts'
import { toBytes, type StorageBackend } from '../../projectFolder/storage/storageBackend.ts'
import { fileInMemory, jsonFile, type ProjectFolderFile } from './submissionRecords.ts'

/** What the editor keeps for itself, and the two lists that every submission makes anew. */
const leftOut = /^(previews\/_live\/|export-cache\.json$|downloads\.json$|previews\/manifest\.json$)|\.meta\.json$/
const madeFromSlides = /^(exports|final|psd|propresenter)\//
/** The archive travels as text inside one request. */
const maxArchiveBytes = 150 * 2 ** 20

function contentHintsForManifest({ files }: ProjectManifest): string[] {
  const has = (...kinds: string[]) => files.some(({ type }) => kinds.includes(type))
  const hints = [
    has('design', 'print', 'presentation') && 'graphics',
    has('design') && 'designs',
    has('clip', 'video') && 'motions',
  ]
  const found = hints.filter((hint) => hint !== false)
  return found.length ? found : ['graphics']
}

/** As downloaders get it: without the files that somebody added to a downloaded pack, and the author's own bookkeeping. */
export function prepareSubmissionManifest(manifest: ProjectManifest): ProjectManifest & { contentHints: string[] } {
  const { submission: _identity, packOrigin: _origin, packNameOverride: _override, ...shared } = manifest
  const { shipped: _shipped, ...settings } = manifest.settings
  const published = {
    ...shared,
    settings,
    files: manifest.files.filter(({ origin }) => origin !== 'user'),
  } as ProjectManifest
  return { ...published, role: 'download', contentHints: contentHintsForManifest(published) }
}

/** Slides are read, to be stripped; media stay on the disk, where they may be of any size. */
async function describeFile(
  project: StorageBackend,
  path: string,
  provenance: ProvenanceOptions,
): Promise<ProjectFolderFile | null> {
  const mimeType = getMimeTypeFromFilename(path)
  const absolutePath = /\.(hesk|json)$/.test(path) ? undefined : project.getAbsolutePath?.(path)
  if (absolutePath) return { path, mimeType, absolutePath, size: (await hostFs()!.stat(absolutePath)).size }
  const bytes = await project.readFile(path)
  return (
    bytes &&
    fileInMemory(path, new Blob([await toBytes(stripShareOnlyFields(path, bytes, provenance))], { type: mimeType }))
  )
}

interface FolderReading {
  manifest: ProjectManifest
  provenance: ProvenanceOptions
  onProgress: (percent: number) => void
}
/** Everything of a project that is uploaded. Fails when a file can't be read: the pack would lack it unseen. */
export async function readProjectFolderFiles(
  storage: StorageBackend,
  projectPath: string,
  reading: FolderReading,
): Promise<ProjectFolderFile[]> {
  const { manifest, provenance, onProgress } = reading
  const { project, files: listed } = await collectContent(projectPath, storage, { includeExports: true })
  const own = manifest.files.filter(({ origin }) => origin === 'user').map(({ filename }) => `files/${filename}`)
  const paths = listed.filter(
    (path) => !leftOut.test(path) && !own.includes(path) && path !== ProjectPaths.PROJECT_HESK,
  )
  const files = [jsonFile(ProjectPaths.PROJECT_HESK, prepareSubmissionManifest(manifest))]
  const unread: string[] = []
  for (const [index, path] of paths.entries()) {
    const file = await describeFile(project, path, provenance).catch(() => null)
    if (file) files.push(file)
    else unread.push(path)
    onProgress(((index + 1) / paths.length) * 100)
  }
  refuseUnread(unread)
  // Older versions look for the list of media there.
  const assets = files.find(({ path }) => path === ProjectPaths.ASSET_MANIFEST)
  const older = files.filter(({ path }) => !assets || path !== ProjectPaths.LEGACY_ASSET_MANIFEST)
  return assets ? [...older, { ...assets, path: ProjectPaths.LEGACY_ASSET_MANIFEST }] : files
}

/** The same files as one archive, without what is made from the slides. Media that don't fit stay out: the pack has them. */
export async function packSourceArchive(project: StorageBackend, files: readonly ProjectFolderFile[]): Promise<Blob> {
  const entries: Record<string, Uint8Array> = {}
  let room = maxArchiveBytes
  for (const file of files.filter(({ path }) => !madeFromSlides.test(path)).sort((a, b) => a.size - b.size)) {
    if ((room -= file.size) < 0) break
    const bytes = 'data' in file ? await toBytes(file.data) : await project.readFile(file.path)
    if (bytes) entries[file.path] = bytes
  }
  return packFiles(entries)
}

export interface ShareSummary {
  slideCount: number
  imageCount: number
  fontCount: number
  videoCount: number
  /** The titles of the documents that slides were made from. */
  linkedDocuments: string[]
  hasScript: boolean
}
export async function summarizeShareContents(
  project: StorageBackend,
  manifest: ProjectManifest,
): Promise<ShareSummary> {
  const shared = prepareSubmissionManifest(manifest).files
  const read = async (filename: string) => ({
    name: filename,
    ...(await project.readJSON<object>(`files/${filename}`)),
  })
  const files: Record<string, unknown>[] = await Promise.all(shared.map(({ filename }) => read(filename)))
  const assets = Object.values((await project.readJSON<AssetManifest>(ProjectPaths.ASSET_MANIFEST))?.assets ?? {})
  const count = (family: string) => assets.filter(({ mimeType }) => mimeType?.startsWith(`${family}/`)).length
  return {
    slideCount: files.reduce((sum, { slides }) => sum + (Array.isArray(slides) ? slides.length : 0), 0),
    imageCount: count('image'),
    fontCount: count('font'),
    videoCount: count('video'),
    linkedDocuments: files.flatMap(({ derivedFrom: from, name }) =>
      isRecord(from) && from['provider']
        ? [String(typeof from['sourceDocument'] === 'string' ? from['sourceDocument'] : name)]
        : [],
    ),
    hasScript: files.some(({ script }) => script != null),
  }
}
