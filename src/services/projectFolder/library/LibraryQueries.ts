/*
 * Filters, ranks and resolves the entries of an index held in memory. The lists of songs,
 * presentations, documents and playlists start from the preferred copies, while lookups by id go
 * straight to the index, either within one project or across all of them. Both the index and the
 * file access for media are protected fields that a subclass fills. Until the file access is set,
 * the media lists are empty.
 */
import { slideBearingKinds } from '../../../model/fileBuilders.ts'
import {
  libraryOrigins,
  type LibraryFileEntry,
  type LibraryOrigin,
  type LibraryProjectEntry,
  type ProjectAddress,
} from './libraryEntries.ts'
import { LibraryIndex } from './LibraryIndex.ts'
import { listMedia, listPackClips, type MediaFs, type MediaItem, type MediaOptions } from './libraryMedia.ts'
import { foldForSearch, normalizeSongTitle } from './songTitles.ts'

export interface ResolvedReference {
  meta: LibraryFileEntry
  filePath: string
}
/**
 * The file id alone is enough for resolveFileRef. An origin has a say only together with a project
 * id.
 */
export interface FileReference {
  fileId: string
  projectId?: string
  origin?: LibraryOrigin
}

/**
 * Either sign is enough: the flag, or a song part even without a key.
 */
const isSong = ({ isSong, song }: LibraryFileEntry) => isSong === true || song !== undefined
const isPlayableFileKind = ({ type }: LibraryFileEntry) => slideBearingKinds.has(type as never)
/**
 * A missing or empty part lets every text through. Both sides are folded, so "álone" is found in
 * "Grace Alone".
 */
const includes = (text: string, part: string | undefined) => !part || foldForSearch(text).includes(foldForSearch(part))
const byName = (a: LibraryFileEntry, b: LibraryFileEntry) => a.name.localeCompare(b.name)

/** 0 for an equal text, 1 for a beginning, 2 for a part. */
function rankOf(text: string, query: string): number | null {
  // The order goes from narrow to wide, because an equal text also begins with the query and
  // contains it.
  if (text === query) return 0
  if (text.startsWith(query)) return 1
  return text.includes(query) ? 2 : null
}
/**
 * Only the names go through textOf, so the caller must pass a query that is already in the same
 * form.
 */
function rank(songs: LibraryFileEntry[], query: string, textOf: (name: string) => string): LibraryFileEntry[] {
  const ranked = songs.flatMap((song) => {
    const found = rankOf(textOf(song.name), query)
    // The best rank is 0, which is falsy, so a miss has to be told by null.
    return found === null ? [] : [{ song, rank: found, origin: libraryOrigins.indexOf(song.origin) }]
  })
  // Equal ranks are settled by the place of the origin in libraryOrigins, and then by name.
  return ranked.sort((a, b) => a.rank - b.rank || a.origin - b.origin || byName(a.song, b.song)).map(({ song }) => song)
}

/** What pickers and playlists ask the library. All but the media come from memory. */
export class LibraryQueries {
  /**
   * A subclass may put another index in its place, so each query reads this field anew and keeps
   * no reference to it.
   */
  protected index = new LibraryIndex()
  protected mediaFs: MediaFs | null = null

  listProjects({ role }: { role?: string } = {}): LibraryProjectEntry[] {
    return this.index.getAllProjects().filter((project) => !role || project.role === role)
  }
  getProject = (id: string): LibraryProjectEntry | null => this.index.getProject(id) ?? null
  getProjectByOrigin = (origin: LibraryOrigin, id: string): LibraryProjectEntry | null =>
    this.index.getProjectByOrigin(origin, id) ?? null
  getFileName = (fileId: string): string | undefined => this.index.getFile(fileId)?.name
  getFilesByProject = (project: ProjectAddress): LibraryFileEntry[] => this.index.getFilesByProject(project)
  /** One copy of each file for each origin, the user's before a downloaded pack's. */
  preferredFiles = (): LibraryFileEntry[] => this.index.getPreferredFiles()

  /**
   * The title may be any part of the name, but the key has to be equal to the letter: "A" doesn't
   * find a song in "a". The songs keep the order of preferredFiles.
   */
  listSongs({ title, key }: { title?: string; key?: string } = {}): LibraryFileEntry[] {
    const songs = this.preferredFiles().filter(isSong)
    return songs.filter((song) => includes(song.name, title) && (!key || song.song?.key === key))
  }
  /**
   * The key never removes a song, it only sets keyMatches, and there upper and lower case are the
   * same.
   */
  findSongMatch({ title, key }: { title: string; key?: string }): { match: LibraryFileEntry; keyMatches: boolean }[] {
    const songs = this.listSongs()
    const plain = (text: string) => text.trim().toLowerCase()
    let matches = rank(songs, plain(title), plain)
    const normalized = normalizeSongTitle(title)
    // This runs only when the plain title found nothing. "Amazing Grace (My Chains Are Gone)" is
    // in no name, but its normalized form finds "amazing grace". A title that normalizes to
    // nothing is left out, since an empty query would match every song.
    if (!matches.length && normalized) matches = rank(songs, normalized, normalizeSongTitle)
    return matches.map((match) => ({
      match,
      keyMatches: !!key && match.song?.key.toLowerCase() === key.toLowerCase(),
    }))
  }
  listThemes({ name }: { name?: string } = {}): LibraryProjectEntry[] {
    // Downloaded packs are offered among the themes.
    const isTheme = ({ role }: LibraryProjectEntry) => role === 'theme' || role === 'download'
    return this.index.getAllProjects().filter((project) => isTheme(project) && includes(project.name, name))
  }
  private listFiles(isWanted: (file: LibraryFileEntry) => boolean, name?: string): LibraryFileEntry[] {
    return this.preferredFiles()
      .filter((file) => isWanted(file) && includes(file.name, name))
      .sort(byName)
  }
  /** Every copy of every file. */
  listAllFiles = (): LibraryFileEntry[] => this.index.getAllFiles()
  listPresentations = ({ name }: { name?: string } = {}) => this.listFiles(isPlayableFileKind, name)
  listDocuments = ({ name }: { name?: string } = {}) => this.listFiles(({ type }) => type === 'document', name)
  listPlaylists = ({ name }: { name?: string } = {}) => this.listFiles(({ type }) => type === 'playlist', name)
  /**
   * A file that exists but bears no slides, such as a document, gives null as well.
   */
  getPresentationById(fileId: string): LibraryFileEntry | null {
    const file = this.index.getFile(fileId)
    return file && isPlayableFileKind(file) ? file : null
  }

  /** Only the name in the lists: whoever renames the file writes it. */
  renameFile(fileId: string, name: string): void {
    const file = this.index.getFile(fileId)
    // The index gets a new entry instead of a change to the old one, and an equal name leaves it
    // untouched.
    if (file && file.name !== name) this.index.upsertFile({ ...file, name })
  }

  /**
   * The strict lookup: the file must lie in the very project that is named. Without an origin the
   * index decides which project of that id is meant.
   */
  resolveReference({ projectId, fileId, origin }: FileReference & { projectId: string }): ResolvedReference | null {
    const project = origin ? this.getProjectByOrigin(origin, projectId) : this.getProject(projectId)
    const meta = project && this.index.getFileInProject(project, fileId)
    return meta ? { meta, filePath: meta.filePath } : null
  }
  resolveFileRef({ fileId, projectId, origin }: FileReference): ResolvedReference | null {
    if (!fileId) return null
    const exact = projectId ? this.resolveReference({ projectId, fileId, origin }) : null
    if (exact) return exact
    // The project is gone or lacks the file, so any project's copy will do. Neither projectId nor
    // origin counts from here on.
    const meta = this.index.getFile(fileId)
    return meta ? { meta, filePath: meta.filePath } : null
  }

  async listMedia(options: MediaOptions & { projectId?: string; origin?: LibraryOrigin } = {}): Promise<MediaItem[]> {
    if (!this.mediaFs) return []
    const { projectId, origin } = options
    const one = projectId && (origin ? this.getProjectByOrigin(origin, projectId) : this.getProject(projectId))
    // An unknown project id gives no media at all, and only a missing one stands for all projects.
    const projects = projectId ? (one ? [one] : []) : this.index.getAllProjects()
    return listMedia(projects, this.mediaFs, options)
  }
  async listPackClips(project: LibraryProjectEntry, options: MediaOptions = {}) {
    return this.mediaFs ? listPackClips(project, this.mediaFs, options) : []
  }
}
