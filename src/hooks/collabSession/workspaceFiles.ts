import type { WorkspaceFileEntry } from '../../services/collab/workspaceRecords.ts'
import type { StoreFile } from '../../model/records.ts'

/** The host's files as the guest's editor lists them, with what this window knows of them, and its own drafts. */
export function storeFilesOf(entries: readonly WorkspaceFileEntry[], known: readonly StoreFile[]): StoreFile[] {
  const byId = new Map(known.map((file) => [file.id, file]))
  const shared = entries.map((entry) => {
    const updatedAt = entry.updatedAt ?? entry.createdAt
    const file = byId.get(entry.id)
    if (!file) return { ...entry, updatedAt, filename: '' }
    const { name, fileType, defaultSize } = entry
    return { ...file, name, fileType, defaultSize, updatedAt }
  })
  const listed = new Set(entries.map((entry) => entry.id))
  return [...shared, ...known.filter((file) => file.isDraft && !listed.has(file.id))]
}
const isSameFile = (a: StoreFile, b: StoreFile | undefined) =>
  a.id === b?.id && a.name === b.name && a.fileType === b.fileType && a.updatedAt === b.updatedAt
export const isSameFileList = (a: readonly StoreFile[], b: readonly StoreFile[]): boolean =>
  a.length === b.length && a.every((file, index) => isSameFile(file, b[index]))
