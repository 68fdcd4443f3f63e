import type { Size } from '../../../layers/mask.ts'
import { assetKeyFromDigest, hashData } from '../contentDigest.ts'
import type { AssetService } from './AssetService.ts'
import { resolveAssetRelPath, type AssetEntry, type AssetManifest, type AssetRenditions } from './assetRecords.ts'

export type RenditionKind =
  | { kind: 'h264' }
  | { kind: 'phone'; hasAudio: boolean }
  | { kind: 'tvBaked'; editKey: string }
const suffixes = { h264: ' (H.264)', phone: ' (phone)', tvBaked: ' (TV edit)' }

function withLink(links: AssetRenditions = {}, rendition: RenditionKind, hash: string): AssetRenditions {
  if (rendition.kind === 'h264') return { ...links, h264: hash }
  if (rendition.kind === 'phone') return { ...links, phone: hash, phoneHasAudio: rendition.hasAudio }
  return { ...links, tvBaked: { ...links.tvBaked, [rendition.editKey]: hash } }
}

/** The keys of all renditions of one medium. */
export const renditionKeys = ({ renditions }: AssetEntry): string[] =>
  [renditions?.h264, renditions?.phone, ...Object.values(renditions?.tvBaked ?? {})].filter((key) => key !== undefined)

export const listRenditions = ({ assets }: AssetManifest): AssetEntry[] =>
  [...new Set(Object.values(assets).flatMap(renditionKeys))].flatMap((hash) => assets[hash] ?? [])

interface Made {
  hash: string
  fileSize: number
  dimensions: Size | undefined
  /** Puts it at a path of the storage place. */
  write(path: string): Promise<void>
}
const addRendition = (service: AssetService, sourceHash: string, rendition: RenditionKind, made: Made) =>
  service.withManifestLock(async (manifest) => {
    const { hash, fileSize, dimensions } = made
    const source = manifest.assets[sourceHash]
    const storedName = `${hash}.mp4`
    if (!manifest.assets[hash]) {
      await made.write(service.getPath(`assets/${storedName}`))
      manifest.assets[hash] = {
        hash,
        originalName: source ? source.originalName + suffixes[rendition.kind] : storedName,
        storedName,
        mimeType: 'video/mp4',
        ...(dimensions && { dimensions }),
        ...(rendition.kind !== 'tvBaked' && source?.duration !== undefined && { duration: source.duration }),
        fileSize,
        importedAt: new Date().toISOString(),
        compressed: true,
      }
    }
    if (source) source.renditions = withLink(source.renditions, rendition, hash)
    await service.saveManifest(manifest)
    return hash
  })

export async function registerRendition(
  service: AssetService,
  sourceHash: string,
  rendition: RenditionKind,
  bytes: Uint8Array<ArrayBuffer>,
  dimensions?: Size,
): Promise<string> {
  const write = (path: string) => service.getStorageBackend().writeFile(path, bytes)
  const made = { hash: await hashData(bytes), fileSize: bytes.byteLength, dimensions, write }
  return addRendition(service, sourceHash, rendition, made)
}

/** A film that the host has made is moved to its place: it never passes through the page, and is not kept twice. */
export async function registerRenditionFile(
  service: AssetService,
  sourceHash: string,
  rendition: RenditionKind,
  absolutePath: string,
  dimensions: Size,
): Promise<string> {
  const { fs } = globalThis.desktopAPI!
  try {
    const digest = await fs.sha256File(absolutePath)
    if (!digest?.size) throw new Error(`${absolutePath} can't be read`)
    const write = (path: string) => fs.moveFile(absolutePath, service.getStorageBackend().getAbsolutePath!(path)!)
    const made = { hash: assetKeyFromDigest(digest.hex), fileSize: digest.size, dimensions, write }
    return await addRendition(service, sourceHash, rendition, made)
  } finally {
    await fs.deleteFile(absolutePath).catch(() => {})
  }
}

export const removeAllRenditions = (service: AssetService): Promise<void> =>
  service.withManifestLock(async (manifest) => {
    for (const entry of listRenditions(manifest)) {
      const path = service.getPath(resolveAssetRelPath(entry))
      await service
        .getStorageBackend()
        .deleteFile(path)
        .catch(() => {})
      delete manifest.assets[entry.hash]
    }
    for (const entry of Object.values(manifest.assets)) delete entry.renditions
    await service.saveManifest(manifest)
  })
