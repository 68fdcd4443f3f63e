import type { ProjectFileRecord } from '../../../bridge/areas/project.ts'
import { currentStorageBackend } from './storage/currentStorageBackend.ts'
import { parseJson } from './storage/readRecord.ts'
import { toVersionedFs } from './storage/versionedFs.ts'
import { createWebProjectApi } from './storage/webProjectApi.ts'
import { snapshotFileNow } from './versionedFileWriter.ts'

const host = () => (globalThis.desktopAPI?.heskfile ? globalThis.desktopAPI : null)
const versions = () => host()?.heskfile ?? createWebProjectApi().heskfile
const readBytes = (path: string) => host()?.fs.readFile(path) ?? currentStorageBackend().readFile(path)

const plural = (count: number, word: string) => `${count} ${word}${count === 1 ? '' : 's'}`

/** The earlier states of a file that were kept when it was saved. Paths are those of the open project's files. */
export const fileVersions = {
  /** The latest first. */
  list: (path: string) => versions().listVersions(path),
  /** The state from before is kept as a version of its own. */
  restore: (path: string, versionId: string) => versions().restoreVersion(path, versionId),
  /** Keeps the file as it is on the disk now. */
  snapshot: (path: string): Promise<boolean> =>
    host()?.heskfile.snapshot(path) ?? snapshotFileNow(toVersionedFs(currentStorageBackend()), path),
  sizeOf: async (path: string): Promise<number | null> => {
    const api = host()
    const size = api ? (await api.fs.stat(path).catch(() => null))?.size : (await readBytes(path))?.length
    return size ?? null
  },
  read: async (path: string): Promise<ProjectFileRecord | null> => parseJson(await readBytes(path)),
  /** A few words by which a person knows the state again. */
  summarize(content: ProjectFileRecord | null): string {
    if (!content) return "can't be read"
    const { slides, pages } = content as { slides?: unknown[]; pages?: unknown[] }
    return slides ? plural(slides.length, 'slide') : pages ? plural(pages.length, 'page') : 'document'
  },
}
