/*
 * Keeps files in a Dropbox folder, with cached bytes and last seen revisions held by full path. An
 * upload names the revision seen here, so Dropbox refuses it if another computer has written
 * since; the refusal clears what is known of the file and becomes a ChangedElsewhereError. A
 * download that finds a revision other than the known one marks the path as foreign until the next
 * successful write.
 */
import type { ProjectManifest } from '../../../../model/records.ts'
import { withKeyLock } from '../../project/projectPathLock.ts'
import { parseJson, parseRecord } from '../readRecord.ts'
import { ChangedElsewhereError, jsonBlob, toBytes, type StorageBackend, type StorageEntry } from '../storageBackend.ts'
import {
  createDropboxFolder,
  deleteDropboxFile,
  downloadDropboxFile,
  getDropboxMetadata,
  listDropboxFolder,
  readDropboxFile,
  uploadDropboxFile,
} from './dropboxClient.ts'
import { dropboxSettings } from './dropboxSettings.ts'

const CACHE_MAX = 50
/**
 * Errors are told apart by words in their message, so the client's messages have to carry
 * Dropbox's codes.
 */
const says = (error: unknown, ...words: string[]) =>
  error instanceof Error && words.some((word) => error.message.includes(word))

/** A folder in the user's Dropbox. Files read once are not downloaded again. */
export class DropboxStorageBackend implements StorageBackend {
  private readonly basePath: string
  private readonly cache = new Map<string, Uint8Array<ArrayBuffer>>()
  /** Of each file, the state that was last seen here: only that one may be written over. */
  private readonly revisions = new Map<string, string | undefined>()
  private readonly foreign = new Set<string>()
  constructor(basePath = dropboxSettings.rootFolder) {
    this.basePath = basePath.replace(/\/$/, '') || '/'
  }
  private at(path: string): string {
    // With the base `/`, `a.hesk` becomes `/a.hesk`, not `//a.hesk`. An empty path below `/Apps`
    // gives `/Apps/`, whose last slash the folder calls cut off.
    return `${this.basePath === '/' ? '' : this.basePath}/${path.replace(/^\//, '')}`
  }
  private async remember(path: string, content: Blob | Uint8Array<ArrayBuffer>, revision: string | undefined) {
    const size = content instanceof Blob ? content.size : content.length
    // Films would fill the memory.
    const bytes = size <= dropboxSettings.partBytes && (await toBytes(content))
    // Nothing is awaited from here on, so revision and bytes change together.
    this.revisions.set(path, revision)
    // Removing first moves the path to the end of the map's order, and drops old bytes when the
    // new content is too large to keep.
    this.cache.delete(path)
    if (bytes) this.cache.set(path, bytes)
    // The first key is the one stored longest ago; reading from the cache doesn't move it back.
    if (this.cache.size > CACHE_MAX) this.cache.delete(this.cache.keys().next().value!)
  }

  private forget(path: string): void {
    this.cache.delete(path)
    this.revisions.delete(path)
  }

  async readFile(path: string) {
    const full = this.at(path)
    const cached = this.cache.get(full)
    // The cached array itself is handed out, so callers must not change it.
    if (cached) return cached
    try {
      const { bytes, revision } = await readDropboxFile(full)
      const known = this.revisions.get(full)
      // Has to come before `remember`, which overwrites the known revision. A first read has
      // nothing to compare with.
      if (known && known !== revision) this.foreign.add(full)
      await this.remember(full, bytes, revision)
      return bytes
    } catch (error) {
      if (says(error, 'not_found')) return null
      throw error
    }
  }
  async writeFile(path: string, data: Uint8Array | ArrayBuffer | Blob) {
    const full = this.at(path)
    const content = data instanceof Blob ? data : new Blob([await toBytes(data)])
    // One after the other: each starts from the revision that the one before made.
    await withKeyLock(`dropbox ${full}`, async () => {
      // Read inside the lock: otherwise two quick saves would both name the old revision and the
      // second would be refused.
      const known = this.revisions.get(full)
      try {
        await this.remember(full, content, await uploadDropboxFile(full, content, known))
        this.foreign.delete(full)
      } catch (error) {
        if (!known || !says(error, 'conflict')) throw error
        // The next write then names no revision, so a caller that repeats the save after this
        // error gets through.
        this.forget(full)
        throw new ChangedElsewhereError(path)
      }
    })
  }
  isForeign(path: string) {
    return this.foreign.has(this.at(path))
  }
  async deleteFile(path: string) {
    this.forget(this.at(path))
    try {
      await deleteDropboxFile(this.at(path))
    } catch (error) {
      if (!says(error, 'not_found')) throw error
    }
  }
  /** Fails where Dropbox does not answer: "no" would let a caller start the file anew. */
  async fileExists(path: string) {
    if (this.cache.has(this.at(path))) return true
    try {
      await getDropboxMetadata(this.at(path))
      return true
    } catch (error) {
      if (says(error, 'not_found')) return false
      throw error
    }
  }
  async readJSON<T>(path: string) {
    return parseJson<T>(await this.readFile(path).catch(() => null), path)
  }
  async writeJSON(path: string, value: unknown) {
    await this.writeFile(path, jsonBlob(value))
  }
  async listDirectory(path: string): Promise<StorageEntry[]> {
    try {
      // Cuts the last slash of `/Apps/` but leaves a lone `/`, as the pattern needs a character
      // before it.
      const entries = await listDropboxFolder(this.at(path).replace(/(.)\/$/, '$1'))
      return entries.map((entry) => ({ name: entry.name, type: entry['.tag'] === 'folder' ? 'directory' : 'file' }))
    } catch (error) {
      if (says(error, 'not_found')) return []
      throw error
    }
  }
  async createDirectory(path: string) {
    try {
      await createDropboxFolder(this.at(path).replace(/(.)\/$/, '$1'))
    } catch (error) {
      if (!says(error, 'conflict', 'already exists')) throw error
    }
  }
  renameDirectory(): Promise<void> {
    return Promise.reject(new Error('DropboxStorageBackend does not support directory rename.'))
  }
  clearCache(): void {
    // The revisions stay, so the next read can still notice a foreign change.
    this.cache.clear()
  }
}

/** The projects in a Dropbox folder, newest first. */
export async function listDropboxProjectManifests(root = dropboxSettings.rootFolder): Promise<ProjectManifest[]> {
  const folders = (await listDropboxFolder(root)).filter((entry) => entry['.tag'] === 'folder')
  const manifests = await Promise.all(
    folders.map(async ({ name, path_lower }) => {
      // A folder whose manifest can't be loaded is skipped, and the others are still listed.
      const bytes = await downloadDropboxFile(`${path_lower}/project.hesk`).catch(() => null)
      const manifest = parseRecord<ProjectManifest>(bytes)
      if (!manifest) console.warn(`Skipping folder ${name}: no valid project.hesk`)
      // It is opened by its folder, which may have been copied or renamed since the manifest noted it.
      return manifest ? { ...manifest, slug: name } : []
    }),
  )
  // `flat` drops the empty arrays of skipped folders; a manifest without a date sorts last.
  return manifests.flat().sort((a, b) => (b.updatedAt ?? '').localeCompare(a.updatedAt ?? ''))
}
