import { foldName, storeFileFilename } from '../../services/projectFolder/fileNames.ts'
import type { StoreFile } from '../../model/records.ts'
import { splitFilePath } from '../../services/projectFolder/project/projectLayout.ts'
import { foldForSearch } from '../../services/projectFolder/library/songTitles.ts'

export interface ListedProjectFile {
  /** Below `files/`. */
  filename: string
  name: string
  kind: string
  /** Absent for a file that only the project's list knows. */
  file?: StoreFile
}
export interface FileSection {
  title: string
  count: number
  /** Those in no folder come first, under the empty name. */
  folders: { name: string; files: ListedProjectFile[] }[]
}

const kindLabels: Record<string, string> = {
  presentation: 'Presentations',
  design: 'Designs',
  document: 'Documents',
  print: 'Print',
  video: 'Videos',
}
const titleOf = (kind: string) => kindLabels[kind] ?? `${kind.charAt(0).toUpperCase()}${kind.slice(1)}s`
const folderOf = ({ filename }: ListedProjectFile) => splitFilePath(filename).folder ?? ''

type Entries = readonly { filename: string; type: string }[]
export function unloadedEntries(files: readonly StoreFile[], entries: Entries): Entries {
  const known = new Set(files.map((file) => foldName(storeFileFilename(file))))
  return entries.filter(({ filename }) => !known.has(foldName(filename)))
}

/** By kind, then by folder. */
export function groupFiles(files: readonly StoreFile[], entries: Entries, query: string): FileSection[] {
  const loaded = files.map((file) => ({
    filename: storeFileFilename(file),
    name: file.name,
    kind: file.fileType,
    file,
  }))
  const others = unloadedEntries(files, entries).map(({ filename, type }) => ({
    filename,
    name: splitFilePath(filename).stem,
    kind: type,
  }))
  const listed: ListedProjectFile[] = [...loaded, ...others].filter(({ name }) =>
    foldForSearch(name).includes(foldForSearch(query.trim())),
  )
  return [...new Set([...Object.keys(kindLabels), ...listed.map(({ kind }) => kind)])].flatMap((kind) => {
    const own = listed.filter((file) => file.kind === kind)
    const names = [...new Set(own.map(folderOf))].toSorted((a, b) => a.localeCompare(b))
    const folders = names.map((name) => ({ name, files: own.filter((file) => folderOf(file) === name) }))
    return own.length ? [{ title: titleOf(kind), count: own.length, folders }] : []
  })
}
