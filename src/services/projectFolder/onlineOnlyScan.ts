import { isJunkName } from './junkNames.ts'

export interface OnlineOnlyResult {
  total: number
  onlineOnly: number
  bytesToFetch: number
  capped: boolean
}
export interface ScanFs {
  /** Rejects when the folder can't be listed. */
  list(path: string): Promise<{ name: string; isDirectory: boolean }[]>
  /** Metadata only: reading content would start a download. An error code, or null when nothing is known. */
  stat(path: string): Promise<{ size: number; blocks?: number } | { code: string } | null>
}

export const DEFAULT_ONLINE_ONLY_SCAN_CAP = 5000
export const EMPTY_SCAN: OnlineOnlyResult = { total: 0, onlineOnly: 0, bytesToFetch: 0, capped: false }
const placeholderCodes = ['EDEADLK', 'ENOTSUP', 'EIO']
/** Smaller files can live inside the folder's own record and have no blocks at all. */
const SMALL_FILE_BYTES = 65_536

async function tally(fs: ScanFs, path: string, result: OnlineOnlyResult): Promise<void> {
  result.total++
  const entry = await fs.stat(path)
  if (!entry) return
  if ('code' in entry) {
    if (placeholderCodes.includes(entry.code)) result.onlineOnly++
    return
  }
  const { size, blocks } = entry
  if (size <= SMALL_FILE_BYTES || blocks === undefined || blocks * 512 >= size / 2) return
  result.onlineOnly++
  result.bytesToFetch += size
}

interface Walk {
  fs: ScanFs
  cap: number
  result: OnlineOnlyResult
}

async function walkDir(walk: Walk, folder: string, options: { heskOnly: boolean; deep: boolean }): Promise<void> {
  const { fs, cap, result } = walk
  if (result.capped) return
  for (const { name, isDirectory } of await fs.list(folder).catch(() => [])) {
    if (isJunkName(name)) continue
    if (result.total >= cap) {
      result.capped = true
      return
    }
    const path = `${folder}/${name}`
    if (isDirectory) {
      if (options.deep) await walkDir(walk, path, options)
      if (result.capped) return
    } else if (!options.heskOnly || name.endsWith('.hesk')) await tally(fs, path, result)
  }
}

/** How much of a project a cloud client would still have to fetch. */
export async function scanOnlineOnly(
  fs: ScanFs,
  projectPath: string,
  cap = DEFAULT_ONLINE_ONLY_SCAN_CAP,
): Promise<OnlineOnlyResult> {
  const walk: Walk = { fs, cap, result: { ...EMPTY_SCAN } }
  await walkDir(walk, projectPath, { heskOnly: true, deep: false })
  await walkDir(walk, `${projectPath}/files`, { heskOnly: true, deep: true })
  await walkDir(walk, `${projectPath}/assets`, { heskOnly: false, deep: true })
  await walkDir(walk, `${projectPath}/previews`, { heskOnly: false, deep: true })
  return walk.result
}
