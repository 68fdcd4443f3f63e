import type { Size } from '../../../layers/mask.ts'
import { toastService } from '../../app/toastService.ts'
import { assetKeyFromDigest, hashData } from '../contentDigest.ts'
import type { AssetService, ImportDescription } from './AssetService.ts'
import { assetPorts } from './assetPorts.ts'
import type { AssetImportResult, AssetOrigin, AssetProvenance } from './assetRecords.ts'
import { decodeName } from './assetSources.ts'
import { convertUnsupportedImage, imageConversionErrorMessage } from './convertImage.ts'
import { measurePicture, measureVideoFile } from './mediaPictures.ts'
import { extensionFor, formatToConvert, getExtensionFromMimeType, getMimeTypeFromFilename } from './mediaTypes.ts'

interface Extra {
  provenance?: AssetProvenance
  origin?: AssetOrigin
}

async function convertIfNeeded(file: File): Promise<File> {
  const result = await convertUnsupportedImage(file)
  if (!('error' in result)) return result.file
  toastService.warning(imageConversionErrorMessage(file.name, result.error))
  throw new Error(`Couldn't decode "${file.name}": ${result.error}`)
}

async function measure(file: File): Promise<{ dimensions?: Size; duration?: number }> {
  if (file.type.startsWith('image/')) return { dimensions: await measurePicture(file) }
  return file.type.startsWith('video/') ? measureVideoFile(file) : {}
}

/** Stores bytes that the page already holds. */
export async function importBytes(
  service: AssetService,
  bytes: Uint8Array<ArrayBuffer>,
  facts: Omit<ImportDescription, 'hash' | 'fileSize' | 'write'>,
): Promise<AssetImportResult> {
  return service.commitImport({
    ...facts,
    hash: await hashData(bytes),
    fileSize: bytes.byteLength,
    write: (relPath) => service.getStorageBackend().writeFile(service.getPath(relPath), bytes),
  })
}

export async function importAsset(service: AssetService, source: File, given: Extra): Promise<AssetImportResult> {
  const sourceFormat = formatToConvert(source.name)
  const file = await convertIfNeeded(source)
  const extra = { ...given, ...(sourceFormat && { sourceFormat }) }
  return importBytes(service, new Uint8Array(await file.arrayBuffer()), {
    originalName: file.name,
    mimeType: file.type || getMimeTypeFromFilename(file.name),
    extension: extensionFor(file.name, file.type),
    measure: () => measure(file),
    extra: Object.fromEntries(Object.entries(extra).filter(([, value]) => value !== undefined)),
  })
}

async function probe(path: string, type: string): Promise<{ dimensions?: Size; duration?: number }> {
  if (!type.startsWith('video/')) return {}
  try {
    const { width, height, duration } = await assetPorts.probeVideo(path)
    return { ...(width && height && { dimensions: { width, height } }), ...(duration !== undefined && { duration }) }
  } catch {
    return {}
  }
}

/** The bytes of large videos never pass through the page: the host reads and copies them. */
export async function importFileFromPath(
  service: AssetService,
  path: string,
  file: { name: string; type: string },
  provenance?: AssetProvenance,
): Promise<AssetImportResult | null> {
  const host = globalThis.desktopAPI?.fs
  const backend = service.getStorageBackend()
  if (!host?.sha256File || !host.copyFile || !backend.getAbsolutePath) return null
  const digest = await host.sha256File(path).catch(() => null)
  if (!digest) return null
  const absolutePathOf = (relPath: string) => {
    const target = backend.getAbsolutePath!(service.getPath(relPath))
    if (!target) throw new Error(`No on-disk path for ${relPath}`)
    return target
  }
  const mimeType = file.type || getMimeTypeFromFilename(file.name)
  return service.commitImport({
    hash: assetKeyFromDigest(digest.hex),
    originalName: file.name,
    mimeType,
    fileSize: digest.size,
    extension: extensionFor(file.name, file.type),
    // The copy: the host may not look at every place from which a file can be dropped.
    measure: (relPath) => probe(absolutePathOf(relPath), mimeType),
    write: (relPath) => host.copyFile(path, absolutePathOf(relPath)),
    ...(provenance && { extra: { provenance } }),
  })
}

export async function importVideoFile(
  service: AssetService,
  path: string,
  video: { name: string; sizeBytes: number; mimeType: string; probe: Size & { duration: number } },
): Promise<{ hash: string; extension: string; isDuplicate: boolean }> {
  const bytes = await globalThis.desktopAPI?.fs?.readFile(path)
  if (!bytes) throw new Error(`Failed to read file: ${path}`)
  const { width, height, duration } = video.probe
  const { hash, extension, isDuplicate } = await importBytes(service, new Uint8Array(bytes), {
    originalName: video.name,
    mimeType: video.mimeType,
    extension: extensionFor(video.name, video.mimeType),
    measure: async () => ({ dimensions: { width, height }, duration }),
    extra: { compressed: false },
  })
  return { hash, extension, isDuplicate }
}

export async function importFromUrl(service: AssetService, url: string, name?: string, origin?: AssetOrigin) {
  const answer = await fetch(url)
  if (!answer.ok) throw new Error(`Failed to fetch asset from URL: ${url}`)
  const lastSegment = decodeName(
    url
      .replace(/[?#].*$/, '')
      .split('/')
      .pop() ?? '',
  )
  return service.importBlob(await answer.blob(), name || lastSegment || 'asset', undefined, origin)
}

export async function importFromDataUrl(service: AssetService, dataUrl: string, name?: string) {
  const parts = /^data:([^;,]*)((?:;[^;,]*)*),(.*)$/s.exec(dataUrl)
  if (!parts) throw new Error('Invalid data URL format')
  const [, type, parameters, payload] = parts as unknown as [string, string, string, string]
  const mimeType = type || 'application/octet-stream'
  const data = parameters.endsWith(';base64')
    ? Uint8Array.from(atob(payload), (character) => character.charCodeAt(0))
    : decodeURIComponent(payload)
  return service.importBlob(new Blob([data], { type: mimeType }), name || `asset.${getExtensionFromMimeType(mimeType)}`)
}
