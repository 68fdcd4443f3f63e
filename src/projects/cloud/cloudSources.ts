import { connectGoogleDrive, googleDriveProvider } from '../../services/google/index.ts'
import {
  downloadDriveFile,
  type CloudItem,
  type CloudStorageProvider,
} from '../../services/google/googleDriveProvider.ts'
import { getMimeTypeFromFilename } from '../../services/projectFolder/assets/mediaTypes.ts'
import type { PlaceableMedia } from '../../services/projectFolder/assets/placeableMedia.ts'
import { importDroppedMediaFile } from '../../services/projectFolder/assets/readDroppedMedia.ts'
import { getCurrentProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import { connectDropbox } from '../../services/projectFolder/storage/dropbox/connectDropbox.ts'
import { isDropboxConnected } from '../../services/projectFolder/storage/dropbox/dropboxAuth.ts'
import {
  downloadDropboxFile,
  downloadDropboxFileHead,
  getDropboxThumbnails,
  listDropboxFolder,
} from '../../services/projectFolder/storage/dropbox/dropboxClient.ts'
import { extractPsdThumbnail } from './psdThumbnail.ts'

export type CloudSourceId = 'dropbox' | 'google-drive'
interface CloudSource extends Pick<
  CloudStorageProvider,
  'displayName' | 'rootFolder' | 'isConnected' | 'listFolder' | 'fetchThumbnails'
> {
  connect(): Promise<boolean>
  download(fileId: string): Promise<Uint8Array<ArrayBuffer>>
}

const psdStartBytes = 256 * 1024
/** The services make no picture of a large PSD file, but the file has its own. */
async function withPsdThumbnails(
  items: readonly CloudItem[],
  pictures: Map<string, string>,
  readStart: (id: string, lastByte: number) => Promise<Uint8Array | null>,
): Promise<Map<string, string>> {
  const lacking = items.filter(({ id, name, type }) => type === 'file' && /\.psd$/i.test(name) && !pictures.has(id))
  for (const { id } of lacking) {
    const start = await readStart(id, psdStartBytes - 1)
    const picture = start && extractPsdThumbnail(start)
    if (picture) pictures.set(id, picture)
  }
  return pictures
}

const dropbox: CloudSource = {
  displayName: 'Dropbox',
  rootFolder: { id: '/', name: 'Dropbox' },
  isConnected: isDropboxConnected,
  connect: connectDropbox,
  download: downloadDropboxFile,
  async listFolder(folder) {
    const items = (await listDropboxFolder(folder?.id ?? '/')).map((entry): CloudItem => ({
      id: entry.path_lower,
      name: entry.name,
      type: entry['.tag'] === 'folder' ? 'folder' : 'file',
    }))
    return items.toSorted((a, b) => b.type.localeCompare(a.type) || a.name.localeCompare(b.name))
  },
  async fetchThumbnails(items) {
    const files = items.filter(({ type }) => type === 'file').map(({ id }) => id)
    return withPsdThumbnails(items, await getDropboxThumbnails(files, 'w256h256'), downloadDropboxFileHead)
  },
}

export const cloudSources: Record<CloudSourceId, CloudSource> = {
  dropbox,
  'google-drive': {
    ...googleDriveProvider,
    connect: connectGoogleDrive,
    download: downloadDriveFile,
    fetchThumbnails: async (items) =>
      withPsdThumbnails(items, await googleDriveProvider.fetchThumbnails(items), (id, lastByte) =>
        googleDriveProvider.downloadRange(id, lastByte),
      ),
  },
}

const typeOf = ({ mimeType, name }: CloudItem) => mimeType ?? getMimeTypeFromFilename(name)
export const isCloudMedia = (item: CloudItem): boolean => /^(image|video)\//.test(typeOf(item))

/** One after the other: clips are large. What arrived is kept, whatever failed. */
export async function downloadCloudMedia(source: CloudSourceId, items: readonly CloudItem[]) {
  const result = { medias: [] as PlaceableMedia[], failed: [] as string[] }
  for (const item of items) {
    const media = await cloudSources[source]
      .download(item.id)
      .then((bytes) =>
        importDroppedMediaFile(
          new File([bytes], item.name, { type: typeOf(item) }),
          getCurrentProjectService()?.assetService ?? null,
        ),
      )
      .catch(() => null)
    if (media) result.medias.push(media)
    else result.failed.push(item.name)
  }
  return result
}
