import {
  placeMediaOnSlide,
  replaceMediaSrcInSlides,
  type SourceReplacement,
} from '../../services/projectFolder/assets/mediaLayers.ts'
import type { PlaceableMedia } from '../../services/projectFolder/assets/placeableMedia.ts'
import { foldName, storeFileFilename } from '../../services/projectFolder/fileNames.ts'
import type {
  HeskFile,
  HeskSlide,
  PresentationSettings,
  SongBlock,
  StoreFile,
  StoreSlide,
} from '../../model/records.ts'
import { heskSlideToStoreSlide } from '../../model/slideConversion.ts'
import { enqueueKeyedWrite, fileWriteKey } from '../../services/projectFolder/project/fileWriteChain.ts'
import type { EditorGet } from '../editorStore/state.ts'
import { isCollabDocumentHeld } from '../collabDocument/documentRegistry.ts'
import { isFileContentConfirmed } from '../saving/loadedFiles.ts'
import { patchFile } from '../saving/fileActions.ts'
import { saveState } from '../saving/saveState.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { applyDeckEditToOpenFile, applyDeckEditToStoreSlides, type DeckEdit } from './deckEdits.ts'
import { isInOpenProject, nameInOpenProject } from './openProjectFiles.ts'

/** A presentation as its file holds it. */
export type Presentation = Partial<HeskFile>
/** Null declines: nothing is written. */
type Change = (base: Presentation, isFallback: boolean) => Presentation | null | undefined

const { getState: get, setState: set } = useEditorStore
const isRecord = (value: unknown): value is Presentation => typeof value === 'object' && value !== null

/** The file at this path as the editor's list has it, when its content is in the store. */
function findHeldFile(filePath: string): StoreFile | undefined {
  const name = nameInOpenProject(filePath)
  const isThere = (file: StoreFile) => name !== null && foldName(storeFileFilename(file)) === foldName(name)
  return get().files.find((file) => isFileContentConfirmed(file.id) && isThere(file))
}
const isSaved = (fileId: string) => !saveState.isDirty(fileId) && !saveState.hasFailed(fileId)
async function flushFile(fileId: string): Promise<boolean> {
  await get().flushAutoSaveNow()
  return isSaved(fileId)
}

/** The next save of an open file would undo a change made on disk: the store gets it, and saves it. */
async function changeHeldFile(file: StoreFile, change: Change): Promise<boolean> {
  const fields = { ...file, type: file.fileType } as unknown as Presentation
  let next: Presentation | null | undefined
  const edit: DeckEdit = ({ slides }) => {
    next = change({ ...fields, slides: slides as HeskSlide[] }, false)
    return next?.slides && next.slides !== slides ? { slides: next.slides } : null
  }
  applyDeckEditToOpenFile(get, file.id, edit)
  if (!next) return false
  const changed = (['presentationSettings', 'arrangements', 'song', 'timeline'] as const).filter(
    (key) => next![key] !== fields[key],
  )
  if (changed.length) patchFile({ set, get }, file.id, Object.fromEntries(changed.map((key) => [key, next![key]])))
  return flushFile(file.id)
}

async function changeOnDisk(filePath: string, fallback: Presentation, tag: string, change: Change): Promise<boolean> {
  const { heskfile, fs } = globalThis.desktopAPI!
  try {
    const read: unknown = await heskfile.read(filePath).catch(() => null)
    // The caller's copy is for a file that is missing, not for one that is locked or still in a cloud.
    if (!isRecord(read) && (await fs.exists(filePath))) throw new Error("The file can't be read right now")
    const next = isRecord(read) ? change(read, false) : change(fallback, true)
    if (!next) return false
    await heskfile.write(filePath, next)
    return true
  } catch (error) {
    console.error(`[${tag}] presentation write failed:`, filePath, error)
    return false
  }
}

async function changeFile(
  filePath: string,
  fallback: Presentation,
  { tag, what }: { tag: string; what: string },
  change: Change,
): Promise<boolean> {
  if (!globalThis.desktopAPI?.heskfile) {
    console.warn(`[${tag}] heskfile API unavailable — ${what} not persisted`)
    return false
  }
  const held = findHeldFile(filePath)
  if (held) return changeHeldFile(held, change)
  return enqueueKeyedWrite(fileWriteKey(filePath), () => changeOnDisk(filePath, fallback, tag, change))
}

export const persistSlideMediaToFile = (
  filePath: string,
  slideId: string,
  media: PlaceableMedia,
  placement: 'background' | 'foreground',
  fallback: Presentation,
): Promise<boolean> =>
  changeFile(filePath, fallback, { tag: 'media-drop', what: 'presentation' }, (base, isFallback) => {
    // The caller's copy has the media already.
    if (isFallback) return base
    const placed = placeMediaOnSlide(base, slideId, media, placement)
    if (!placed)
      console.warn('[media-drop] slide missing in on-disk presentation — write declined', { filePath, slideId })
    return placed
  })

export const persistPresentationSettingsToFile = (
  filePath: string,
  presentationSettings: PresentationSettings,
  fallback: Presentation,
): Promise<boolean> =>
  changeFile(filePath, fallback, { tag: 'presentation-settings', what: 'settings' }, (base) => ({
    ...base,
    presentationSettings,
  }))

/** A file that can't be read gets nothing: all else in it would be lost. */
export const writeSongToPresentationFile = (filePath: string, song: SongBlock): Promise<boolean> =>
  changeFile(filePath, {}, { tag: 'song', what: 'song block' }, (base, isFallback) => {
    if (!isFallback) return { ...base, song }
    console.warn('[song] on-disk presentation unreadable — write declined', filePath)
    return null
  })

export async function writeSrcUpgradesToPresentationFile(
  filePath: string,
  upgrades: SourceReplacement[],
  fallback: Presentation,
): Promise<boolean> {
  if (!upgrades.length) return false
  return changeFile(filePath, fallback, { tag: 'proxyVideoHeal', what: 'presentation' }, (base) => {
    const slides = base.slides && replaceMediaSrcInSlides(base.slides, upgrades).slides
    return slides && slides !== base.slides ? { ...base, slides } : null
  })
}

export const applySlideOpToPresentationFile = (
  filePath: string,
  fallback: Presentation,
  operation: (presentation: Presentation) => Presentation | null | undefined,
): Promise<boolean> =>
  changeFile(filePath, fallback, { tag: 'presentation-slide-op', what: 'change' }, (base) => operation(base))

export async function addSlideToOpenFile(filePath: string, slide: HeskSlide): Promise<boolean> {
  const file = findHeldFile(filePath)
  if (!file) return false
  const added = heskSlideToStoreSlide(structuredClone(slide), file.id, file.fileType) as unknown as HeskSlide
  const isWritten = await changeHeldFile(file, (base) => ({ ...base, slides: [...(base.slides ?? []), added] }))
  if (!isWritten) throw new Error(`"${file.name}" could not be saved`)
  return true
}

export interface DeckTarget {
  fileId?: string | null
  filePath?: string | null
  fallback: Presentation
}
/** Saves an edit of a deck: through the store when the editor has it open, else straight into its file. */
export async function saveDeckEdit(
  getState: EditorGet,
  setSlides: (slides: StoreSlide[]) => void,
  { fileId, filePath, fallback }: DeckTarget,
  edit: DeckEdit,
  applyOwn?: () => void,
): Promise<boolean> {
  const isHeld = () => Boolean(fileId) && isFileContentConfirmed(fileId!) && isInOpenProject(filePath)
  // Guests may have a shared one open: what they write in it must not lose the window that saves it.
  const isOpen = () => isHeld() && (getState().activeFileId === fileId || isCollabDocumentHeld(fileId!))
  const applyToOpenFile = applyOwn ?? (() => void applyDeckEditToOpenFile(getState, fileId!, edit))
  if (isOpen()) {
    applyToOpenFile()
    return flushFile(fileId!)
  }
  // Its older edits first: the disk gets the new one on top of them.
  if (fileId && isInOpenProject(filePath) && saveState.isDirty(fileId) && !(await flushFile(fileId))) return false
  if (!filePath) {
    console.warn('[deck-save] deck edit has no file to save into — deck has no path')
    return false
  }
  if (!globalThis.desktopAPI?.heskfile) return applySlideOpToPresentationFile(filePath, fallback, () => null)
  return enqueueKeyedWrite(fileWriteKey(filePath), async () => {
    const isWritten = await changeOnDisk(filePath, fallback, 'presentation-slide-op', (base) => {
      const next = edit({ slides: base.slides ?? [] })
      return next && { ...base, slides: next.slides as HeskSlide[] }
    })
    // Only what the disk has: else the store would show a change that nothing saves.
    // Opened meanwhile, its canvas has to follow too, or would undo the change with the next save.
    if (isWritten && isOpen()) applyToOpenFile()
    else if (isWritten && isHeld()) applyDeckEditToStoreSlides(getState, setSlides, fileId!, edit)
    return isWritten
  })
}
