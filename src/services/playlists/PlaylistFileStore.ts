import { hasHost } from '../app/hasHost.ts'
import { fileNameForName, freeName } from '../projectFolder/fileNames.ts'
import { isConflictedCopyName } from '../projectFolder/junkNames.ts'
import { isAtOrBelow, lastSegment } from '../projectFolder/library/folderPaths.ts'
import { getLibraryService } from '../projectFolder/library/LibraryService.ts'
import { isRecord } from '../../model/equality.ts'
import { generateUuid } from '../../model/ids.ts'
import type { ProjectFileEntry } from '../../model/records.ts'
import { enqueueKeyedWrite, fileWriteKey } from '../projectFolder/project/fileWriteChain.ts'
import { getManifestStore, manifestPlace } from '../projectFolder/project/manifestStore.ts'
import { UnreadableFileError } from '../projectFolder/project/swatchesFile.ts'
import { getPlaylistsPath } from '../projectFolder/project/workspaceFolders.ts'
import { currentStorageBackend } from '../projectFolder/storage/currentStorageBackend.ts'
import { DesktopStorageBackend } from '../projectFolder/storage/desktopStorageBackend.ts'
import { readRecord } from '../projectFolder/storage/readRecord.ts'
import type { StorageBackend } from '../projectFolder/storage/storageBackend.ts'
import type { Playlist, PlaylistType } from './records.ts'

function asPlaylist(stored: Partial<Playlist>): Playlist | null {
  if (stored.type !== 'playlist' || typeof stored.id !== 'string' || !stored.id) return null
  const items = Array.isArray(stored.items) ? stored.items.filter(isRecord) : []
  return { ...stored, name: typeof stored.name === 'string' ? stored.name : '', items } as Playlist
}

/** The playlist files of a workspace. New ones lie in its project "Playlists"; a file keeps its name for good. */
export class PlaylistFileStore {
  private readonly root: string
  private readonly folder: string
  private readonly backend: StorageBackend
  private readonly paths = new Map<string, string>()

  constructor(workspaceRoot: string, backend: StorageBackend) {
    this.root = workspaceRoot
    this.folder = getPlaylistsPath(workspaceRoot)
    this.backend = backend
  }

  async list(): Promise<Playlist[]> {
    const own = (await this.listNames()).map((name) => `${this.folder}/files/${name}`)
    const indexed = getLibraryService()
      .listPlaylists()
      .filter(({ filePath }) => isAtOrBelow(filePath, this.root))
    const paths = [...new Set([...own, ...indexed.map(({ filePath }) => filePath)])]
    const records = await Promise.all(paths.map((path) => readRecord<Playlist>(this.backend, path)))
    const found = new Map<string, Playlist>()
    for (const [index, record] of records.entries()) {
      const playlist = record.state === 'ok' ? asPlaylist(record.value) : null
      if (!playlist || found.has(playlist.id)) continue
      found.set(playlist.id, playlist)
      this.paths.set(playlist.id, paths[index]!)
    }
    return [...found.values()]
  }

  /** Null when there is none. Fails for a file that is there and can't be read now, so that nobody replaces it. */
  async read(id: string): Promise<Playlist | null> {
    const path = this.paths.get(id)
    const record = path ? await readRecord<Playlist>(this.backend, path) : null
    if (record?.state === 'unreadable') throw new UnreadableFileError(path!)
    if (record?.state === 'ok' && record.value.id === id) return asPlaylist(record.value)
    this.paths.delete(id)
    return (await this.list()).find((playlist) => playlist.id === id) ?? null
  }

  create(name: string, playlistType: PlaylistType, content: Partial<Playlist> = {}): Promise<Playlist> {
    const now = new Date().toISOString()
    const identity = { id: generateUuid(), type: 'playlist', heskVersion: 1, createdAt: now, updatedAt: now } as const
    return this.add({ items: [], ...content, ...identity, name, playlistType })
  }

  /** A field that the patch holds as undefined is taken away. */
  async save(stored: Playlist, patch: Partial<Playlist>): Promise<Playlist> {
    const playlist = JSON.parse(JSON.stringify({ ...stored, ...patch })) as Playlist
    const path = this.paths.get(playlist.id)
    if (!path) return this.add(playlist)
    await enqueueKeyedWrite(fileWriteKey(path), () => this.backend.writeJSON(path, playlist))
    return playlist
  }

  async delete(id: string): Promise<void> {
    const path = (await this.read(id)) && this.paths.get(id)
    if (!path) return
    await enqueueKeyedWrite(fileWriteKey(path), () => this.backend.deleteFile(path))
    if (await this.backend.fileExists(path)) throw new Error(`${lastSegment(path)} could not be deleted.`)
    this.paths.delete(id)
    const filename = lastSegment(path)
    const folder = path.slice(0, path.lastIndexOf('/files/'))
    await this.changeFileList(folder, (files) => files.filter((entry) => entry.filename !== filename))
  }

  private async listNames(): Promise<string[]> {
    const entries = (await this.backend.listDirectory?.(`${this.folder}/files`)) ?? []
    return entries.map(({ name }) => name).filter((name) => name.endsWith('.hesk') && !isConflictedCopyName(name))
  }

  /** One at a time, or two of one name would take the same file. */
  private add(playlist: Playlist): Promise<Playlist> {
    return enqueueKeyedWrite(fileWriteKey(this.folder), async () => {
      const filename = freeName(fileNameForName(playlist.name), await this.listNames())
      const path = `${this.folder}/files/${filename}`
      if (await this.backend.fileExists(path)) throw new UnreadableFileError(path)
      await this.backend.writeJSON(path, playlist)
      this.paths.set(playlist.id, path)
      await this.changeFileList(this.folder, (files) => [
        ...files.filter((entry) => entry.id !== playlist.id),
        { filename, type: 'playlist', order: files.length, id: playlist.id },
      ])
      return playlist
    })
  }

  private async changeFileList(folder: string, change: (files: ProjectFileEntry[]) => ProjectFileEntry[]) {
    await getManifestStore(manifestPlace(this.backend, folder))
      .change((manifest) => ({ ...manifest, files: change(manifest.files ?? []) }))
      // Playlists are found by their files, and opening the project mends its list.
      .catch(() => {})
  }
}

const stores = new Map<string, PlaylistFileStore>()
export function getPlaylistFileStore(workspaceRoot: string): PlaylistFileStore {
  const backend = hasHost() ? new DesktopStorageBackend('') : currentStorageBackend()
  const store = stores.get(workspaceRoot) ?? new PlaylistFileStore(workspaceRoot, backend)
  stores.set(workspaceRoot, store)
  return store
}
