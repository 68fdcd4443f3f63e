import { saveState } from '../../hooks/saving/saveState.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { ExportMode } from '../../services/proPresenter/design/analyzeLayer.ts'
import { exportDesignsToProPresenter } from '../../services/proPresenter/design/designExporter.ts'
import { lastSegment } from '../../services/projectFolder/library/folderPaths.ts'
import { saveOverSource } from '../../services/proPresenter/editing/saveOverSource.ts'
import { readPresentationFile } from '../../services/proPresenter/libraryFiles.ts'
import { Presentation } from '../../services/proPresenter/schema/presentation.ts'
import { bytesOf, proFileOf } from '../../services/proPresenter/writing/mediaStores.ts'
import {
  pathInFolder,
  writeToProPresenterLibrary,
  type LibrarySaveResult,
} from '../../services/proPresenter/writing/writeToLibrary.ts'
import { createDesignPainter } from '../../exports/proPresenter/index.ts'
import { convertOpenDesigns, openDesignSources } from './designSources.ts'
import { linkedSource } from './openForEditing.ts'
import { buildSongProFile } from './songProFile.ts'

const { getState } = useEditorStore

/** A file that is built, and whose name is taken. */
export interface LibraryConflict {
  filename: string
  libraryPath: string
  blob: Blob
}
export interface SaveResult extends LibrarySaveResult {
  conflict?: LibraryConflict
}
interface SaveOptions {
  libraryPath?: string
  mode?: ExportMode
  onProgress?: (done: number, total: number) => void
}
/** "design" is the presentation that was opened from ProPresenter; "active-deck" the slides of the open file. */
export type SaveKind = 'song' | 'design' | 'active-deck'

const noContent = { success: false, message: 'No content to save.' }

/** The presentation that was opened from ProPresenter, as long as the editor has slides of it. */
export function importedDesignForSave(): { fileId: string; title: string } | null {
  const { ppImportedFileId: fileId, ppImportedName, ppImportedPath, slides } = getState()
  if (!fileId || !slides.some((slide) => slide.fileId === fileId)) return null
  const fileName = lastSegment(ppImportedPath ?? '').replace(/\.pro(bundle)?$/i, '')
  return { fileId, title: ppImportedName || fileName || 'Presentation' }
}

function openDeckForSave(): { fileId: string | null; title: string } {
  const { files, activeFileId: fileId } = getState()
  return { fileId, title: files.find(({ id }) => id === fileId)?.name || 'Presentation' }
}

async function buildLibraryProFile(
  kind: SaveKind,
  givenName: string,
  { mode = 'editable-text', onProgress }: SaveOptions,
) {
  if (kind === 'song') {
    const song = await buildSongProFile(givenName)
    return song && { filename: song.filename, blob: proFileOf(song.bytes as Uint8Array<ArrayBuffer>) }
  }
  const source = kind === 'design' ? importedDesignForSave() : openDeckForSave()
  const designs = source ? convertOpenDesigns(openDesignSources(source.fileId), mode) : []
  if (!source || !designs.length) return null
  const name = givenName.trim() || source.title
  const painter = createDesignPainter()
  return exportDesignsToProPresenter(designs, { name, format: 'pro', painter, keepsBakedTexts: false, onProgress })
}

async function writeBack(path: string): Promise<SaveResult> {
  const [source, { ppImportedFileId: fileId, files }] = [linkedSource(), getState()]
  const designs = convertOpenDesigns(openDesignSources(fileId), 'editable-text')
  if (source?.path !== path || !designs.length) return noContent
  let result: SaveResult = noContent
  const write = async () => (result = await saveOverSource(source, designs, createDesignPainter())).success
  // ProPresenter's file is the only home of a draft; one that has a place in a project is saved there besides.
  if (files.find(({ id }) => id === fileId)?.isDraft) await saveState.save(fileId!, write, noContent.message)
  else await write()
  return result
}

/** Two at once would each take the other's write for a change made in ProPresenter. */
let lastWriteBack: Promise<unknown> = Promise.resolve()

/** With `link`, into the file that the design was opened from; else as a new file, and never over one that is there. */
export async function saveToProPresenterLibrary(
  kind: SaveKind,
  name = '',
  link?: { path: string } | null,
  options: SaveOptions = {},
): Promise<SaveResult> {
  if (link?.path) {
    const saved = lastWriteBack.then(() => writeBack(link.path))
    lastWriteBack = saved.catch(() => {})
    return saved
  }
  const libraryPath = options.libraryPath ?? (await getState().resolvePPLibraryPath())
  if (!libraryPath)
    return {
      success: false,
      message: 'Could not determine a ProPresenter library location. Choose one in ProPresenter settings.',
    }
  const built = await buildLibraryProFile(kind, name, options)
  if (!built) return noContent
  const { filename, blob } = built
  if (!(await globalThis.desktopAPI?.proPresenter?.pathExists(pathInFolder(libraryPath, filename))))
    return writeToProPresenterLibrary(blob, filename, libraryPath)
  const message = `"${filename}" already exists in your ProPresenter library.`
  return { success: false, message, conflict: { filename, libraryPath, blob } }
}

/** Playlists know a presentation by its identifier, so the new one takes that of the one it replaces. */
export async function overwriteInLibrary({ filename, libraryPath, blob }: LibraryConflict): Promise<LibrarySaveResult> {
  const old = await readPresentationFile(pathInFolder(libraryPath, filename)).catch(() => null)
  const built = Presentation.decode(await bytesOf(blob))
  const bytes = Presentation.encode({ ...built, uuid: old?.uuid ?? built.uuid }).finish()
  return writeToProPresenterLibrary(proFileOf(bytes), filename, libraryPath, { overwrite: true })
}
