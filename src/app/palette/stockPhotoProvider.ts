import DownloadOutlined from '@mui/icons-material/DownloadOutlined'
import PhotoCameraOutlined from '@mui/icons-material/PhotoCameraOutlined'
import { isProxyAvailable } from '../../services/app/backendProxies.ts'
import { toastService } from '../../services/app/toastService.ts'
import { stockPhotoService, type StockPhoto } from '../../services/brands/StockPhotoService.ts'
import {
  importDroppedMediaFile,
  importRemoteMediaToAssets,
} from '../../services/projectFolder/assets/readDroppedMedia.ts'
import { getCurrentProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import type { PaletteAction, PaletteContext, PaletteProvider, PaletteResult } from '../../ui/palette/types.ts'
import { pictureActions, playlistActionLook } from './sharedActions.ts'

const providerId = 'stock-photos'
const perPage = 18

const titleOf = ({ description, photographer }: StockPhoto) => description?.trim() || `Photo by ${photographer}`
const dragItemOf = (photo: StockPhoto) =>
  ({ kind: 'image', src: photo.fullUrl, name: titleOf(photo), source: 'stock' }) as const

/** In the open project, so that it shows on a Sunday without a connection. The smaller picture when the largest fails. */
async function storePhoto(photo: StockPhoto) {
  const assets = getCurrentProjectService()?.assetService
  if (!assets) return null
  const file = await stockPhotoService.downloadImageAsFile(photo).catch(() => null)
  return file ? importDroppedMediaFile(file, assets) : importRemoteMediaToAssets(dragItemOf(photo), assets)
}

function stockPhotoActions(photo: StockPhoto, context: PaletteContext): PaletteAction[] {
  const name = titleOf(photo)
  const add = async () => {
    const src = await stockPhotoService
      .downloadImage(photo)
      .catch(() => stockPhotoService.downloadImage({ ...photo, downloadUrl: photo.fullUrl }))
      .catch(() => photo.fullUrl)
    context.addMediaToCurrentPlaylist!({ kind: 'image', src, name }, name)
  }
  const download = async () => {
    if (await storePhoto(photo)) toastService.success(`"${name}" is among this project's media.`)
    else toastService.error('Could not load that image.')
  }
  return [
    ...(context.addMediaToCurrentPlaylist ? [{ ...playlistActionLook(context), run: add }] : []),
    ...pictureActions(context, () => storePhoto(photo)),
    ...(getCurrentProjectService()
      ? [{ id: 'download', label: 'Download to project', Icon: DownloadOutlined, run: download }]
      : []),
  ]
}

const resultOf = (photo: StockPhoto): PaletteResult => ({
  id: `stock:${photo.source}:${photo.id}`,
  providerId,
  title: titleOf(photo),
  subtitle: `${photo.source} · ${photo.photographer}`,
  thumbnailUrl: photo.thumbnailUrl,
  kind: 'stock-photo',
  media: dragItemOf(photo),
  actions: (context) => stockPhotoActions(photo, context),
})

export const stockPhotoProvider: PaletteProvider = {
  id: providerId,
  label: 'Stock Photos',
  Icon: PhotoCameraOutlined,
  keywords: ['stock', 'photo', 'unsplash', 'pexels'],
  minQueryLength: 2,
  suggestions: () =>
    isProxyAvailable('unsplash') || isProxyAvailable('pexels')
      ? ['sunrise', 'mountains', 'worship', 'candles', 'ocean', 'community']
      : [],
  search: async (query) =>
    (query.trim() ? await stockPhotoService.search(query.trim(), { perPage }) : []).map(resultOf),
}
