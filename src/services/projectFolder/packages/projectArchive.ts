import { hostFs } from '../project/workspaceFolders.ts'
import { openArchive, type Archive } from './archive.ts'

/** An entry's name in the archive, and its path below the folder that it is unpacked into. */
export interface EntryPlace {
  name: string
  path: string
}
export interface EntryWork {
  /** The share is 0 to 1 of the whole work. */
  onProgress: (path: string, share: number) => void
  signal?: AbortSignal
}
export interface ProjectArchive extends Archive {
  unpack(folder: string, entries: EntryPlace[], work: EntryWork): Promise<void>
}

/** Follows what the host does to one archive or folder, and ends it when the signal says so. */
export async function followHost(target: string, { onProgress, signal }: EntryWork, run: () => Promise<unknown>) {
  signal?.throwIfAborted()
  const { zip } = globalThis.desktopAPI!
  const end = zip.onProgress((step) => {
    if (step.target === target) onProgress(step.name, step.share)
  })
  const cancel = () => zip.cancel(target)
  signal?.addEventListener('abort', cancel)
  try {
    await run()
  } catch (error) {
    signal?.throwIfAborted()
    throw error
  } finally {
    signal?.removeEventListener('abort', cancel)
    end()
  }
}

async function openInMemory(bytes: Uint8Array): Promise<ProjectArchive> {
  const archive = await openArchive(bytes)
  return {
    ...archive,
    async unpack(folder, entries, { onProgress, signal }) {
      const fs = hostFs()!
      for (const [index, { name, path }] of entries.entries()) {
        signal?.throwIfAborted()
        const target = `${folder}/${path}`
        await fs.mkdir(target.slice(0, target.lastIndexOf('/')))
        await fs.writeFile(target, (await archive.read(name)) ?? new Uint8Array())
        onProgress(path, (index + 1) / entries.length)
      }
    },
  }
}

async function openOnDisk(archivePath: string): Promise<ProjectArchive> {
  const { zip } = globalThis.desktopAPI!
  const names = await zip.list(archivePath)
  if (!names) throw new Error('Could not read that .heskproject file.')
  return {
    names,
    read: (name) => zip.readEntry(archivePath, name),
    unpack: (folder, entries, work) => followHost(folder, work, () => zip.unpack({ archivePath, folder, entries })),
  }
}

/** Of bytes, or of a file's path: that one stays on the disk, since with a few videos it is larger than a page can hold. */
export const openProjectArchive = (archive: Uint8Array | string): Promise<ProjectArchive> =>
  typeof archive === 'string' ? openOnDisk(archive) : openInMemory(archive)
