import type { AssetManifest } from '../projectFolder/assets/assetRecords.ts'
import { isRecord } from '../../model/equality.ts'
import type { ProjectManifest } from '../../model/records.ts'
import { completeManifest } from '../projectFolder/project/openManifest.ts'
import { ProjectPaths } from '../projectFolder/project/projectLayout.ts'
import { packFileAddress, packRelativePath } from './packAddresses.ts'

export interface PackFileRef {
  relPath: string
  expectedSize?: number | undefined
}
export interface PackPreviewSlide {
  number?: number
  title?: string
  notext?: string
  hero?: string
}
/** `previews/manifest.json`; its names lie below `previews/`. */
export interface PackPreviews {
  /** "motions" for a pack of clips. */
  type?: string
  formats?: Record<string, { dimensions?: { width: number; height: number }; slides?: PackPreviewSlide[] }>
  featuredImages?: { primary?: string; byFormat?: Record<string, string> }
  thumbs?: string[]
  videos?: string[]
}
export interface ListedDownload {
  url: string
  size?: number
  label?: string
}
/** `downloads.json`, as far as a downloader reads it. */
export interface DownloadListing {
  downloads?: Record<string, Record<string, ListedDownload>>
  bundles?: Record<string, ListedDownload>
  propresenter?: { files?: ListedDownload[] }
  psd?: { files?: ListedDownload[] }
}
export interface RemotePack {
  slug: string
  manifest: ProjectManifest
  previews: PackPreviews | null
  listing: DownloadListing | null
  assets: AssetManifest | null
}

export const noConnectionText = 'Could not reach Vantry to start the download. Check your connection and try again.'
const recordTimeLimitMs = 30_000

/** Null for a file that the pack lacks; its storage says 403 for those too. */
export async function fetchPackFile(slug: string, relPath: string, request: RequestInit): Promise<Response | null> {
  const address = packFileAddress(slug, relPath)
  const response = await fetch(address, request).catch((error: unknown) => {
    throw error instanceof Error && error.name === 'AbortError' ? error : new Error(noConnectionText, { cause: error })
  })
  if (response.ok) return response
  await response.body?.cancel()
  if (response.status === 404 || response.status === 403) return null
  throw new Error(`Fetch ${address} failed: ${response.status}`)
}

/** Fails when the server does: a pack whose list of media was out of reach would count as whole without them. */
export async function fetchPackJson<Content>(
  slug: string,
  relPath: string,
  signal?: AbortSignal,
): Promise<Content | null> {
  const limit = AbortSignal.timeout(recordTimeLimitMs)
  const request = { cache: 'no-cache', signal: signal ? AbortSignal.any([signal, limit]) : limit } as const
  const text = await (await fetchPackFile(slug, relPath, request))?.text()
  try {
    const content: unknown = JSON.parse(text ?? 'null')
    return isRecord(content) ? (content as Content) : null
  } catch {
    console.info(`[librarySync] ${relPath} of "${slug}" is no JSON and is left out`)
    return null
  }
}

/** What says which files a published pack has. */
export async function readRemotePack(slug: string, signal?: AbortSignal): Promise<RemotePack> {
  const read = async <Content>(path: string, olderPath?: string) =>
    (await fetchPackJson<Content>(slug, path, signal)) ??
    (olderPath ? fetchPackJson<Content>(slug, olderPath, signal) : null)
  const [manifest, previews, listing, assets] = await Promise.all([
    read<ProjectManifest>(ProjectPaths.PROJECT_HESK, 'project.json'),
    read<PackPreviews>('previews/manifest.json'),
    read<DownloadListing>('downloads.json'),
    read<AssetManifest>(ProjectPaths.ASSET_MANIFEST, ProjectPaths.LEGACY_ASSET_MANIFEST),
  ])
  if (!manifest) throw new Error(`Pack "${slug}" has no project manifest on the server.`)
  if (typeof manifest.id !== 'string' || !manifest.id) throw new Error(`Pack "${slug}" manifest has no id.`)
  return { slug, manifest: completeManifest(manifest, slug), previews, listing, assets }
}

/** Each path once. */
export const refsTo = (paths: readonly (string | undefined)[]): PackFileRef[] =>
  [...new Set(paths)].flatMap((relPath) => (relPath ? [{ relPath }] : []))

/** Pictures first: they are what a list waits for. */
export function listPreviewFiles(previews: PackPreviews | null): PackFileRef[] {
  const { formats = {}, featuredImages, thumbs = [], videos = [] } = previews ?? {}
  const slides = Object.values(formats).flatMap((format) => format.slides ?? [])
  const names = [
    ...slides.flatMap(({ title, notext, hero }) => [title, notext, hero]),
    featuredImages?.primary,
    ...Object.values(featuredImages?.byFormat ?? {}),
    ...thumbs,
    ...videos,
  ]
  return refsTo(names.map((name) => name && previewPath(name)))
}
/** Pictures that a person chose as featured are named from the project's folder. */
export const previewPath = (name: string): string => (name.startsWith('previews/') ? name : `previews/${name}`)

export function splitDownloadListing(slug: string, listing: DownloadListing | null) {
  const refs = (entries: ListedDownload[] = []) =>
    entries.flatMap(({ url, size }): PackFileRef[] => {
      const relPath = typeof url === 'string' && packRelativePath(slug, url)
      return relPath ? [{ relPath, expectedSize: size || undefined }] : []
    })
  return {
    exportFiles: refs(Object.values(listing?.downloads ?? {}).flatMap((format) => Object.values(format))),
    propresenterFiles: refs(listing?.propresenter?.files),
    psdFiles: refs(listing?.psd?.files),
  }
}
