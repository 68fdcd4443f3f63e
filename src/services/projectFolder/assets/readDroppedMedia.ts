import { toastService } from '../../app/toastService.ts'
import { packFileAddress } from '../../packs/packAddresses.ts'
import { startVideoRenditions } from '../../transcode/startVideoRenditions.ts'
import { toDataUrl } from '../storage/dataUrl.ts'
import type { AssetService } from './AssetService.ts'
import { assetPorts } from './assetPorts.ts'
import type { AssetImportResult } from './assetRecords.ts'
import { isHostMediaUrl, pathOfHostMediaUrl } from './assetSources.ts'
import { convertUnsupportedImage, imageConversionErrorMessage } from './convertImage.ts'
import { resolveLibraryAssetRef } from './libraryAssets.ts'
import { withVideo } from './mediaPictures.ts'
import { formatToConvert, getMimeTypeFromFilename, mediaKindOfType } from './mediaTypes.ts'
import { mediaDragType, type PlaceableMedia } from './placeableMedia.ts'

/** What the program's own lists of media put on a drag. */
export interface MediaDragItem extends Pick<PlaceableMedia, 'kind' | 'assetHash' | 'name' | 'library'> {
  /** Shows it now; for a clip of a pack, a small preview. */
  src?: string
  /** What is "stock" or lies in a "folder" is brought into the project when it is placed. */
  source?: 'project' | 'library' | 'stock' | 'folder'
  swatchId?: string
}
/** What was dropped. Taken at once: the browser empties the drop's own data when its event has passed. */
export interface Dropped {
  item: MediaDragItem | null
  files: readonly File[]
}
export interface DroppedMedia {
  medias: PlaceableMedia[]
  /** One file at least was a picture or clip that can't be read. */
  hadReadFailure: boolean
}

export function takeDropped(data: Pick<DataTransfer, 'getData' | 'files'>): Dropped {
  const text = data.getData(mediaDragType)
  if (!text) return { item: null, files: Array.from(data.files ?? []) }
  try {
    return { item: JSON.parse(text) as MediaDragItem, files: [] }
  } catch {
    return { item: null, files: [] }
  }
}

const typeOf = ({ name, type }: File) => type || getMimeTypeFromFilename(name)
export function mediaKindOfFile(file: File): PlaceableMedia['kind'] | null {
  if (formatToConvert(file.name)) return 'image'
  return mediaKindOfType(typeOf(file))
}

const probeTimeoutMs = 5000
/** Decides whether a clip is played with its sound or loops in silence. */
async function probeDroppedClip(assets: AssetService, hash: string): Promise<PlaceableMedia['clipProbe']> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const timeout = new Promise<undefined>((resolve) => (timer = setTimeout(() => resolve(undefined), probeTimeoutMs)))
  const probe = async () => {
    const path = await assets.getAssetFilePath(hash)
    if (!path) return undefined
    const { hasAudio, duration } = await assetPorts.probeVideo(path)
    return { hasAudio: hasAudio === true, durationSec: duration ?? 0 }
  }
  try {
    return await Promise.race([probe(), timeout])
  } catch (error) {
    console.warn('[droppedClipPlayback] probe failed; the clip lands as a muted loop', error)
    return undefined
  } finally {
    clearTimeout(timer)
  }
}

/** A medium of the project, ready to place; null when its file is gone. */
async function placeStored(
  assets: AssetService,
  hash: string,
  { kind, name }: Pick<PlaceableMedia, 'kind' | 'name'>,
): Promise<PlaceableMedia | null> {
  const src = await assets.getAssetUrl(hash)
  if (!src) return null
  const dropDefaults = (await assets.getAssetEntry(hash))?.dropDefaults
  const clipProbe = kind === 'video' ? await probeDroppedClip(assets, hash) : undefined
  return {
    kind,
    src,
    assetHash: hash,
    ...(name && { name }),
    ...(clipProbe && { clipProbe }),
    ...(dropDefaults && { dropDefaults }),
  }
}

/** What the project had before the drop: other slides may show it. */
const knownBefore = new WeakSet<PlaceableMedia>()

async function placeImported(
  assets: AssetService,
  { hash, isDuplicate }: AssetImportResult,
  item: Pick<PlaceableMedia, 'kind' | 'name'>,
): Promise<PlaceableMedia | null> {
  const media = await placeStored(assets, hash, item)
  if (media && isDuplicate) knownBefore.add(media)
  return media
}

async function isBrokenClip({ src, clipProbe }: PlaceableMedia): Promise<boolean> {
  if (clipProbe) return false
  const until = Date.now() + probeTimeoutMs / 2
  // One that is only slow, as in a cloud folder, is kept.
  return !(await withVideo(src, probeTimeoutMs, () => true)) && Date.now() <= until
}
/** Its size was looked for when it was stored; drawings need none. */
async function isBrokenPicture({ src, assetHash }: PlaceableMedia, assets: AssetService): Promise<boolean> {
  const { dimensions, mimeType } = (await assets.getAssetEntry(assetHash!)) ?? {}
  if (dimensions || mimeType === 'image/svg+xml') return false
  return Object.assign(new Image(), { src })
    .decode()
    .then(
      () => false,
      () => true,
    )
}

/** What neither the host nor the page can read is told of, and not kept. */
async function unlessBroken(media: PlaceableMedia, assets: AssetService): Promise<PlaceableMedia | null> {
  if (typeof document === 'undefined') return media
  if (!(await (media.kind === 'video' ? isBrokenClip(media) : isBrokenPicture(media, assets)))) return media
  toastService.error(`Couldn't load "${media.name}".`)
  if (!knownBefore.has(media)) await assets.deleteAsset(media.assetHash!).catch(() => {})
  return null
}

/** The host copies the clip from where it lies: films of many gigabytes never enter this window's memory. */
async function importDroppedFileByPath(file: File, assets: AssetService): Promise<PlaceableMedia | 'disk full' | null> {
  const path = await globalThis.desktopAPI?.getPathForFile?.(file)
  if (!path) return null
  try {
    const stored = await assets.importFileFromPath(path, { name: file.name, type: typeOf(file) })
    const media = stored && (await placeImported(assets, stored, { kind: 'video', name: file.name }))
    if (stored && !media)
      console.warn('[slideMediaDrop] by-path import landed but could not resolve; reading the file instead')
    return media
  } catch (error) {
    // Reading the film would only fill the memory as well.
    if (/ENOSPC|EDQUOT|No space left/i.test(String(error))) return 'disk full'
    console.warn('[slideMediaDrop] by-path import failed; reading the file instead', error)
    return null
  }
}

async function importBytesOf(file: File, shownName: string, kind: PlaceableMedia['kind'], assets: AssetService) {
  try {
    const media = await placeImported(assets, await assets.importAsset(file), { kind, name: file.name })
    if (!media) throw new Error('The stored file has no address')
    return media
  } catch (error) {
    console.warn('[slideMediaDrop] importAsset failed; falling back to a data URL', error)
    toastService.warning(
      `Couldn't add "${shownName}" to this project's assets — it will show now but won't survive a reload.`,
    )
    return null
  }
}

/** Brings one file into the project. Tells the user what it could not do; null when there is nothing to place. */
export async function importDroppedMediaFile(file: File, assets: AssetService | null): Promise<PlaceableMedia | null> {
  const kind = mediaKindOfFile(file)
  if (!kind) return null
  const byPath = kind === 'video' && assets ? await importDroppedFileByPath(file, assets) : null
  if (byPath === 'disk full') {
    toastService.error(`Couldn't add "${file.name}" — the disk is full.`)
    return null
  }
  if (byPath) return unlessBroken(byPath, assets!)
  // One byte tells whether a file of a cloud folder has arrived.
  const isReadable = await file
    .slice(0, 1)
    .arrayBuffer()
    .then(
      () => true,
      () => false,
    )
  if (!isReadable) {
    toastService.error(`Couldn't read "${file.name}" — it may be an online-only file that hasn't finished downloading.`)
    return null
  }
  const converted = await convertUnsupportedImage(file)
  if ('error' in converted) {
    toastService.warning(imageConversionErrorMessage(file.name, converted.error))
    return null
  }
  const stored = assets && (await importBytesOf(converted.file, file.name, kind, assets))
  if (stored) return unlessBroken(stored, assets)
  try {
    const src = toDataUrl(new Uint8Array(await converted.file.arrayBuffer()), typeOf(converted.file))
    return { kind, src, name: converted.file.name }
  } catch (error) {
    const reason = (error instanceof Error && error.message) || 'the file could not be read.'
    toastService.error(`Couldn't read "${file.name}" — ${reason}`)
    return null
  }
}

/** A clip of the user's own folders is copied by the host. */
function importFromFolder({ src, kind }: MediaDragItem, assets: AssetService) {
  const path = src && isHostMediaUrl(src) ? pathOfHostMediaUrl(src) : null
  const name = path?.split('/').pop()
  return path && name && kind === 'video' ? assets.importFileFromPath(path, { name, type: '' }) : null
}

export async function importRemoteMediaToAssets(
  item: MediaDragItem,
  assets: AssetService,
): Promise<PlaceableMedia | null> {
  if (!item.src || item.assetHash) return null
  try {
    const stored = (await importFromFolder(item, assets)) ?? (await assets.importFromUrl(item.src, item.name))
    return await placeImported(assets, stored, item)
  } catch {
    return null
  }
}

/** Makes an item of the program's own lists ready to place. */
export async function resolveMediaForPlacement(
  item: MediaDragItem,
  assets: AssetService | null,
): Promise<PlaceableMedia | null> {
  const { kind, src, name, library, assetHash, source } = item
  const named = { kind, ...(name && { name }) }
  if (library) {
    const local = await resolveLibraryAssetRef(library, { reportMissing: !library.packSlug })
    if (local) return { ...named, src: local, library }
    assetPorts.markLibraryAssetComing(library, true)
    // The preview on this disk plays without a connection.
    const standBy = src || (library.packSlug && packFileAddress(library.packSlug, library.relPath))
    return standBy ? { ...named, src: standBy, library, remotePending: true } : null
  }
  const stored = assetHash && assets ? await placeStored(assets, assetHash, item) : null
  if (stored && kind === 'video') void startVideoRenditions(assets!, assetHash!)
  if (stored) return stored
  const isOutside = source === 'stock' || source === 'folder'
  const fetched = isOutside && assets ? await importRemoteMediaToAssets(item, assets) : null
  if (fetched) return unlessBroken(fetched, assets!)
  return src ? { ...named, src, ...(assetHash && { assetHash }) } : null
}

/** One after the other, so that notes and media come in the order of the files. */
export async function readDroppedMedia(dropped: Dropped, assets: AssetService | null): Promise<DroppedMedia> {
  const result: DroppedMedia = { medias: [], hadReadFailure: false }
  if (dropped.item) {
    const media = await resolveMediaForPlacement(dropped.item, assets)
    return { ...result, medias: media ? [media] : [] }
  }
  for (const file of dropped.files) {
    const media = await importDroppedMediaFile(file, assets)
    if (media) result.medias.push(media)
    else if (mediaKindOfFile(file)) result.hadReadFailure = true
  }
  return result
}
