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
  getDropboxThumbnails,
  listDropboxFolder,
} from '../../services/projectFolder/storage/dropbox/dropboxClient.ts'

export type CloudSourceId = 'dropbox' | 'google-drive'
interface CloudSource extends Pick<
  CloudStorageProvider,
  'displayName' | 'rootFolder' | 'isConnected' | 'listFolder' | 'fetchThumbnails'
> {
  connect(): Promise<boolean>
  download(fileId: string): Promise<Uint8Array<ArrayBuffer>>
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
  fetchThumbnails: (items) =>
    getDropboxThumbnails(
      items.filter(({ type }) => type === 'file').map(({ id }) => id),
      'w256h256',
    ),
}
export const cloudSources: Record<CloudSourceId, CloudSource> = {
  dropbox,
  'google-drive': { ...googleDriveProvider, connect: connectGoogleDrive, download: downloadDriveFile },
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
