import { getExtensionFromMimeType } from '../../projectFolder/assets/mediaTypes.ts'
import { hashData } from '../../projectFolder/contentDigest.ts'
import { foldName, toSafeName } from '../../projectFolder/fileNames.ts'
import { packFiles } from '../../projectFolder/packages/archive.ts'
import { toDataUrl } from '../../projectFolder/storage/dataUrl.ts'
import type { MediaAddress } from './buildInput.ts'

/**
 * Puts a picture where the presentation will find it. `name` is that of the file, or the words to make one from: then the
 * same picture is stored once, however many slides show it, and no other picture gets its name.
 */
export type MediaStore = (picture: Blob, name: { exactly: string } | string[]) => Promise<MediaAddress>
type Put = (picture: Blob, baseName: string) => Promise<MediaAddress>

export const bytesOf = async (blob: Blob): Promise<Uint8Array<ArrayBuffer>> => new Uint8Array(await blob.arrayBuffer())
export const proFileOf = (bytes: Uint8Array<ArrayBuffer>): Blob =>
  new Blob([bytes], { type: 'application/octet-stream' })

function storeThrough(put: Put): MediaStore {
  const stored = new Map<string, MediaAddress>()
  return async (picture, name) => {
    if ('exactly' in name) return put(picture, name.exactly)
    const hash = await hashData(await picture.arrayBuffer())
    const words = toSafeName(name.map((word) => Array.from(word).slice(0, 24).join('')).join('_'), 'Slide')
    if (!stored.has(hash)) stored.set(hash, await put(picture, `${words}_${hash.slice(0, 12)}`))
    return stored.get(hash)!
  }
}

/** `files`: what the bundle holds already. Pictures lie beside the presentation, whose paths start there. */
export function createBundle(files: Record<string, Uint8Array> = {}) {
  let count = 0
  const put: Put = async (picture, baseName) => {
    const extension = getExtensionFromMimeType(picture.type)
    const isTaken = Object.keys(files).some((name) => foldName(name) === foldName(`${baseName}.${extension}`))
    const bundlePath = `${baseName}${isTaken ? `_${count}` : ''}.${extension}`
    count++
    files[bundlePath] = await bytesOf(picture)
    return { bundlePath }
  }
  const pack = (entryName: string, presentation: Uint8Array) => packFiles({ ...files, [entryName]: presentation })
  return { store: storeThrough(put), pack }
}

const mediaFolder = 'ProPresenter/Media/Assets'

/** The name holds the picture's hash: a file of that name is that picture, and stays untouched. */
const storeInMediaFolder: Put = async (picture, baseName) => {
  const host = globalThis.desktopAPI!
  const documentsRelativePath = `${mediaFolder}/${baseName}.${getExtensionFromMimeType(picture.type)}`
  const absolutePath = `${await host.getDocumentsPath()}/${documentsRelativePath}`
  const isThere = await host.proPresenter.pathExists(absolutePath)
  if (!isThere) await host.proPresenter.writeFile(absolutePath, await bytesOf(picture))
  return { absolutePath, documentsRelativePath }
}

const storeInPresentation: Put = async (picture) => {
  console.warn(
    '[designExporter] .pro export carries rendered slide backgrounds; ProPresenter cannot resolve embedded data: URIs, so these slides will render black. Export as .probundle instead.',
  )
  return { dataUrl: toDataUrl(await bytesOf(picture), picture.type) }
}

/** For a `.pro` that is no bundle. */
export const storeBesideLibrary = (): MediaStore =>
  storeThrough(globalThis.desktopAPI?.proPresenter ? storeInMediaFolder : storeInPresentation)
