import { Zip, ZipPassThrough } from 'fflate'
import { randomBase36 } from '../model/ids.ts'
import { freeName } from '../services/projectFolder/fileNames.ts'
import { saveExport, tellSaved, type SaveTarget } from './saveTarget.ts'
import { withWorkFolder } from '../services/transcode/workFolder.ts'

export interface ExportArchive {
  /** Answers the path that it got: another one when that was taken. */
  add(path: string, data: Blob): Promise<string>
}
type Fill = (archive: ExportArchive) => Promise<void>
type ArchiveTarget = SaveTarget & { signal?: AbortSignal }

function archiveInto(write: (path: string, data: Uint8Array) => unknown): ExportArchive {
  const taken: string[] = []
  return {
    async add(wanted, data) {
      const path = freeName(wanted, taken)
      taken.push(path)
      await write(path, new Uint8Array(await data.arrayBuffer()))
      return path
    },
  }
}

async function freePath({ directory, filename }: SaveTarget) {
  const dot = filename.lastIndexOf('.')
  for (let number = 0; ; number++) {
    const finalFilename = number ? `${filename.slice(0, dot)}-${number}${filename.slice(dot)}` : filename
    const finalPath = `${directory}/${finalFilename}`
    if (!(await globalThis.desktopAPI!.fs.exists(finalPath))) return { finalPath, finalFilename }
  }
}

/** Another window may have taken the free name meanwhile; then there is a next one. */
async function moveToFreePath(packed: string, target: SaveTarget) {
  const { fs } = globalThis.desktopAPI!
  for (;;) {
    const place = await freePath(target)
    try {
      await fs.rename(packed, place.finalPath)
      return place
    } catch (error) {
      if (await fs.exists(place.finalPath)) continue
      await fs.deleteFile(packed).catch(() => {})
      throw error
    }
  }
}

/** The host packs what lies in a folder, so that the page never holds more than one file. */
async function packThroughHost({ signal, ...target }: ArchiveTarget, fill: Fill): Promise<void> {
  const { fs, zip } = globalThis.desktopAPI!
  const written = await withWorkFolder('archive-export', async (folder) => {
    await fill(archiveInto((path, data) => fs.writeFile(`${folder}/${path}`, data)))
    const packed = `${target.directory}/.${target.filename}.tmp-${randomBase36(8)}`
    await zip.createFromDir({ sourceDir: folder, outputPath: packed })
    // Packing hundreds of pictures takes its time, and "Cancel" is there to the end.
    if (signal?.aborted) await fs.deleteFile(packed)
    signal?.throwIfAborted()
    return moveToFreePath(packed, target)
  })
  tellSaved(written)
}

async function packInPage(target: SaveTarget, fill: Fill): Promise<void> {
  const parts: Blob[] = []
  let failure: Error | null = null
  const zip = new Zip((error, chunk) => {
    failure ??= error
    // The browser keeps large ones outside the page's memory.
    if (chunk) parts.push(new Blob([chunk as Uint8Array<ArrayBuffer>]))
  })
  await fill(
    archiveInto((path, data) => {
      const entry = new ZipPassThrough(path)
      zip.add(entry)
      entry.push(data, true)
    }),
  )
  zip.end()
  if (failure) throw failure
  await saveExport(target, new Blob(parts, { type: 'application/zip' }))
}

/** Makes one archive and saves it. A failure, or the signal, leaves none. */
export const saveArchive = (target: ArchiveTarget, fill: Fill): Promise<void> =>
  target.directory ? packThroughHost(target, fill) : packInPage(target, fill)
