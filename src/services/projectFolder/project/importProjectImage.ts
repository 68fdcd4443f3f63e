import type { AssetService } from '../assets/AssetService.ts'
import { storedAssetSource } from '../assets/assetRecords.ts'
import type { AssetResolver } from '../assets/assetResolver.ts'
import { importBytes } from '../assets/imports.ts'
import { measurePicture } from '../assets/mediaPictures.ts'

export interface ImportedImage {
  url: string
  assetHash: string
}

// oxlint-disable-next-line no-control-regex -- Windows refuses them in names
const forbidden = /[<>:"/\\|?*\u0000-\u001f]/g

function storedNameFor(blob: Blob, name: string | undefined): { name: string; extension: string } {
  const subtype = (blob.type || 'image/png').split('/')[1]?.split(/[;+]/)[0] || 'png'
  const extension = subtype === 'jpeg' ? 'jpg' : subtype
  const picked = (blob as Partial<File>).name?.replace(/\.[^.]*$/, '')
  const base = (name || picked || 'image').replace(forbidden, '').trim().replace(/\s+/g, '-').slice(0, 100)
  return { name: base.endsWith(`.${extension}`) ? base : `${base || 'image'}.${extension}`, extension }
}

/** Stores a picture once per content. Null when it can't be stored or shown. */
export async function importProjectImage(
  assets: AssetService,
  resolver: AssetResolver,
  blob: Blob,
  name?: string,
): Promise<ImportedImage | null> {
  try {
    const stored = storedNameFor(blob, name)
    const { hash } = await importBytes(assets, new Uint8Array(await blob.arrayBuffer()), {
      originalName: stored.name,
      extension: stored.extension,
      mimeType: blob.type || 'application/octet-stream',
      measure: async () => ({ dimensions: await measurePicture(blob) }),
    })
    const entry = await assets.getAssetEntry(hash)
    const url = entry && (await resolver.resolve(storedAssetSource(entry)))
    return url ? { url, assetHash: hash } : null
  } catch (error) {
    console.error('[ProjectFileService] importImageFile failed:', error)
    return null
  }
}
