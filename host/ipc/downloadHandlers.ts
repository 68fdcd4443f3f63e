import { createWriteStream } from 'node:fs'
import { mkdir, rm, unlink } from 'node:fs/promises'
import { dirname } from 'node:path'
import { pipeline } from 'node:stream/promises'
import type { ContentDownloadRequest } from '../../bridge/areas/files.ts'
import { desktopApi } from '../../bridge/contract.ts'
import { unzip } from '../archive/unzip.ts'
import type { Host } from '../host.ts'
import { findMakerServices } from '../makerServices.ts'
import type { FetchAddress } from '../net/readBody.ts'
import { isDestPathSafe } from '../pathContainment.ts'
import { sendIfAlive } from './router.ts'

type ContentFile = ContentDownloadRequest['files'][number]
type Report = (fileBytes: number, fileTotalBytes: number, isDone?: boolean) => void

/** For messages, which people see and reports carry: whoever has what follows the "?" can fetch the pack too. */
const withoutSignature = (url: unknown) => String(url).replace(/\?.*/s, '')

async function download({ url, destPath }: ContentFile, fetchAddress: FetchAddress, report: Report): Promise<void> {
  await mkdir(dirname(destPath), { recursive: true })
  const response = await fetchAddress(url)
  if (!response.ok)
    throw new Error(`Download failed: ${response.status} ${response.statusText} for ${withoutSignature(url)}`)
  if (!response.body) throw new Error(`No response body for ${withoutSignature(url)}`)
  const totalBytes = Number(response.headers.get('content-length')) || 0
  let fileBytes = 0
  const counted = async function* (pieces: AsyncIterable<Uint8Array>) {
    for await (const piece of pieces) {
      yield piece
      fileBytes += piece.length
      report(fileBytes, totalBytes)
    }
  }
  await pipeline(response.body, counted, createWriteStream(destPath)).catch(async (error: unknown) => {
    await rm(destPath, { force: true })
    throw error
  })
  // Also one that is damaged, or has no room to unpack: the next try fetches it anew.
  if (destPath.endsWith('.zip'))
    await unzip(destPath, dirname(destPath), (name) =>
      console.warn('[download:start] skipped zip entry escaping the extract dir:', name),
    ).finally(() => unlink(destPath))
  report(totalBytes, totalBytes, true)
}

type DownloadHost = Pick<Host, 'router' | 'files'>
interface DownloadOptions {
  fetchAddress?: FetchAddress
  prefixes?: string[]
}

/** Content packs from the maker's servers, straight to the disk. */
export function registerDownloadHandlers(host: DownloadHost, options: DownloadOptions = {}): void {
  const { fetchAddress = fetch, prefixes = findMakerServices().contentPrefixes } = options
  const { documents } = host.files.systemFolders
  const isAllowedDownloadUrl = (url: unknown) => prefixes.some((prefix) => String(url).startsWith(prefix))
  const running = new Map<string, AbortController>()

  host.router.handle(desktopApi.download.cancel, (_from, taskId) => running.get(taskId)?.abort())
  host.router.handle(desktopApi.download.start, async ({ win }, { taskId, files }) => {
    for (const { url, destPath } of files) {
      if (!isAllowedDownloadUrl(url)) throw new Error(`Download URL not allowed: ${withoutSignature(url)}`)
      if (!isDestPathSafe(destPath, documents)) throw new Error(`Download destination not allowed: ${destPath}`)
    }
    const { signal } = running.set(taskId, new AbortController()).get(taskId)!
    const fetchUntilEnded: FetchAddress = (address) => fetchAddress(address, { signal })
    try {
      for (const [fileIndex, file] of files.entries()) {
        const fileName = file.destPath.slice(file.destPath.lastIndexOf('/') + 1)
        await download(file, fetchUntilEnded, (fileBytes, fileTotalBytes, isDone = false) => {
          // A service that doesn't say how much will come leaves the share of this file at nothing until it is there.
          const share = isDone ? 1 : fileTotalBytes && Math.min(fileBytes / fileTotalBytes, 1)
          const overallProgress = (fileIndex + share) / files.length
          const progress = { taskId, fileIndex, fileName, fileBytes, fileTotalBytes, overallProgress }
          sendIfAlive(win, desktopApi.download.onProgress, progress)
        })
      }
    } finally {
      running.delete(taskId)
    }
    return { success: true as const, fileCount: files.length }
  })
}
