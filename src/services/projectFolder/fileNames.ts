import type { StoreFile } from '../../model/records.ts'

const maxCharacters = 100
/** Leaves room below the usual 255 for the endings of temporary files and versions. */
const maxBytes = 200
const reserved = /^(con|prn|aux|nul|com\d|lpt\d)(?=\.|$)/i
// oxlint-disable-next-line no-control-regex -- these are what Windows refuses
const forbidden = /[<>:"/\\|?*\u0000-\u001f\u007f]+/g
const encoder = new TextEncoder()

function cut(name: string): string {
  const characters = Array.from(name).slice(0, maxCharacters)
  while (encoder.encode(characters.join('')).length > maxBytes) characters.pop()
  return characters.join('')
}

/**
 * One path segment that every desktop system accepts. The same text gives the same name, and a safe name stays as
 * it is. Leading dots go because hidden folders and files are never listed.
 */
export function toSafeName(text: string, fallback: string): string {
  const plain = text
    .normalize('NFC')
    .replace(forbidden, ' ')
    .replace(/\s+/g, ' ')
    .replace(/^[. ]+/, '')
  const name = cut(plain).replace(/[. ]+$/, '')
  return reserved.test(name) ? name.replace(reserved, '$1_') : name || fallback
}

/** As `toSafeName`, for a file that must keep its ending. */
export function toSafeFileName(text: string, fallback: string): string {
  const [, base = text, ending = ''] = /^(.+)(\.[a-z0-9]{1,10})$/i.exec(text.trim()) ?? []
  return toSafeName(base, fallback) + ending
}

const maxCompactLetters = 60
/** Words run together, for names whose pieces are parted by "_". */
export const compactName = (text: string): string =>
  Array.from(text.normalize('NFC').replace(/[^\p{L}\p{M}\p{N}]/gu, ''))
    .slice(0, maxCompactLetters)
    .join('')

/** The folder of a project with this name; creation and renaming share it. */
export const toProjectFolderName = (name: string): string => toSafeName(name, 'Untitled')

const withoutEnding = (name: string) => name.replace(/\.hesk$/i, '')
/** The file name under `files/` for a new file of this name. */
export const fileNameForName = (name: string): string => `${toSafeName(withoutEnding(name.trim()), 'Untitled')}.hesk`

const folderOf = (filename: string) => filename.slice(0, filename.lastIndexOf('/') + 1)
export const fileNameInSameFolder = (oldFilename: string, newName: string): string =>
  folderOf(oldFilename) + fileNameForName(newName)
export const storeFileFilename = (file: Pick<StoreFile, 'name' | 'filename'>): string =>
  file.filename || fileNameForName(file.name)

/** How two names compare on a disk that ignores case: as the same file. */
export const foldName = (name: string): string => name.normalize('NFC').toLowerCase()

/** The name itself, else the first of "name (2).ext", "name (3).ext" … that none of the taken ones is on any disk. */
export function freeName(name: string, taken: Iterable<string>): string {
  const used = new Set(Array.from(taken, foldName))
  const dot = name.lastIndexOf('.')
  const [base, ending] = dot > name.lastIndexOf('/') + 1 ? [name.slice(0, dot), name.slice(dot)] : [name, '']
  let candidate = name
  for (let count = 2; used.has(foldName(candidate)); count++) candidate = `${base} (${count})${ending}`
  return candidate
}

/** Lower-case letters and digits joined by single hyphens; empty for a name without any. */
export const toSlug = (name: string): string =>
  name
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
