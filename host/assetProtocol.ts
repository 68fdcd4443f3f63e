import { open, realpath, stat } from 'node:fs/promises'
import { extname } from 'node:path'
import type { Host } from './host.ts'
import { isPathUnderRoot, isServableAssetPath, normalizeAssetPath } from './pathContainment.ts'
import { linksOutOfProject } from './projectLinks.ts'
import type { AddressAnswer, AddressRequest } from './shell/shell.ts'

const contentTypes: Record<string, string> = {
  '.mp4': 'video/mp4',
  '.m4v': 'video/mp4',
  '.mov': 'video/quicktime',
  '.webm': 'video/webm',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.m4a': 'audio/mp4',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.jfif': 'image/jpeg',
  '.jpe': 'image/jpeg',
  '.png': 'image/png',
  '.webp': 'image/webp',
  '.gif': 'image/gif',
  '.avif': 'image/avif',
  '.bmp': 'image/bmp',
  '.mkv': 'video/x-matroska',
  '.svg': 'image/svg+xml',
}
const CHUNK_BYTES = 512 * 1024

export type ByteRange = { start: number; end: number }

/** Null: serve the whole file. */
export function parseRange(header: string | undefined, size: number): ByteRange | 'unsatisfiable' | null {
  const parts = /^bytes=(\d*)-(\d*)$/.exec(header?.trim() ?? '')
  if (!parts || (!parts[1] && !parts[2])) return null
  const [first, last] = [parts[1]!, parts[2]!]
  if (!first) {
    const length = Number(last)
    return length && size ? { start: Math.max(0, size - length), end: size - 1 } : 'unsatisfiable'
  }
  const start = Number(first)
  const end = last ? Math.min(Number(last), size - 1) : size - 1
  return start >= size || start > end ? 'unsatisfiable' : { start, end }
}

/** Opens the file with the first pull, so that an answer nobody reads leaves nothing open. */
async function* readBytes(path: string, { start, end }: ByteRange): AsyncGenerator<Uint8Array> {
  const file = await open(path)
  try {
    for (let at = start; at <= end;) {
      const chunk = Buffer.allocUnsafe(Math.min(CHUNK_BYTES, end - at + 1))
      const { bytesRead } = await file.read(chunk, 0, chunk.byteLength, at)
      if (!bytesRead) return
      yield chunk.subarray(0, bytesRead)
      at += bytesRead
    }
  } finally {
    await file.close()
  }
}

/** The file that an encoded address below the prefix names. */
export function assetPathOf(address: string, platform: NodeJS.Platform = process.platform): string {
  const path = `/${decodeURIComponent(address)}`
  if (platform !== 'win32') return normalizeAssetPath(path)
  // "/C:\Users\…" is how a Windows path stands in an address.
  return normalizeAssetPath(path.replaceAll('\\', '/')).replace(/^\/(?=[a-z]:)/i, '')
}

export interface AssetRoots {
  /** Asked for each request. */
  servable(): string[]
  dead(): string[]
  /** Folders of which pictures, clips and sound alone are served, as the media library lists them. */
  mediaOnly?(): readonly string[]
  /** Where a path leads after renames. */
  moved?(path: string): string
}

const typeOf = (path: string): string | undefined => contentTypes[extname(path).toLowerCase()]

/** Others fill such folders too: a link in one may lead neither out of it nor to a file that is no media. */
async function isChosenMedia(path: string, roots: AssetRoots): Promise<boolean> {
  if (!typeOf(path) || roots.dead().some((root) => isPathUnderRoot(path, root))) return false
  // Only those that hold the path are looked at: another one may lie on a drive that doesn't answer.
  const folders = (roots.mediaOnly?.() ?? []).filter((folder) => isPathUnderRoot(path, folder))
  if (!folders.length) return false
  const target = await realpath(path).catch(() => null)
  // It is told as missing.
  if (target === null) return true
  const realFolders = await Promise.all(folders.map((folder) => realpath(folder).catch(() => folder)))
  return typeOf(target) !== undefined && realFolders.some((folder) => isPathUnderRoot(target, folder))
}

const otherMedia = /\.(avi|wmv|mpe?g|mts|ogv|aac|og[ga]|opus|flac|aiff?|hei[cf]|tiff?|ps[db]|[ot]tf|woff2?)$/i

async function isServable(path: string, roots: AssetRoots): Promise<boolean> {
  if (!isServableAssetPath(path, roots.servable(), roots.dead())) return isChosenMedia(path, roots)
  // Many programs keep a folder "assets", and not only pictures in it.
  const isKnownPlace = roots.servable().some((root) => isPathUnderRoot(path, root))
  if (!isKnownPlace && !typeOf(path) && !otherMedia.test(path)) return false
  return !(await linksOutOfProject(path))
}

async function currentPlace(path: string, roots: AssetRoots): Promise<string> {
  const now = roots.moved?.(path) ?? path
  // Another folder may have taken the old name.
  return now === path || (await stat(path).catch(() => null)) ? path : now
}

export async function answerAssetRequest(request: AddressRequest, roots: AssetRoots): Promise<AddressAnswer> {
  let path: string
  try {
    path = await currentPlace(assetPathOf(request.path), roots)
  } catch {
    return { status: 404, body: `Asset not found: ${request.path}` }
  }
  const type = typeOf(path)
  if (!(await isServable(path, roots))) return { status: 403, body: 'Forbidden: not an asset path' }
  const entry = await stat(path).catch(() => null)
  if (!entry?.isFile()) {
    console.warn(`[hesk-asset] File not found: ${path}`)
    return { status: 404, body: `Asset not found: ${path}` }
  }
  const { size } = entry
  const headers: Record<string, string> = {
    'Access-Control-Allow-Origin': '*',
    'Access-Control-Expose-Headers': 'content-length, content-range, accept-ranges',
    'Accept-Ranges': 'bytes',
    'Content-Type': type ?? 'application/octet-stream',
  }
  const range = parseRange([request.headers.range].flat()[0], size)
  if (range === 'unsatisfiable') return { status: 416, headers: { ...headers, 'Content-Range': `bytes */${size}` } }
  const { start, end } = range ?? { start: 0, end: size - 1 }
  headers['Content-Length'] = String(end - start + 1)
  if (range) headers['Content-Range'] = `bytes ${start}-${end}/${size}`
  const body = request.method === 'HEAD' ? undefined : readBytes(path, { start, end })
  return { status: range ? 206 : 200, headers, body }
}

/** Pictures, video and sound straight from project folders. The window layer lets only own pages ask. */
export function registerAssetProtocolHandler({ shell, files }: Pick<Host, 'shell' | 'files'>): void {
  const { workspaceRoot, sharedProjectProbes: probes } = files
  const roots: AssetRoots = {
    servable: () => [...workspaceRoot.workspaceRootSpellings(), ...probes.currentAvailableSharedRoots()],
    dead: () => probes.currentUnavailableSharedRoots(),
    mediaOnly: () => files.allowedPaths.chosenDirs(),
    moved: (path) => files.movedPaths.follow(path),
  }
  shell.serve('/@asset/', (request) => answerAssetRequest(request, roots))
}
