import { access, mkdir, readdir, readFile, rename, unlink, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import type { VersionedFs } from '../../src/services/projectFolder/versionedFileWriter.ts'
import { isForeignLink } from '../projectLinks.ts'
import { sweepLeftovers } from './leftovers.ts'

export const pathExists = (path: string): Promise<boolean> =>
  access(path).then(
    () => true,
    () => false,
  )

const createHostVfs = (flush: boolean): VersionedFs => ({
  // A kept version can be a stranger's link, too.
  readFile: async (path) => ((await isForeignLink(path)) ? null : readFile(path).catch(() => null)),
  async writeFile(path, data) {
    await mkdir(dirname(path), { recursive: true })
    await sweepLeftovers(dirname(path))
    await writeFile(path, data, { flush })
  },
  rename,
  deleteFile: (path) => unlink(path).catch(() => {}),
  fileExists: pathExists,
  listDirectory: (path) => readdir(path).catch(() => []),
})

/** For what a person made. Waits for the disk: after a power cut an unflushed file can come back empty. */
export const hostVfs = createHostVfs(true)
/** For what can be made again, such as previews. */
export const quickVfs = createHostVfs(false)
