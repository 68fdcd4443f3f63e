import { isSameFolder } from '../library/folderPaths.ts'
import { toastService } from '../../app/toastService.ts'
import { getWorkspaceRoot } from '../../app/workspaceRoot.ts'
import { ensureLibraryReady } from '../library/libraryReady.ts'
import { getLibrarySubfolderPath, readProjectManifest } from '../project/libraryFolderService.ts'
import { getCurrentProjectService } from '../project/ProjectService.ts'
import type { AssetService } from './AssetService.ts'
import { resolveAssetRelPath } from './assetRecords.ts'
import { getAssetServiceForProjectPath } from './assetServices.ts'
import type { PlaceableMedia } from './placeableMedia.ts'
import { importFileIntoProject, isSharedProjectPath } from './projectCopies.ts'
import { readDroppedMedia, takeDropped, type Dropped } from './readDroppedMedia.ts'

export interface MediaHome {
  assetService: AssetService
  /** Empty when it is the target project itself. */
  projectId: string
  isTarget: boolean
}
export interface DropTarget {
  /** The file dropped on belongs to the open project. */
  isInOpenProject: boolean
  openProjectId: string | null
  projectPath: string | null
}

/** Where media of a presentation outside the open project can live so that every computer finds them. */
export async function resolveMediaHome(targetPath: string | null): Promise<MediaHome | null> {
  const own = getAssetServiceForProjectPath(targetPath)
  if (own) return { assetService: own, projectId: '', isTarget: true }
  try {
    await ensureLibraryReady()
    const folder = getLibrarySubfolderPath(await getWorkspaceRoot())
    const [assetService, manifest] = [getAssetServiceForProjectPath(folder), await readProjectManifest(folder)]
    const isTarget = targetPath !== null && isSameFolder(folder, targetPath)
    return assetService && manifest?.id ? { assetService, projectId: manifest.id, isTarget } : null
  } catch {
    return null
  }
}

/** Points the item at the project that holds it, for slides of other projects. */
export async function attachLibraryRef(
  media: PlaceableMedia,
  projectId: string,
  assets: AssetService,
): Promise<PlaceableMedia> {
  const { assetHash } = media
  const entry = assetHash && !media.library ? await assets.getAssetEntry(assetHash) : null
  return entry ? { ...media, library: { projectId, relPath: resolveAssetRelPath(entry), assetHash } } : media
}

export async function copyDroppedMediaIntoProject(
  media: PlaceableMedia,
  source: { projectPath: string; projectId: string; assets: AssetService },
  targetProjectPath: string,
): Promise<PlaceableMedia> {
  const entry = media.assetHash ? await source.assets.getAssetEntry(media.assetHash) : null
  if (!entry) return media
  const sourceRelPath = resolveAssetRelPath(entry)
  const copied = await importFileIntoProject({
    absolutePath: `${source.projectPath}/${sourceRelPath}`,
    targetProjectPath,
    sourceProjectPath: source.projectPath,
    sourceProjectId: source.projectId,
    sourceRelPath,
  })
  if (!copied?.src) return media
  const { library: _library, ...own } = media
  return { ...own, src: copied.src, assetHash: copied.hash }
}

async function dropWithoutOpenProject(dropped: Dropped, targetPath: string | null) {
  const home = await resolveMediaHome(targetPath)
  if (!home) {
    toastService.warning('Couldn’t add media — the library isn’t available.')
    console.warn('[media-drop] declined: no open project and no fallback home available.')
    return []
  }
  const { medias } = await readDroppedMedia(dropped, home.assetService)
  if (home.isTarget) return medias
  return Promise.all(medias.map((media) => attachLibraryRef(media, home.projectId, home.assetService)))
}

/** Brings what was dropped into a project's media and answers it ready to place; empty when that is not possible. */
export async function resolveDroppedMedia(data: DataTransfer, target: DropTarget): Promise<PlaceableMedia[]> {
  const dropped = takeDropped(data)
  const isElsewhere = /^https?:/i.test(dropped.item?.src ?? '') || Boolean(dropped.item?.library)
  const open = getCurrentProjectService()
  const assets = open?.assetService ?? null
  if (isElsewhere || target.isInOpenProject) return (await readDroppedMedia(dropped, assets)).medias
  if (!target.openProjectId || !open || !assets) return dropWithoutOpenProject(dropped, target.projectPath)

  const { medias } = await readDroppedMedia(dropped, assets)
  const [projectPath, projectId, to] = [assets.getFolderPath(), target.openProjectId, target.projectPath]
  const isShared = projectPath && to && [projectPath, to].some((path) => isSharedProjectPath(path))
  return Promise.all(
    medias.map((media) =>
      isShared && !isSameFolder(projectPath, to)
        ? copyDroppedMediaIntoProject(media, { projectPath, projectId, assets }, to)
        : attachLibraryRef(media, projectId, assets),
    ),
  )
}
