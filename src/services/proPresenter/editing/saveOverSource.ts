/*
 * Saves edited slides back into the file that they were opened from, a plain presentation or a
 * zipped bundle. A record made at opening holds the baseline that edits are worked out against,
 * and the running order last known to be in the file. Each save compares signatures first, then
 * reads the file again, applies the edits to the baseline and writes in place, or to a copy if the
 * running order on disk is no longer the known one. The record is updated after the write, so the
 * next save depends on the one before it.
 */
import { lastSegment } from '../../projectFolder/library/folderPaths.ts'
import { isZip } from '../../projectFolder/packages/archive.ts'
import type { ProPresenterExportDesign } from '../design/convertDesign.ts'
import type { DesignPainter } from '../design/designSlides.ts'
import { openBundle } from '../reading/ProPresenterImporter.ts'
import { encodeOver } from '../schema/encodeOver.ts'
import { Presentation } from '../schema/presentation.ts'
import { freshUuid } from '../writing/elements.ts'
import { createBundle, proFileOf, storeBesideLibrary } from '../writing/mediaStores.ts'
import { stampedName, writeToProPresenterLibrary, type LibrarySaveResult } from '../writing/writeToLibrary.ts'
import {
  applyEdits,
  rememberOpened,
  isSameRunningOrder,
  signatureOf,
  type OpenedPresentation,
  type RunningOrder,
} from './openedPresentation.ts'

export interface SourceFile {
  /**
   * Stays the path that was opened, even after `savedAs` has moved on to a copy.
   */
  path: string
  /** The same, or the copy in which the slides go on. */
  savedAs: string
  opened: OpenedPresentation
  /** What the file held after it was last read or written here. */
  lastKnown: RunningOrder
  /** Of the slides as they were then. */
  signature: string
}

export const sourceFileOf = (
  path: string,
  presentation: Presentation,
  designs: readonly ProPresenterExportDesign[],
): SourceFile => {
  const opened = rememberOpened(presentation, designs)
  return { path, savedAs: path, opened, lastKnown: presentation, signature: signatureOf(opened, designs) }
}

const plainFile = (current: Presentation, bytes: Uint8Array = new Uint8Array()) => ({
  current,
  bytes,
  store: storeBesideLibrary(),
  pack: async (file: Uint8Array<ArrayBuffer>) => proFileOf(file),
})

/**
 * Only the name can tell a bundle here, as there are no bytes left to look at. A plain file is
 * made again from the presentation as it was opened.
 */
function inPlaceOfGone({ savedAs: path, opened }: SourceFile) {
  // Its media went with it.
  if (/\.probundle$/i.test(path)) throw new Error(`"${lastSegment(path)}" is no longer there.`)
  return plainFile(opened.presentation)
}

/** The file as it is now, with the way to write it in the same form. */
async function readSource(path: string) {
  const bytes = await globalThis.desktopAPI!.proPresenter.readFile(path)
  // The content decides the form, whatever the extension says.
  if (!isZip(bytes)) return plainFile(Presentation.decode(bytes), bytes)
  const { archive, entryName } = await openBundle(bytes)
  if (!entryName) throw new Error('No .pro file found in bundle')
  const entries: Record<string, Uint8Array> = {}
  for (const name of archive.names) entries[name] = (await archive.read(name))!
  const { store, pack } = createBundle(entries)
  const presentation = entries[entryName]!
  return {
    current: Presentation.decode(presentation),
    bytes: presentation,
    store,
    pack: (file: Uint8Array) => pack(entryName, file),
  }
}

/** Writes the edits into the file that the slides came from. Edits made in ProPresenter meanwhile are never replaced. */
export async function saveOverSource(
  source: SourceFile,
  designs: readonly ProPresenterExportDesign[],
  painter: DesignPainter,
): Promise<LibrarySaveResult> {
  const { savedAs: path, opened } = source
  const filename = lastSegment(path)
  const folder = path.slice(0, -filename.length)
  const signature = signatureOf(opened, designs)
  const isGone = !(await globalThis.desktopAPI!.proPresenter.pathExists(path))
  // A file that is gone is written even when no slide was changed.
  if (!isGone && signature === source.signature)
    return { success: true, message: `"${filename}" has no changes to save.` }
  const { current, bytes, store, pack } = isGone ? inPlaceOfGone(source) : await readSource(path)
  const order = await applyEdits(opened, designs, { presentationName: current.name, painter, store })
  const write = async (presentation: Presentation, name: string) =>
    writeToProPresenterLibrary(await pack(encodeOver(bytes, presentation)), name, folder, {
      overwrite: true,
    })
  // Only cues, groups and arrangements are compared. Other fields changed on disk cause no copy:
  // they come from `current` and stay.
  if (isGone || isSameRunningOrder(current, source.lastKnown)) {
    const result = await write({ ...current, ...order }, filename)
    // Reached only if the write didn't throw, so after an error the old signature still differs
    // and the next save tries again.
    Object.assign(source, { lastKnown: order, signature })
    return result
  }
  // The copy starts from the presentation as opened, not from the changed file, and has an id of
  // its own. Later saves go to it.
  const presentation = { ...opened.presentation, uuid: freshUuid() }
  const copy = await stampedName(folder, filename)
  await write({ ...presentation, ...order }, copy)
  Object.assign(source, { savedAs: folder + copy, opened: { ...opened, presentation }, lastKnown: order, signature })
  return { success: true, message: `"${filename}" was changed in ProPresenter meanwhile. Saved as "${copy}".` }
}
