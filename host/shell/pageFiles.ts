import { createReadStream } from 'node:fs'
import { readFile, stat } from 'node:fs/promises'
import { extname, join, normalize, sep } from 'node:path'
import type { AddressHandler } from './shell.ts'

const contentTypes: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.map': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.gif': 'image/gif',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.woff': 'font/woff',
  '.ttf': 'font/ttf',
  '.wasm': 'application/wasm',
  '.mp3': 'audio/mpeg',
  '.mp4': 'video/mp4',
  '.webm': 'video/webm',
}

/** Streamed in small pieces, a script arrives much later than it could. */
const wholeUpToBytes = 8 * 1024 ** 2

/** Serves the built pages from a folder, and nothing outside it. */
export function servePageFiles(folder: string): AddressHandler {
  const root = normalize(folder + sep)
  const notFound = { status: 404, body: 'Not found' }
  return async ({ path }) => {
    let name: string
    try {
      name = decodeURIComponent(path) || 'index.html'
    } catch {
      return notFound
    }
    const file = join(root, name)
    if (!file.startsWith(root) || name.includes('\0')) return notFound
    const found = await stat(file).catch(() => null)
    if (!found?.isFile()) return notFound
    const body = found.size <= wholeUpToBytes ? await readFile(file) : createReadStream(file)
    return {
      status: 200,
      headers: {
        'content-type': contentTypes[extname(file).toLowerCase()] ?? 'application/octet-stream',
        'content-length': String(body instanceof Buffer ? body.length : found.size),
        // Built files carry their content's hash in their names; all others must not survive an update.
        'cache-control': /^assets\/.*-[\w-]{8}\.\w+$/.test(name) ? 'max-age=31536000, immutable' : 'no-cache',
      },
      body,
    }
  }
}
