import { resolveAssetRelPath } from '../../services/projectFolder/assets/assetRecords.ts'
import ImageOutlined from '@mui/icons-material/ImageOutlined'
import { getAssetServiceForProjectPath } from '../../services/projectFolder/assets/assetServices.ts'
import { importFileIntoProject } from '../../services/projectFolder/assets/projectCopies.ts'
import { isSameFolder } from '../../services/projectFolder/library/folderPaths.ts'
import type { LibraryOrigin, LibraryProjectEntry } from '../../services/projectFolder/library/libraryEntries.ts'
import { ensureLibraryReady } from '../../services/projectFolder/library/libraryReady.ts'
import { getLibraryService } from '../../services/projectFolder/library/LibraryService.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import type { PaletteProvider, PaletteResult } from '../../ui/palette/types.ts'
import { pictureActions, type StoredPicture } from './sharedActions.ts'
import { foldForSearch } from '../../services/projectFolder/library/songTitles.ts'

const providerId = 'assets'
const listedForMs = 10_000

interface ProjectPicture {
  id: string
  filename: string
  filePath: string
  projectId: string
  projectPath: string
  origin: LibraryOrigin
  sharedLabel?: string
  /** Of a picture that its project keeps by content. */
  assetHash?: string
}

async function listStored(project: LibraryProjectEntry): Promise<ProjectPicture[]> {
  const { id: projectId, folderPath: projectPath, origin, sharedLabel } = project
  const assets = await getAssetServiceForProjectPath(projectPath)
    ?.getAllAssets()
    .catch(() => [])
  return (assets ?? [])
    .filter(({ mimeType }) => mimeType.startsWith('image/'))
    .map((entry) => ({
      id: `${projectId}/${entry.hash}`,
      filename: entry.originalName,
      filePath: `${projectPath}/${resolveAssetRelPath(entry)}`,
      assetHash: entry.hash,
      projectId,
      projectPath,
      origin,
      ...(sharedLabel && { sharedLabel }),
    }))
}

/** What slides use, and what lies beside it in the projects' media folders. */
async function listPictures(): Promise<ProjectPicture[]> {
  await ensureLibraryReady()
  const library = getLibraryService()
  const projects = library.listProjects().filter(({ available, pack }) => available !== false && !pack)
  const stored = await Promise.all(projects.map(listStored))
  return [...stored.flat(), ...(await library.listMedia({ kind: 'image' }))]
}
let listing: { at: number; pictures: Promise<ProjectPicture[]> } | null = null
/** Reading every project again for each pause in typing would keep the disk busy. */
function recentListing(): Promise<ProjectPicture[]> {
  if (!listing || Date.now() - listing.at > listedForMs) listing = { at: Date.now(), pictures: listPictures() }
  return listing.pictures
}

/** The picture as the open project has it, after it was copied there where necessary. */
async function assetForActiveProject(picture: ProjectPicture): Promise<StoredPicture | null> {
  const { projectPath: target } = getProjectFileService()
  const { filePath, projectPath, projectId, assetHash } = picture
  const assets = getAssetServiceForProjectPath(target)
  if (!target || !assets) return null
  if (assetHash && isSameFolder(projectPath, target)) {
    const src = await assets.getAssetUrl(assetHash)
    return src ? { src, assetHash } : null
  }
  const copy = await importFileIntoProject({
    absolutePath: filePath,
    targetProjectPath: target,
    sourceProjectPath: projectPath,
    sourceProjectId: projectId,
  })
  return copy?.src ? { src: copy.src, assetHash: copy.hash } : null
}

function pictureResult(picture: ProjectPicture): PaletteResult {
  const { id, filename, filePath, origin, sharedLabel } = picture
  const thumbnailUrl = globalThis.desktopAPI?.asset?.toProtocolUrl?.(filePath)
  return {
    id: `asset:${origin}:${id}`,
    providerId,
    title: filename,
    subtitle: 'Project image',
    kind: 'asset',
    origin,
    ...(thumbnailUrl && { thumbnailUrl }),
    ...(sharedLabel && { sharedLabel }),
    actions: (context) => pictureActions(context, () => assetForActiveProject(picture)),
  }
}

export const mediaProvider: PaletteProvider = {
  id: providerId,
  label: 'Project Media',
  Icon: ImageOutlined,
  keywords: ['media', 'image', 'asset', 'picture', 'file'],
  minQueryLength: 1,
  search: async (query) => {
    const wanted = foldForSearch(query.trim())
    const pictures = await recentListing()
    return pictures.filter(({ filename }) => foldForSearch(filename).includes(wanted)).map(pictureResult)
  },
}
