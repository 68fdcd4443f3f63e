import { unzip, zip, type AsyncZippable, type UnzipFileInfo, type ZipOptions } from 'fflate'
import { isJunkName } from '../junkNames.ts'
import { normalizeStoragePath } from '../storage/storageBackend.ts'
import { levelFor } from './packageContent.ts'

/** An open ZIP. Its entries are unpacked one by one: a package can hold hours of video. */
export interface Archive {
  /** Of files only, as the ZIP has them. */
  names: string[]
  read(name: string): Promise<Uint8Array | null>
}
export const isZip = (bytes: Uint8Array): boolean => bytes[0] === 0x50 && bytes[1] === 0x4b

/** No package of this program holds more in one file. A few bytes can unpack to any amount. */
const maxEntryBytes = 1_100_000_000

const unpack = (bytes: Uint8Array, isWanted: (name: string) => boolean) =>
  new Promise<Record<string, Uint8Array>>((resolve, reject) => {
    const filter = ({ name, originalSize }: UnzipFileInfo) => {
      if (!isWanted(name)) return false
      if (originalSize <= maxEntryBytes) return true
      reject(new Error(`"${name}" in this file is too large to be opened`))
      return false
    }
    unzip(bytes, { filter }, (error, files) => (error ? reject(error) : resolve(files)))
  })

/** Macs write names in UTF-8 without saying so: read by the letter, "ü" would be two others. */
function realName(name: string): string {
  if (!/[\u0080-\u00ff]/.test(name) || /[\u0100-\uffff]/.test(name)) return name
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(Uint8Array.from(name, (letter) => letter.charCodeAt(0)))
  } catch {
    return name
  }
}

export async function openArchive(bytes: Uint8Array): Promise<Archive> {
  const names: string[] = []
  await unpack(bytes, (name) => {
    if (!name.endsWith('/')) names.push(realName(name))
    return false
  })
  const read = async (name: string) =>
    Object.values(await unpack(bytes, (other) => realName(other) === name)).at(-1) ?? null
  return { names, read }
}

export function packFiles(files: Record<string, Uint8Array>, level?: number): Promise<Blob> {
  const entries: AsyncZippable = {}
  for (const [name, bytes] of Object.entries(files))
    entries[name] = [bytes, { level: levelFor(name, level) as ZipOptions['level'] }]
  return new Promise((resolve, reject) =>
    zip(entries, (error, bytes) =>
      error ? reject(error) : resolve(new Blob([bytes as Uint8Array<ArrayBuffer>], { type: 'application/zip' })),
    ),
  )
}

/** What systems and this program keep for themselves: hidden files, versions of older days, documents of a session. */
export const isJunkEntryPath = (path: string): boolean => path.split(/[\\/]/).some((part) => part && isJunkName(part))

/** Takes away the one folder that all names lie in, unless it is a folder that projects have themselves. */
export function stripCommonRoot(names: readonly string[]): (name: string) => string {
  const root = names[0]?.split('/')[0]
  const isShared = root && !names.includes('project.hesk') && names.every((name) => name.startsWith(`${root}/`))
  const isOwn = root === 'files' || root === 'assets' || root === 'settings'
  return (name) => (isShared && !isOwn ? name.slice(root.length + 1) : name)
}

/** A path that stays inside the folder it is written into and that every system accepts; null when there is none. */
export function toSafeRelativePath(name: string): string | null {
  // oxlint-disable-next-line no-control-regex -- these are what Windows refuses
  const isRefused = /^([\\/]|[a-z]:)|[\u0000-\u001f]/i.test(name)
  const parts = name.split(/[\\/]/)
  if (isRefused || parts.includes('..')) return null
  return normalizeStoragePath(name.replace(/[<>:"|?*]/g, '_')) || null
}
