import { isSafePath } from '../projectFolder/assets/libraryAssets.ts'
import { packRelativePath } from './packAddresses.ts'
import { backendBase, getValidBearerToken } from '../account/index.ts'
import { accountTimeLimit, bearerHeader, firstText, readRecord } from '../account/jsonAnswers.ts'
import { toSafeName } from '../projectFolder/fileNames.ts'
import { packFolderPath } from './packFolder.ts'
import { fetchPackJson, noConnectionText, type DownloadListing } from './remotePack.ts'

/** A signed address for one bundle; it lasts a short while. */
async function requestPackDownloadLink(bundleAddress: string, slug: string): Promise<string> {
  const token = await getValidBearerToken()
  if (!token) throw new Error('Sign in to Vantry to download packs.')
  const listed = new URL(bundleAddress, backendBase()).searchParams
  const query = new URLSearchParams(
    ['formats', 'propresenter'].flatMap((name) => (listed.get(name) ? [[name, listed.get(name)!]] : [])),
  )
  const address = `${backendBase()}/api/download/${encodeURIComponent(slug)}${query.size ? `?${query}` : ''}`
  const response = await fetch(address, { headers: bearerHeader(token), signal: accountTimeLimit() }).catch(() => null)
  if (!response) throw new Error(noConnectionText)
  if (response.status === 401) throw new Error('Your Vantry session has expired. Sign in again to download packs.')
  const { url, error } = await readRecord(response)
  if (!response.ok) throw new Error(firstText(error) ?? `Could not start the download (${response.status}).`)
  const link = firstText(url)
  if (!link) throw new Error('Could not start the download — no link was returned.')
  return link
}

/** Where the pack's own files expect that format's exports. */
function variantFolderOf(slug: string, variant: string, { downloads = {} }: DownloadListing): string {
  const [, files = {}] = Object.entries(downloads).find(([name]) => name.toLowerCase() === variant.toLowerCase()) ?? []
  const [path] = Object.values(files).map(({ url }) => typeof url === 'string' && packRelativePath(slug, url))
  return isSafePath(path) && path.includes('/') ? path.slice(0, path.lastIndexOf('/')) : `bundles/${variant}`
}

interface BundleOptions {
  /** From 0 to 1. */
  onProgress?: (share: number) => void
  signal?: AbortSignal
}

/** The host fetches each archive and unpacks it in the pack's folder. Answers the sum of their listed sizes. */
export async function fetchPackBundles(
  slug: string,
  variants: readonly string[],
  { onProgress, signal }: BundleOptions,
): Promise<number> {
  const listing = await fetchPackJson<DownloadListing>(slug, 'downloads.json', signal)
  if (!listing) throw new Error(`downloads.json missing for ${slug}: 404`)
  const listed = new Map(Object.entries(listing.bundles ?? {}).map(([name, bundle]) => [name.toLowerCase(), bundle]))
  const bundles = variants.flatMap((variant) => {
    const bundle = listed.get(variant.toLowerCase())
    return bundle ? [{ ...bundle, name: toSafeName(variant, 'bundle') }] : []
  })
  if (!bundles.length) throw new Error('No files to download for the selected variants.')
  const download = globalThis.desktopAPI?.download
  if (!download) throw new Error('Content downloads require the desktop app')
  const [folder, taskId] = [await packFolderPath(slug), `download-${slug}-${Date.now()}`]
  let done = 0
  const stopListening = download.onProgress((event) => {
    if (event.taskId === taskId) onProgress?.((done + event.overallProgress) / bundles.length)
  })
  const cancel = () => void download.cancel(taskId)
  signal?.addEventListener('abort', cancel)
  try {
    for (const { url, name } of bundles) {
      const destPath = `${folder}/${variantFolderOf(slug, name, listing)}/${toSafeName(slug, 'pack')}_${name}.zip`
      const link = await requestPackDownloadLink(url, slug)
      signal?.throwIfAborted()
      await download.start({ taskId, files: [{ url: link, destPath }] }).finally(() => signal?.throwIfAborted())
      done++
    }
  } finally {
    stopListening()
    signal?.removeEventListener('abort', cancel)
  }
  onProgress?.(1)
  return bundles.reduce((sum, { size }) => sum + (size ?? 0), 0)
}
