import { once } from 'node:events'
import type { Dirent } from 'node:fs'
import { mkdir, open, readdir, type FileHandle } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { ZipFile } from 'yazl'

export interface ZipFolderOptions {
  sourceDir: string
  outputPath: string
  /** Bare names of the files to take; all when there are none. */
  include?: string[]
}

const versionsFolderName = '.hesk-versions'
/** From here on an archive needs the larger fields, and has to say so before a file's last byte is read. */
const largeFileBytes = 0xf000_0000

async function* listFiles(folder: string, below = ''): AsyncGenerator<{ path: string; name: string; entry: Dirent }> {
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    const [path, name] = [join(folder, entry.name), below + entry.name]
    if (entry.name === versionsFolderName) continue
    if (entry.isDirectory()) yield* listFiles(path, `${name}/`)
    else if (entry.isFile()) yield { path, name, entry }
  }
}

const openIfThere = (path: string): Promise<FileHandle | null> =>
  open(path).catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return null
    throw error
  })

/** Packs a folder without its versions, one file after the other. */
export async function zipFolder({ sourceDir, outputPath, include = [] }: ZipFolderOptions) {
  const wanted = new Set(include)
  await mkdir(dirname(outputPath), { recursive: true })
  const output = await open(outputPath, 'w')
  const own = await output.stat()
  const zip = new ZipFile()
  const target = output.createWriteStream()
  const packed = zip.outputStream as Readable
  zip.once('error', (error: Error) => packed.destroy(error))
  const written = pipeline(packed, target)
  // Awaited below; a full disk may fail it while a file is still being opened.
  written.catch(() => {})

  let entries = 0
  const add = async (path: string, name: string) => {
    const file = await openIfThere(path)
    if (!file) return
    const { dev, ino, size, mtime, mode } = await file.stat()
    // An archive that lies in the folder would pack itself.
    if (dev === own.dev && ino === own.ino) return file.close()
    const contents = file.createReadStream()
    zip.addReadStream(contents, name, { mtime, mode, compressionLevel: 6, forceZip64Format: size > largeFileBytes })
    try {
      await Promise.race([once(contents, 'close'), written])
    } finally {
      contents.destroy()
    }
    entries += 1
  }
  try {
    for await (const { path, name, entry } of listFiles(sourceDir))
      if (!wanted.size || wanted.has(entry.name)) await add(path, name)
    zip.end()
    await written
  } catch (error) {
    packed.destroy()
    throw error
  }
  return { bytes: target.bytesWritten, entries }
}
