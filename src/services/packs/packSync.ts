import { resolveAssetRelPath } from '../projectFolder/assets/assetRecords.ts'
import { getLibraryService } from '../projectFolder/library/LibraryService.ts'
import { ProjectPaths } from '../projectFolder/project/projectLayout.ts'
import { projectPorts } from '../projectFolder/project/projectPorts.ts'
import {
  countsFor,
  mirrorPackFiles,
  type MirrorOptions,
  type MirrorRun,
  type SyncCounts,
  type SyncPhase,
} from './mirrorPackFiles.ts'
import { findPackFolder, notifyPackInstalled, packProjectId, type PackFolder } from './packFolder.ts'
import { deliverablePathForKind, deliverablesForFileKind, packOutputNames } from './packLayout.ts'
import { healPackManifestId, mergePackList } from './packManifest.ts'
import {
  fetchPackJson,
  listPreviewFiles,
  readRemotePack,
  refsTo,
  splitDownloadListing,
  type PackFileRef,
  type RemotePack,
} from './remotePack.ts'
import type { ClipMeta } from './video/videoPackRecords.ts'

export interface HydrationOptions extends MirrorOptions {
  /** Another place than the pack's own folder among the downloads. */
  folder?: PackFolder
}
export interface HydrationResult {
  projectPath: string
  projectId: string
  /** Ends when the previews have come, or can't; it never fails. */
  previewVideos: Promise<void>
}
export interface PackItem {
  relPath: string
  sizeBytes?: number | undefined
}

const projectFiles = ({ manifest }: RemotePack) =>
  manifest.files.filter((entry) => typeof entry?.filename === 'string' && entry.filename.endsWith('.hesk'))

const listMetadata = (pack: RemotePack) =>
  refsTo([
    pack.previews ? 'previews/manifest.json' : undefined,
    pack.listing ? 'downloads.json' : undefined,
    ...projectFiles(pack).map(({ filename }) => `files/${filename}`),
  ])

/** Packs of clips without a list of previews name them in each clip's own file. */
async function listPreviews(pack: RemotePack, signal: AbortSignal | undefined): Promise<PackFileRef[]> {
  const listed = listPreviewFiles(pack.previews)
  if (pack.previews?.thumbs?.length || pack.previews?.videos?.length) return listed
  type Clip = { clipMeta?: ClipMeta }
  const clips = projectFiles(pack).filter(({ type }) => type === 'clip')
  const files = await Promise.all(
    clips.map(({ filename }) => fetchPackJson<Clip>(pack.slug, `files/${filename}`, signal)),
  )
  const named = (kind: 'thumb' | 'video') => files.map((file) => file?.clipMeta?.preview?.[kind])
  return refsTo([...listed.map(({ relPath }) => relPath), ...named('thumb'), ...named('video')])
}

/** Manifest, slides and lists: what makes the folder a project. */
async function copyProject(run: MirrorRun, pack: RemotePack): Promise<void> {
  const { slug, folder, force, signal } = run
  const { ASSET_MANIFEST, SWATCHES_JSON, LEGACY_SWATCHES_JSON } = ProjectPaths
  const read = (path: string) => fetchPackJson<Record<string, unknown>>(slug, path, signal)
  const swatches = (await read(SWATCHES_JSON)) ?? (await read(LEGACY_SWATCHES_JSON))
  const write = async () => {
    await healPackManifestId(folder, pack.manifest, { force })
    await mergePackList(folder, { path: ASSET_MANIFEST, key: 'assets', force }, pack.assets)
    await mergePackList(folder, { path: SWATCHES_JSON, key: 'swatches', force }, swatches)
    await mirrorPackFiles(run, 'metadata', listMetadata(pack))
    return folder.path
  }
  // An open project would save its old slides over the new ones.
  const replacesFiles = force && (await folder.storage.fileExists(ProjectPaths.PROJECT_HESK))
  await (replacesFiles ? projectPorts.whileReleased(folder.path, write) : write())
}

export async function indexPackFolder({ localSlug, path }: PackFolder): Promise<void> {
  const library = getLibraryService()
  if (!library.getProject(packProjectId(localSlug))) await library.indexProjectFolder(path).catch(() => {})
}

/** Enough to browse a pack and place its slides. The previews go on arriving after the answer. */
export async function hydratePackMetadata(slug: string, options: HydrationOptions = {}): Promise<HydrationResult> {
  const folder = options.folder ?? (await findPackFolder(slug))
  const pack = await readRemotePack(slug, options.signal)
  const previews = await listPreviews(pack, options.signal)
  const run = { ...options, slug, folder, counts: countsFor(listMetadata(pack)) }
  await copyProject(run, pack)
  await indexPackFolder(folder)
  const counts = countsFor(previews)
  const previewVideos = mirrorPackFiles({ ...run, counts, onProgress: () => {} }, 'previews', previews)
    .catch((error: unknown) => {
      if (!options.signal?.aborted) console.warn(`[packHydration] previews for "${slug}" did not finish`, error)
    })
    .then(() => (counts.bytesDownloaded ? notifyPackInstalled(slug) : undefined))
  return { projectPath: folder.path, projectId: packProjectId(folder.localSlug), previewVideos }
}

/** The project and single files of it. Fails for a file that the pack doesn't have. */
export async function hydratePackExports(slug: string, items: readonly PackItem[], options: HydrationOptions = {}) {
  const folder = options.folder ?? (await findPackFolder(slug))
  const result = await hydratePackMetadata(slug, { ...options, folder })
  const files = items.map(({ relPath, sizeBytes }) => ({ relPath, expectedSize: sizeBytes }))
  const counts = countsFor(files)
  await mirrorPackFiles({ ...options, slug, folder, counts }, 'exports', files)
  const lacking = counts.filesTotal - counts.filesDownloaded
  if (lacking)
    throw new Error(`Pack "${slug}" no longer has ${lacking === 1 ? 'one' : lacking} of the files asked for.`)
  return result
}

async function listPhases(pack: RemotePack, signal: AbortSignal | undefined): Promise<[SyncPhase, PackFileRef[]][]> {
  const { SLIDE_INDEX, BRANDS_JSON } = ProjectPaths
  const { exportFiles, propresenterFiles, psdFiles } = splitDownloadListing(pack.slug, pack.listing)
  const index = await fetchPackJson<{ slides?: { id: string }[] }>(pack.slug, SLIDE_INDEX, signal)
  const assets = Object.values(pack.assets?.assets ?? {}).map(({ storedName, hash, fileSize }) => ({
    relPath: resolveAssetRelPath({ storedName: storedName || hash }),
    expectedSize: fileSize,
  }))
  const outputNames = packOutputNames(projectFiles(pack))
  const finals = projectFiles(pack).flatMap(({ filename, type }) =>
    deliverablesForFileKind(type)
      .filter(({ kind }) => kind !== 'psd')
      .map(({ kind }) => deliverablePathForKind(kind, outputNames.get(filename)!)),
  )
  return [
    ['assets', [...assets, { relPath: BRANDS_JSON }]],
    ['slides', index ? refsTo([SLIDE_INDEX, ...(index.slides ?? []).map(({ id }) => `slides/${id}.json`)]) : []],
    ['previews', await listPreviews(pack, signal)],
    ['exports', exportFiles],
    ['propresenter', propresenterFiles],
    ['final', [...refsTo(finals), ...psdFiles]],
  ]
}

/** Every file of a pack, but for the phases that are skipped. */
export async function syncPackToLibrary(
  slug: string,
  options: HydrationOptions & { skipPhases?: readonly SyncPhase[] } = {},
): Promise<SyncCounts & { localPath: string }> {
  const { signal, onProgress, skipPhases = [] } = options
  const folder = options.folder ?? (await findPackFolder(slug))
  onProgress?.({ phase: 'metadata', ...countsFor() })
  const pack = await readRemotePack(slug, signal)
  const phases = (await listPhases(pack, signal)).filter(([phase]) => !skipPhases.includes(phase))
  const run = { ...options, slug, folder, counts: countsFor(listMetadata(pack), ...phases.map(([, files]) => files)) }
  await copyProject(run, pack)
  for (const [phase, files] of phases) await mirrorPackFiles(run, phase, files)
  await indexPackFolder(folder)
  onProgress?.({ phase: 'complete', ...run.counts })
  return { localPath: folder.path, ...run.counts }
}
