import { parseLength } from '../../services/playlists/times.ts'
import type { LibraryFileEntry } from '../../services/projectFolder/library/libraryEntries.ts'
import { getLibraryService } from '../../services/projectFolder/library/LibraryService.ts'
import { foldForSearch } from '../../services/projectFolder/library/songTitles.ts'

export type QuickEntry =
  | { kind: 'nothing' }
  | { kind: 'length'; seconds: number }
  | { kind: 'song' | 'media' | 'header' | 'item'; title: string }
  | { kind: 'file'; file: LibraryFileEntry }

/** What can be done by typing. */
export interface QuickEntryHandlers {
  onAddSong(title: string): unknown
  onAddMedia(title: string): unknown
  onAddHeader(title: string): unknown
  onAddItem(title: string): unknown
  onSetSelectedLength(seconds: number): unknown
  onPickResult(file: LibraryFileEntry): unknown
}
export function runQuickEntry(entry: QuickEntry, handlers: QuickEntryHandlers): unknown {
  switch (entry.kind) {
    case 'song':
      return handlers.onAddSong(entry.title)
    case 'media':
      return handlers.onAddMedia(entry.title)
    case 'header':
      return handlers.onAddHeader(entry.title)
    case 'item':
      return handlers.onAddItem(entry.title)
    case 'length':
      return handlers.onSetSelectedLength(entry.seconds)
    case 'file':
      return handlers.onPickResult(entry.file)
    case 'nothing':
      return undefined
  }
}

/** "4:30" is a length, "# Worship" a header, and "/song", "/media", "/header" and "/item" take a title. Null: no command. */
export function readCommand(typed: string): QuickEntry | null {
  const text = typed.trim()
  const seconds = text.includes(':') ? parseLength(text) : null
  if (seconds !== null) return { kind: 'length', seconds }
  const [isCommand, word = 'header', title] = /^(?:#+|\/(song|media|header|item)\b)\s*(.*)$/i.exec(text) ?? []
  if (!text || (isCommand && !title)) return { kind: 'nothing' }
  return title ? { kind: word.toLowerCase() as 'song' | 'media' | 'header' | 'item', title } : null
}

/** Names that begin with the text come first. The templates of themes are not for presenting. */
export function searchLibrary(text: string): LibraryFileEntry[] {
  const library = getLibraryService()
  const isLate = ({ name }: LibraryFileEntry) => Number(!foldForSearch(name).startsWith(foldForSearch(text)))
  return library
    .listPresentations({ name: text })
    .filter(({ origin, projectId }) => library.getProjectByOrigin(origin, projectId)?.role !== 'theme')
    .sort((a, b) => isLate(a) - isLate(b))
}

const maxResults = 6
/** "Welcome" must be addable as an item also where the library holds a "Welcome loop". */
export function quickEntryOptions(typed: string): QuickEntry[] {
  const title = typed.trim()
  if (readCommand(title)) return []
  const files = searchLibrary(title).slice(0, maxResults)
  return [...files.map((file) => ({ kind: 'file' as const, file })), { kind: 'item', title }, { kind: 'header', title }]
}
