import { execFile } from 'node:child_process'
import { readdir, readFile, realpath, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { extname, join } from 'node:path'
import { promisify } from 'node:util'
import { desktopApi } from '../../bridge/contract.ts'
import type { Host } from '../host.ts'
import type { FetchAddress } from '../net/readBody.ts'
import { withTimeLimit } from '../net/timeLimit.ts'
import { isPathUnderRoot } from '../pathContainment.ts'

const FONT_EXTS = new Set(['.ttf', '.otf', '.ttc'])
const systemQueryWithinMs = 10_000
const webFontWithinMs = 8000
const webFontStylesheet = 'https://fonts.googleapis.com/css'
/** For so old a browser the service names plain font files, which other programs can read too. */
const OLD_WEBKIT_UA =
  'Mozilla/5.0 (Macintosh; U; Intel Mac OS X 10_6_8; en-us) AppleWebKit/533.21.1 (KHTML, like Gecko) Version/5.0.5 Safari/533.21.1'

export function defaultFontDirs(platform = process.platform, home = homedir(), variables = process.env): string[] {
  if (platform === 'darwin') return ['/System/Library/Fonts', '/Library/Fonts', join(home, 'Library/Fonts')]
  if (platform === 'win32')
    return [`${variables.WINDIR || 'C:\\Windows'}\\Fonts`, `${home}\\AppData\\Local\\Microsoft\\Windows\\Fonts`]
  return ['/usr/share/fonts', '/usr/local/share/fonts', join(home, '.fonts'), join(home, '.local/share/fonts')]
}

/** Follows links, and walks no folder twice: two links to their own folder would never end. */
export async function scanFontFiles(folders: string[], visited = new Set<string>()): Promise<string[]> {
  const found: string[] = []
  for (const folder of folders) {
    const real = await realpath(folder).catch(() => null)
    if (real === null || visited.has(real)) continue
    visited.add(real)
    for (const name of await readdir(folder).catch(() => [])) {
      const path = join(folder, name)
      const entry = await stat(path).catch(() => null)
      if (entry?.isDirectory()) found.push(...(await scanFontFiles([path], visited)))
      else if (entry && FONT_EXTS.has(extname(name).toLowerCase())) found.push(path)
    }
  }
  return found
}

const familiesScript = `ObjC.import('AppKit'); ObjC.deepUnwrap($.NSFontManager.sharedFontManager.availableFontFamilies).join('\\n')`
async function readMacFamilies(): Promise<string[]> {
  try {
    const limits = { timeout: systemQueryWithinMs, killSignal: 'SIGKILL' as const }
    const { stdout } = await promisify(execFile)('osascript', ['-l', 'JavaScript', '-e', familiesScript], limits)
    const families = stdout.trim().split(/\r?\n/).filter(Boolean).toSorted()
    if (!families.length) throw new Error('no families')
    console.log(`[fonts:getSystemFonts] Found ${families.length} font families via NSFontManager`)
    return families
  } catch (error) {
    console.error('[fonts:getSystemFonts] JXA font query failed:', (error as Error).message)
    return []
  }
}

interface WebFace {
  family: string
  weight?: number
  style?: string
}

async function findWebFontFile(face: WebFace, signal: AbortSignal, fetchAddress: FetchAddress): Promise<string | null> {
  const { family, weight = 400, style } = face
  const variant = `${weight}${style === 'italic' ? 'italic' : ''}`
  const address = `${webFontStylesheet}?family=${encodeURIComponent(family)}:${variant}`
  const response = await fetchAddress(address, { headers: { 'User-Agent': OLD_WEBKIT_UA }, signal })
  if (!response.ok) return null
  return /url\(["']?(https:\/\/[^)"']+\.(?:ttf|otf))["']?\)/i.exec(await response.text())?.[1] ?? null
}

function registerWebFonts({ router }: Pick<Host, 'router'>, fetchAddress: FetchAddress): void {
  type Task<Answer> = (face: WebFace, signal: AbortSignal, stopLimit: () => void) => Promise<Answer | null>
  const guarded =
    <Answer>(name: string, task: Task<Answer>) =>
    async (_from: unknown, family: string, weight?: number, style?: string) => {
      try {
        return await withTimeLimit(webFontWithinMs, (...limit) => task({ family, weight, style }, ...limit))
      } catch (error) {
        console.warn(`[fonts:${name}] failed:`, family, weight, style, error)
        return null
      }
    }
  router.handle(
    desktopApi.resolveGoogleFontUrl,
    guarded('resolveGoogleFontUrl', (face, signal) => findWebFontFile(face, signal, fetchAddress)),
  )
  router.handle(
    desktopApi.fetchGoogleFontBinary,
    guarded('fetchGoogleFontBinary', async (face, signal, stopLimit) => {
      const address = await findWebFontFile(face, signal, fetchAddress)
      const response = address && (await fetchAddress(address, { signal }))
      // Large fonts take their time on a slow line.
      stopLimit()
      return response && response.ok ? new Uint8Array(await response.arrayBuffer()) : null
    }),
  )
}

/** The fonts of this machine, and font files of the web service. */
export function registerFontHandlers(
  host: Pick<Host, 'router'>,
  options: { fetchAddress?: FetchAddress; platform?: NodeJS.Platform; folders?: string[] } = {},
): void {
  const { fetchAddress = fetch, platform = process.platform, folders = defaultFontDirs(platform) } = options
  const { router } = host
  router.handle(desktopApi.getSystemFonts, () => (platform === 'darwin' ? readMacFamilies() : []))
  router.handle(desktopApi.listFontFiles, async () => {
    try {
      const files = await scanFontFiles(folders)
      console.log(`[fonts:listFiles] ${files.length} font files`)
      return files
    } catch (error) {
      console.error('[fonts:listFiles] failed:', error)
      return []
    }
  })
  router.handle(desktopApi.getFontFileBinary, async (_from, filePath) => {
    if (!folders.some((folder) => isPathUnderRoot(filePath, folder))) {
      console.warn('[fonts:getFontFileBinary] rejected path outside font dirs:', filePath)
      return null
    }
    return readFile(filePath).catch((error) => {
      console.error('[fonts:getFontFileBinary] read failed:', filePath, error)
      return null
    })
  })
  registerWebFonts(host, fetchAddress)
}
