import { inParallel } from '../app/inParallel.ts'
import { isSafePath } from '../projectFolder/assets/libraryAssets.ts'
import type { PackFolder } from './packFolder.ts'
import { fetchPackFile, type PackFileRef } from './remotePack.ts'

export type SyncPhase = 'metadata' | 'assets' | 'slides' | 'previews' | 'exports' | 'propresenter' | 'final'
export interface SyncCounts {
  /** Stays below the total where the pack lacks files that it might have. */
  filesDownloaded: number
  filesTotal: number
  bytesDownloaded: number
}
export interface SyncProgress extends SyncCounts {
  phase: SyncPhase | 'complete'
  currentFile?: string
}
export interface MirrorOptions {
  signal?: AbortSignal
  onProgress?: (progress: SyncProgress) => void
  /** Also fetches what is there already. */
  force?: boolean
}
/** One bar of progress over several lists. */
export interface MirrorRun extends MirrorOptions {
  slug: string
  folder: PackFolder
  counts: SyncCounts
}

const PACK_FETCH_CONCURRENCY = 4

export const countsFor = (...lists: (readonly PackFileRef[])[]): SyncCounts => ({
  filesDownloaded: 0,
  filesTotal: lists.flat().length,
  bytesDownloaded: 0,
})

const isThere = async (folder: PackFolder, { relPath, expectedSize }: PackFileRef) =>
  expectedSize ? (await folder.sizeOf?.(relPath)) === expectedSize : folder.storage.fileExists(relPath)

/** Each file arrives whole or not at all; what has come stays, and a later run skips it. */
export function mirrorPackFiles(run: MirrorRun, phase: SyncPhase, files: readonly PackFileRef[]): Promise<void> {
  const { slug, folder, counts, signal = null, force, onProgress } = run
  return inParallel(files, PACK_FETCH_CONCURRENCY, async (file) => {
    signal?.throwIfAborted()
    const { relPath } = file
    if (!isSafePath(relPath)) return console.warn(`[librarySync] skipped a file that leads out of "${slug}":`, relPath)
    const report = () => onProgress?.({ phase, ...counts, currentFile: relPath })
    if (force || !(await isThere(folder, file))) {
      report()
      const response = await fetchPackFile(slug, relPath, { signal, cache: force ? 'no-cache' : 'default' })
      if (!response) return
      const bytes = await response.arrayBuffer()
      await folder.storage.writeFile(relPath, bytes)
      counts.bytesDownloaded += bytes.byteLength
    }
    counts.filesDownloaded++
    report()
  })
}
