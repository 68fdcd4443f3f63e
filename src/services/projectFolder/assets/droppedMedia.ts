import { toastService } from '../../app/toastService.ts'
import { getWorkspaceRoot } from '../../app/workspaceRoot.ts'
import { getLibrarySubfolderPath, readProjectManifest } from '../project/libraryFolderService.ts'
import { getCurrentProjectService } from '../project/ProjectService.ts'
import { folderKey } from '../storage/scopeBackend.ts'
import type { AssetService } from './AssetService.ts'
import { resolveAssetRelPath } from './assetRecords.ts'
import { getAssetServiceForProjectPath } from './assetServices.ts'
import { MEDIA_DRAG_TYPE, type PlaceableMedia } from './placeableMedia.ts'

/** What reading and copying media between projects offers; the caller brings it. */
export interface MediaDropTools {
  readDroppedMedia(data: DataTransfer, assets: AssetService | null): Promise<{ medias: PlaceableMedia[] }>
  importFileIntoProject(file: {
    absolutePath: string
    targetProjectPath: string
    sourceProjectPath: string
    sourceProjectId: string
    sourceRelPath: string
  }): Promise<{ hash: string; src: string } | null>
  isSharedProjectPath(path: string): boolean
  ensureLibraryReady(): Promise<void>
}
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

const isSameFolder = (a: string, b: string) => folderKey(a) === folderKey(b)

function readPayload(data: DataTransfer): Partial<PlaceableMedia> | null {
  try {
    return JSON.parse(data.getData(MEDIA_DRAG_TYPE)) as Partial<PlaceableMedia> | null
  } catch {
    return null
  }
}

/** Where media of a presentation outside the open project can live so that every computer finds them. */
export async function resolveMediaHome(
  targetPath: string | null,
  tools: Pick<MediaDropTools, 'ensureLibraryReady'>,
): Promise<MediaHome | null> {
  const own = getAssetServiceForProjectPath(targetPath)
  if (own) return { assetService: own, projectId: '', isTarget: true }
  try {
    await tools.ensureLibraryReady()
    const folder = getLibrarySubfolderPath(await getWorkspaceRoot())
    const [assetService, manifest] = [getAssetServiceForProjectPath(folder), await readProjectManifest(folder)]
    return assetService && manifest?.id ? { assetService, projectId: manifest.id, isTarget: false } : null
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
  tools: Pick<MediaDropTools, 'importFileIntoProject'>,
): Promise<PlaceableMedia> {
  const entry = media.assetHash ? await source.assets.getAssetEntry(media.assetHash) : null
  if (!entry) return media
  const sourceRelPath = resolveAssetRelPath(entry)
  const copied = await tools
    .importFileIntoProject({
      absolutePath: `${source.projectPath}/${sourceRelPath}`,
      targetProjectPath,
      sourceProjectPath: source.projectPath,
      sourceProjectId: source.projectId,
      sourceRelPath,
    })
    .catch(() => null)
  if (!copied?.src) return media
  const { library: _library, ...own } = media
  return { ...own, src: copied.src, assetHash: copied.hash }
}

async function dropWithoutOpenProject(data: DataTransfer, targetPath: string | null, tools: MediaDropTools) {
  const home = await resolveMediaHome(targetPath, tools)
  if (!home) {
    toastService.warning('Couldn’t add media — the library isn’t available.')
    console.warn('[media-drop] declined: no open project and no fallback home available.')
    return []
  }
  const { medias } = await tools.readDroppedMedia(data, home.assetService)
  if (home.isTarget) return medias
  return Promise.all(medias.map((media) => attachLibraryRef(media, home.projectId, home.assetService)))
}

/** Brings what was dropped into a project's media and answers it ready to place; empty when that is not possible. */
export async function resolveDroppedMedia(
  data: DataTransfer,
  target: DropTarget,
  tools: MediaDropTools,
): Promise<PlaceableMedia[]> {
  // Drag data is gone once the drop event has passed.
  const payload = readPayload(data)
  const isElsewhere = /^https?:/i.test(payload?.src ?? '') || Boolean(payload?.library)
  const open = getCurrentProjectService()
  const assets = open?.assetService ?? null
  if (isElsewhere || target.isInOpenProject) return (await tools.readDroppedMedia(data, assets)).medias
  if (!target.openProjectId || !open || !assets) return dropWithoutOpenProject(data, target.projectPath, tools)

  const { medias } = await tools.readDroppedMedia(data, assets)
  const [projectPath, projectId, to] = [assets.getFolderPath(), target.openProjectId, target.projectPath]
  const isShared = projectPath && to && [projectPath, to].some((path) => tools.isSharedProjectPath(path))
  return Promise.all(
    medias.map((media) =>
      isShared && !isSameFolder(projectPath, to)
        ? copyDroppedMediaIntoProject(media, { projectPath, projectId, assets }, to, tools)
        : attachLibraryRef(media, projectId, assets),
    ),
  )
}
