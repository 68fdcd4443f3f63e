import { foldName } from '../fileNames.ts'
import { normalizeStoragePath } from '../storage/storageBackend.ts'

const elsewhere = /^(https?|data|blob|hesk-asset):/i

/** Whether a page can load it as it stands. */
export const isLoadableSource = (source: string | null | undefined): boolean => elsewhere.test(source ?? '')
/** Missing, or a path of the project: it has to be made from the medium's key. */
export const needsRebuild = (source: string | null | undefined): boolean => !isLoadableSource(source)
export const isHostMediaUrl = (source: string | null | undefined): boolean => /^hesk-asset:/i.test(source ?? '')
export const isInMemorySource = (source: string | null | undefined): boolean => /^(blob|data):/i.test(source ?? '')

export function toDataUrl(bytes: Uint8Array, type: string): string {
  let text = ''
  for (let at = 0; at < bytes.length; at += 0x8000) text += String.fromCharCode(...bytes.subarray(at, at + 0x8000))
  return `data:${type};base64,${btoa(text)}`
}

export function decodeName(name: string): string {
  try {
    return decodeURIComponent(name)
  } catch {
    return name
  }
}

/** The name after "assets/" in a path of the project, as it is written there; null for every address. */
export const storedNameInSource = (source: string): string | null =>
  elsewhere.test(source) ? null : (/(?:^|[\\/])assets[\\/](.+)$/.exec(source)?.[1] ?? null)

/** The file behind an address of the host's media scheme. */
export const pathOfHostMediaUrl = (url: string): string =>
  decodeName(url.replace(/^hesk-asset:\/\/[^/]*/i, '').replace(/[?#].*$/, '')).replace(/^\/(?=[a-z]:)/i, '')

/**
 * The stored file that a source names, be it a path of the project or the host's address of it. With a project given,
 * an address of another project's file names nothing: two projects can hold different files of one name.
 */
export function assetPathFromSrc(source: string | null | undefined, projectPath?: string | null): string | null {
  if (!source) return null
  if (!isHostMediaUrl(source)) return storedNameInSource(source)
  const path = normalizeStoragePath(pathOfHostMediaUrl(source))
  if (!projectPath) return /^.*\/assets\/(.+)$/.exec(path)?.[1] ?? null
  const folder = `${normalizeStoragePath(projectPath)}/assets/`
  return foldName(path).startsWith(foldName(folder)) ? path.slice(folder.length) : null
}

type AssetBlobReader = (assetPath: string) => Promise<Uint8Array | null>
let reader: Promise<AssetBlobReader> | null = null
const findReader = async () =>
  globalThis.desktopAPI?.asset?.readAsBlob ??
  (await import('../storage/webProjectApi.ts')).createWebProjectApi().asset.readAsBlob
/** Reads the bytes of a medium, with or without the host; decided once for the page. */
export const getAssetBlobReader = (): Promise<AssetBlobReader> => (reader ??= findReader())
