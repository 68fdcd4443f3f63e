import type { FolderEntry } from '../../../bridge/areas/files.ts'
import type { AssetEntry } from '../../services/projectFolder/assets/assetRecords.ts'
import { resolveMediaRefUrl } from '../../services/projectFolder/assets/mediaRefUrls.ts'
import {
  getExtensionFromFilename,
  getExtensionFromMimeType,
  getMimeTypeFromFilename,
} from '../../services/projectFolder/assets/mediaTypes.ts'
import { ProjectPaths } from '../../services/projectFolder/project/projectLayout.ts'

/** A card of the project's contents. */
export interface ContentItem {
  id: string
  type: 'asset' | 'motion' | 'export'
  name: string
  /** `path` begins at the project's folder. */
  source: { kind: 'asset'; assetHash: string } | { kind: 'file'; path: string }
  meta: {
    mimeType: string
    storedName?: string
    resolution?: string
    /** Seconds. */
    duration?: number
    fileSize?: number
    /** False for a clip that screens play only as its rendition, while it has none. */
    compressed?: boolean
    format?: string
  }
}
export interface ListedFile {
  name: string
  path: string
  size: number
}
type Folders = { readdir(path: string): Promise<FolderEntry[]> }

const isVideoType = (mimeType: string) => mimeType.startsWith('video/')

export function assetEntryToContentItem(entry: AssetEntry): ContentItem {
  const { hash, originalName, mimeType, dimensions, duration, fileSize, compressed = true, renditions } = entry
  return {
    id: `asset-${hash}`,
    type: isVideoType(mimeType) ? 'motion' : 'asset',
    name: originalName,
    source: { kind: 'asset', assetHash: hash },
    meta: {
      mimeType,
      storedName: entry.storedName || `${hash}.${getExtensionFromMimeType(mimeType)}`,
      ...(dimensions && { resolution: `${dimensions.width}×${dimensions.height}` }),
      ...(duration && { duration }),
      fileSize,
      compressed: compressed || Boolean(renditions?.h264),
    },
  }
}

function fileToContentItem({ name, path, size }: ListedFile, id: string, type: ContentItem['type']): ContentItem {
  const mimeType = getMimeTypeFromFilename(name)
  const meta = { mimeType, format: getExtensionFromFilename(name).toUpperCase(), ...(size > 0 && { fileSize: size }) }
  return { id, type: isVideoType(mimeType) ? 'motion' : type, name, source: { kind: 'file', path }, meta }
}
export const exportFileToContentItem = (file: ListedFile): ContentItem =>
  fileToContentItem(file, `export-${file.path}`, 'export')

const readFolder = async (fs: Folders, path: string) =>
  (await fs.readdir(path).catch(() => [])).filter(({ name }) => !name.startsWith('.'))

export async function listExportFiles(
  fs: Folders,
  projectPath: string,
  folder: string = ProjectPaths.EXPORTS_DIR,
): Promise<ListedFile[]> {
  const entries = await readFolder(fs, `${projectPath}/${folder}`)
  const found = entries.map(async ({ name, isDirectory, size }) => {
    const path = `${folder}/${name}`
    return isDirectory ? listExportFiles(fs, projectPath, path) : [{ name, path, size }]
  })
  return (await Promise.all(found)).flat()
}

/** For a project whose list of media is empty or lost. */
export async function scanAssetFolder(fs: Folders, projectPath: string): Promise<ContentItem[]> {
  const entries = await readFolder(fs, `${projectPath}/${ProjectPaths.ASSETS_DIR}`)
  return entries
    .filter(({ name, isDirectory }) => !isDirectory && name !== 'manifest.json')
    .map(({ name, size }) =>
      fileToContentItem({ name, path: `${ProjectPaths.ASSETS_DIR}/${name}`, size }, `asset-fs-${name}`, 'asset'),
    )
}

export const pathInProject = ({ source, meta }: ContentItem): string =>
  source.kind === 'file' ? source.path : `${ProjectPaths.ASSETS_DIR}/${meta.storedName}`

/** Of the whole picture or clip; null for what is neither. */
export const contentUrl = async (item: ContentItem, projectPath: string | null): Promise<string | null> =>
  /^(image|video)\//.test(item.meta.mimeType) ? resolveMediaRefUrl(pathInProject(item), { projectPath }) : null
