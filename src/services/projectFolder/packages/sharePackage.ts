import { collectAssetPaints } from '../../../model/mediaSpots.ts'
import type { MediaSource } from '../../../fills/fill.ts'
import { hashData } from '../contentDigest.ts'
import { fileNameForName } from '../fileNames.ts'
import { resolveAssetRelPath, type AssetEntry } from '../assets/assetRecords.ts'
import { generateUuid } from '../../../model/ids.ts'
import type { HeskFile } from '../../../model/records.ts'
import { packFiles } from './archive.ts'
import { stripShareOnlyFields } from './shareFields.ts'

export interface SharePackageInput {
  file: HeskFile
  readAsset: (media: MediaSource) => Promise<{ bytes: Uint8Array; ext: string; mimeType?: string } | null | undefined>
  fonts: { binaryHash: string; ext: string; bytes: Uint8Array }[]
  preview?: Blob | null
}

/** Differs from the table of project media: players elsewhere go by these types. */
export const shareMimeByExtension: Record<string, string> = {
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  png: 'image/png',
  gif: 'image/gif',
  webp: 'image/webp',
  svg: 'image/svg+xml',
  bmp: 'image/bmp',
  tiff: 'image/tiff',
  mp4: 'video/mp4',
  webm: 'video/webm',
  mov: 'video/quicktime',
  mp3: 'audio/mpeg',
  wav: 'audio/wav',
  ogg: 'audio/ogg',
  pdf: 'application/pdf',
  ttf: 'font/ttf',
  otf: 'font/otf',
  woff: 'font/woff',
  woff2: 'font/woff2',
}
const json = (value: unknown) => new TextEncoder().encode(JSON.stringify(value))

const pointsAtMedia = ({ src, assetHash, assetRef }: MediaSource) =>
  Boolean(src || assetHash || (assetRef && ('library' in assetRef || ('swatchId' in assetRef && assetRef.swatchId))))

/** Puts every medium of the file into the package, once, and points the file at it. Changes the file in place. */
async function embedShareAssets(
  file: HeskFile,
  readAsset: SharePackageInput['readAsset'],
  entries: Record<string, Uint8Array>,
) {
  const assets: Record<string, Partial<AssetEntry>> = {}
  const layers = (file.slides ?? []).flatMap((slide) => Object.values(slide.variants).flatMap((one) => one.layers))
  for (const media of layers.flatMap((layer) => collectAssetPaints(layer)).filter(pointsAtMedia)) {
    const found = await readAsset(media)
    delete media.assetRef
    if (!found) {
      delete (media as Partial<MediaSource>).src
      delete media.assetHash
      continue
    }
    const { bytes, ext } = found
    const hash = await hashData(new Uint8Array(bytes))
    const path = resolveAssetRelPath({ originalName: `${hash}.${ext}` })
    Object.assign(media, { assetHash: hash, src: `../${path}` })
    if (assets[hash]) continue
    const mimeType = found.mimeType ?? shareMimeByExtension[ext.toLowerCase()] ?? 'application/octet-stream'
    const importedAt = new Date().toISOString()
    assets[hash] = { hash, originalName: `${hash}.${ext}`, mimeType, fileSize: bytes.length, importedAt }
    entries[path] = bytes
  }
  return assets
}

/** Packs one file with all that it needs into a project of its own. */
export async function buildStandaloneSharePackage(input: SharePackageInput): Promise<Blob> {
  const file = JSON.parse(JSON.stringify(input.file)) as HeskFile
  const entries: Record<string, Uint8Array> = {}
  const assets = await embedShareAssets(file, input.readAsset, entries)
  const filename = fileNameForName(file.name || file.id)
  const now = new Date().toISOString()
  entries[`files/${filename}`] = stripShareOnlyFields(filename, json(file))
  entries['project.hesk'] = json({
    heskVersion: 1,
    id: generateUuid(),
    name: file.name,
    type: 'project',
    createdAt: now,
    updatedAt: now,
    files: [{ filename, type: file.type, order: 0, id: file.id }],
  })
  entries['assets/manifest.json'] = json({ assets })
  for (const { binaryHash, ext, bytes } of input.fonts) entries[`fonts/${binaryHash}.${ext}`] = bytes
  const { preview } = input
  if (preview) {
    const name = fileNameForName(file.name).replace(/\.hesk$/, '.webp')
    entries[`previews/${name}`] = new Uint8Array(await preview.arrayBuffer())
  }
  return packFiles(entries)
}
