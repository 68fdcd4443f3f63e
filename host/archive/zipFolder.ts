import type { Dirent } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { writeArchive } from './writeArchive.ts'

export interface ZipFolderOptions {
  sourceDir: string
  outputPath: string
  /** Bare names of the files to take; all when there are none. */
  include?: string[]
}

const versionsFolderName = '.hesk-versions'

async function* listFiles(folder: string, below = ''): AsyncGenerator<{ path: string; name: string; entry: Dirent }> {
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    const [path, name] = [join(folder, entry.name), below + entry.name]
    if (entry.name === versionsFolderName) continue
    if (entry.isDirectory()) yield* listFiles(path, `${name}/`)
    else if (entry.isFile()) yield { path, name, entry }
  }
}

/** Packs a folder without its versions, one file after the other. */
export function zipFolder({ sourceDir, outputPath, include = [] }: ZipFolderOptions) {
  const wanted = new Set(include)
  return writeArchive(outputPath, async (archive) => {
    for await (const { path, name, entry } of listFiles(sourceDir))
      if (!wanted.size || wanted.has(entry.name)) await archive.addFile(path, name)
  })
}
