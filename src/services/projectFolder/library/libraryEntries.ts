import { lacksLyrics } from '../../../content/songs/songFacts.ts'
import { slideBearingKinds } from '../../../model/fileBuilders.ts'
import { sha256Hex } from '../../../model/digest.ts'
import { isRecord } from '../../../model/equality.ts'
import { lastSegment } from './folderPaths.ts'

export type LibraryOrigin = 'workspace' | 'shared'
/** Look-ups by id alone try them in this order. */
export const libraryOrigins: readonly LibraryOrigin[] = ['workspace', 'shared']

/** What every entry of a project folder carries from the place where it was found. */
export interface PlaceFields {
  origin: LibraryOrigin
  sharedLabel?: string
  /** False while a shared folder can't be reached. */
  available?: boolean
  readOnly?: true
}
export interface LibraryProjectEntry extends PlaceFields {
  id: string
  name: string
  role?: string
  folderPath: string
  /** Milliseconds since the epoch, 0 when unknown. */
  modifiedAt: number
  hash: string
  pack?: true
  /** Copies that a sync service set aside. */
  conflicts?: string[]
}
export interface LibraryFileEntry extends PlaceFields {
  id: string
  projectId: string
  type: string
  name: string
  filePath: string
  modifiedAt: number
  song?: { key: string }
  isSong?: true
  needsLyrics?: true
  isTemplate: boolean
  conflicts?: string[]
}
export interface ProjectAddress {
  origin: LibraryOrigin
  id: string
}

export const digestText = (text: string): string => sha256Hex(new TextEncoder().encode(text)).slice(0, 32)
const timeOf = (value: unknown): number => (typeof value === 'string' && Date.parse(value)) || 0
const textOf = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')

const projectRoles = ['library', 'playlists', 'theme', 'download']

/** A project of a downloaded pack, which can hold a copy of one that the user has. */
export const isPackCopy = ({ role, folderPath }: Pick<LibraryProjectEntry, 'id' | 'role' | 'folderPath'>): boolean =>
  role === 'download' || /\/Downloads\/[^/]+\/?$/.test(folderPath)

/** Null for a manifest that is not a project's. */
export function projectEntryOf(manifest: unknown, folderPath: string, place: PlaceFields): LibraryProjectEntry | null {
  if (!isRecord(manifest) || manifest.type !== 'project' || typeof manifest.id !== 'string' || !manifest.id) return null
  const role = projectRoles.find((known) => known === manifest.role)
  const fallback = role === 'library' ? 'Library' : lastSegment(folderPath) || 'Untitled Project'
  return {
    id: manifest.id,
    name: textOf(manifest.name) || fallback,
    ...(role && { role }),
    folderPath,
    modifiedAt: timeOf(manifest.updatedAt),
    hash: digestText(JSON.stringify([manifest.updatedAt, manifest.version, manifest.files])),
    ...(manifest.pack === true && { pack: true as const }),
    ...place,
  }
}

/** Raise it when `fileEntryOf` finds something else in a file: entries that were kept are then made anew. */
export const fileEntryForm = 1

/** Null for a file without an id or a type. */
export function fileEntryOf(
  file: unknown,
  filePath: string,
  projectId: string,
  place: PlaceFields,
): LibraryFileEntry | null {
  if (!isRecord(file)) return null
  const { id, type, name, song } = file
  if (typeof id !== 'string' || !id || typeof type !== 'string' || !type) return null
  const isSong = isRecord(song) && slideBearingKinds.has(type as never)
  const key = isSong ? textOf(song.key) : ''
  return {
    id,
    projectId,
    type,
    name: textOf(name) || id,
    filePath,
    modifiedAt: timeOf(file.updatedAt),
    ...(key && { song: { key } }),
    ...(isSong && { isSong: true as const }),
    ...(isSong && lacksLyrics(file) && { needsLyrics: true as const }),
    isTemplate: file.isTemplate === true,
    ...place,
  }
}
