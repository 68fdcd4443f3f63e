import { toastService } from '../../services/app/toastService.ts'
import { writeCollabSidecar } from '../../services/collabDocument/sidecar.ts'
import { storeFileFilename } from '../../services/projectFolder/fileNames.ts'
import type { HeskFile, StoreFile } from '../../model/records.ts'
import { healManifestSlides } from '../../model/slideHeals.ts'
import {
  getProjectFileService,
  type ProjectFileService,
} from '../../services/projectFolder/project/ProjectFileService.ts'
import { getEditorStore } from '../collabDocument/editorStoreBridge.ts'
import type { EditorGet, EditorState } from '../editorStore/state.ts'
import { areOnlyFieldsChanged, pendingFieldChanges, settleFieldChanges } from './editWatch.ts'
import { buildFileContent, slidesOfFile } from './fileContent.ts'
import { createIfMissing } from './fileDiskWork.ts'
import { filesPlaced, inTurnOfFile } from './fileTurns.ts'
import { refuseGoneFolder } from './goneFolder.ts'
import { legacyAutoSave } from './legacyAutoSave.ts'
import { isFileContentConfirmed } from './loadedFiles.ts'
import { saveProjectSwatches } from './projectSwatches.ts'
import { projectTarget, recordAutoSaveError, saveState, swatchesTarget, type SaveTarget } from './saveState.ts'
import { savingPorts } from './savingPorts.ts'

export const saveTiming = {
  /** After the last change. */
  delayMs: 2000,
  /** After the first unsaved change, however many follow it. */
  longestWaitMs: 9000,
  retryMs: 5000,
  /** After a write, so that pictures are made once for a series of saves. */
  previewsMs: 4000,
}
type Timer = ReturnType<typeof setTimeout>
declare global {
  /** The one autosave of the window that is due. */
  var __heskAutoSaveTimer: Timer | undefined
  /** By file id. */
  var __heskThumbnailRegenTimers: Map<string, Timer> | undefined
}
let retryTimer: Timer | undefined
const previewTimers = () => (globalThis.__heskThumbnailRegenTimers ??= new Map())

interface LaterFields {
  isDragging?: boolean
  transformInProgress?: unknown
}
const laterFields = (state: EditorState) => state as EditorState & LaterFields

function retryLater(get: EditorGet, target: SaveTarget): void {
  clearTimeout(retryTimer)
  retryTimer = setTimeout(() => {
    if (!get().isDirty || !saveState.hasFailed(target)) return
    if (getProjectFileService().isReadOnly()) retryLater(get, target)
    else get().triggerAutoSave()
  }, saveTiming.retryMs)
}

let holds = 0
const isWriteBackHeld = () => holds > 0
/**
 * Keeps autosave off until the answer is called: around restoring a version, and while the store holds another
 * machine's project. Edits of the meantime are saved afterwards, unless their files are gone.
 */
export function holdWriteBack(): () => void {
  holds++
  let isHeld = true
  return () => {
    if (!isHeld) return
    isHeld = false
    holds--
    if (!holds && saveState.dirtyTargets().length) scheduleAutoSave()
  }
}

/** Set while the working layers go into their slide: that is part of a save, and starts none. */
let isFolding = false
function foldWorkingLayers(get: EditorGet, fileId: string): void {
  const { activeFileId, activeSlideId, slides } = get()
  const slide = slides.find((one) => one.id === activeSlideId)
  if (!slide || (slide.fileId ?? activeFileId) !== fileId) return
  isFolding = true
  try {
    get().saveCurrentLayersToVariant()
  } finally {
    isFolding = false
  }
}

/** They come before the files whose layers point at them. A file is saved without them too. */
async function saveSwatches(get: EditorGet): Promise<void> {
  await saveProjectSwatches().catch((error: unknown) => {
    console.warn('[swatches] persist failed', error)
    retryLater(get, swatchesTarget)
  })
}

async function writeLoadedFile(get: EditorGet, service: ProjectFileService, file: StoreFile): Promise<boolean> {
  const { session } = service
  void Promise.resolve(savingPorts.media.refreshPosters()).catch(() => {})
  if (file.fileType !== 'document') await saveSwatches(get)
  const built = await buildFileContent(get(), get().files.find((one) => one.id === file.id) ?? file, service)
  // A document that lives elsewhere.
  if (!built) return true
  if (service.session !== session) throw new Error('The project was closed before the file was written')
  const filename = storeFileFilename(file)
  const written = await service.saveActiveFile(filename, built.content, file.id)
  if (!written) return false
  if (built.documentState && service.session === session)
    await writeCollabSidecar(service.getProjectBackend(), `files/${filename}`, built.documentState).catch(
      // The file decides: without its history it is still whole.
      (error: unknown) => console.warn('[triggerAutoSave] document state not stored:', error),
    )
  if (file.fileType === 'presentation') savingPorts.presenting.refreshFromSavedFile(file.id, written as HeskFile)
  return true
}

/** For a file that was never opened: its changed fields go into what the disk holds. */
async function writeFieldChanges(service: ProjectFileService, file: StoreFile): Promise<boolean> {
  const changes = pendingFieldChanges(file.id)
  // The save before wrote them, and had begun before the last of them was made.
  if (!changes && areOnlyFieldsChanged(file.id)) return true
  if (!changes) {
    console.warn(
      `[triggerAutoSave] Autosave skipped at flush — file "${file.id}" looks unloaded (content not yet confirmed). On-disk file left untouched.`,
    )
    toastService.warning('Autosave skipped — file looks unloaded')
    return false
  }
  if (service.isReadOnly()) return false
  const filename = storeFileFilename(file)
  const onDisk = await service.readFile<HeskFile>(filename)
  if (!onDisk) throw new Error(`"${file.name}" can't be read right now`)
  await service.writeFile(filename, { ...healManifestSlides(onDisk), ...changes, updatedAt: new Date().toISOString() })
  settleFieldChanges(file.id, changes)
  return true
}

function schedulePreviews(get: EditorGet, fileId: string): void {
  const timers = previewTimers()
  clearTimeout(timers.get(fileId))
  const timer = setTimeout(() => {
    timers.delete(fileId)
    const state = get()
    const file = state.files.find((one) => one.id === fileId)
    if (!file || file.fileType === 'document') return
    const filename = storeFileFilename(file)
    const options = {
      availableFormats: state.availableFormats,
      fileName: file.name,
      fileFolder: filename.slice(0, Math.max(0, filename.lastIndexOf('/'))),
      fileId,
      presentationBackgroundEnabled: file.presentationSettings?.backgroundEnabled,
      ...(file.themeId && { fileThemeId: file.themeId }),
    }
    void Promise.resolve(savingPorts.media.generatePreviews(slidesOfFile(state, fileId), options)).catch(() => {})
    void Promise.resolve(savingPorts.media.refreshExports(fileId)).catch(() => {})
  }, saveTiming.previewsMs)
  timers.set(fileId, timer)
}

const refusalOf = (service: ProjectFileService, file: StoreFile) =>
  service.isReadOnly()
    ? `"${file.name}" was not saved: this project can only be read`
    : `"${file.name}" was not saved: its content on disk is not the one that is open`

async function writeInTurn(
  get: EditorGet,
  service: ProjectFileService,
  session: number,
  fileId: string,
): Promise<void> {
  // Written by the job before this one, or deleted meanwhile: it must not come back.
  const file = get().files.find((one) => one.id === fileId)
  if (!file || file.isDraft || !saveState.isDirty(fileId) || service.session !== session) return
  // Before the save counts what it covers: the working layers are part of it.
  if (isFileContentConfirmed(fileId)) foldWorkingLayers(get, fileId)
  const write = async () => {
    await refuseGoneFolder(service)
    return isFileContentConfirmed(fileId) ? writeLoadedFile(get, service, file) : writeFieldChanges(service, file)
  }
  const isWritten = await saveState.save(fileId, write, refusalOf(service, file))
  if (isWritten && file.fileType !== 'document') schedulePreviews(get, fileId)
}

/** Writes one file of the open project, in its turn. Failures end in the save state and are tried again. */
export async function autoSaveFile(get: EditorGet, service: ProjectFileService, file: StoreFile): Promise<void> {
  const { session } = service
  try {
    await createIfMissing(file.id)
    await inTurnOfFile(get, service, file.id, () => writeInTurn(get, service, session, file.id))
    // A shared drive that is slow for a moment counts as one that can only be read.
    if (service.session === session && service.isReadOnly()) retryLater(get, file.id)
  } catch (error) {
    // Its words were given up with the project, or are in the one that was opened since.
    if (service.session !== session) return
    console.error('Auto-save failed:', error)
    recordAutoSaveError(file.id, error, 'Auto-save failed (project file write)')
    retryLater(get, file.id)
  }
}

/** Marks of files that the project no longer lists go: nothing can be written for them. */
function filesToSave(get: EditorGet): StoreFile[] {
  const { files } = get()
  return saveState.dirtyTargets().flatMap((target) => {
    const file = files.find((one) => one.id === target)
    if (!file && !target.startsWith('(')) saveState.forget(target)
    return file && !file.isDraft ? [file] : []
  })
}

/** Saves the project's own state, where somebody does. */
let saveProjectState: (() => Promise<void>) | null = null
export function setProjectStateWriter(write: (() => Promise<void>) | null): void {
  saveProjectState = write
}

async function saveAll(get: EditorGet): Promise<void> {
  const service = getProjectFileService()
  if (service.projectPath === null) return
  const { session } = service
  await saveSwatches(get)
  for (const file of filesToSave(get)) if (service.session === session) await autoSaveFile(get, service, file)
}

let dueAtTheLatest: Timer | undefined
function clearDueSave(): void {
  clearTimeout(globalThis.__heskAutoSaveTimer)
  clearTimeout(dueAtTheLatest)
  globalThis.__heskAutoSaveTimer = dueAtTheLatest = undefined
}

function scheduleAutoSave(): void {
  const get = getEditorStore().getState
  const save = () => {
    clearDueSave()
    if (!isWriteBackHeld() && get().autoSaveEnabled) void saveAll(get)
  }
  clearTimeout(globalThis.__heskAutoSaveTimer)
  globalThis.__heskAutoSaveTimer = setTimeout(save, saveTiming.delayMs)
  dueAtTheLatest ??= setTimeout(save, saveTiming.longestWaitMs)
}

const isProjectOpen = () => getProjectFileService().projectPath !== null

export function triggerAutoSave(get: EditorGet): void {
  const { activeFileId, currentProjectId, isDirty, files } = get()
  if (isFolding || isWriteBackHeld() || saveState.isQuiet()) return
  if (!isProjectOpen()) {
    if (currentProjectId) legacyAutoSave.schedule(get)
    return
  }
  const isUnloaded = activeFileId !== null && !isFileContentConfirmed(activeFileId)
  if (!isDirty && activeFileId && !isUnloaded) saveState.markDirty(activeFileId)
  const state = laterFields(get())
  if (!state.autoSaveEnabled || state.isDragging || state.transformInProgress) return
  const isListed = files.some((file) => file.id === activeFileId)
  if (isUnloaded && isListed && saveState.isDirty(activeFileId) && !pendingFieldChanges(activeFileId)) {
    console.warn(
      `[triggerAutoSave] Autosave skipped — file "${activeFileId}" looks unloaded (content not yet confirmed). On-disk file left untouched.`,
    )
    toastService.warning('Autosave skipped — file looks unloaded')
  }
  if (filesToSave(get).length || saveState.isDirty(swatchesTarget)) scheduleAutoSave()
}

/** Writes everything that is unsaved, and waits for writes that run already. */
export async function flushAutoSaveNow(get: EditorGet): Promise<void> {
  const typed = savingPorts.documents.flushEdits()
  if (typed) await typed
  clearDueSave()
  await legacyAutoSave.flush()
  if (isWriteBackHeld() || !isProjectOpen()) return
  const { activeFileId } = get()
  // The newest edit of the open slide may not have reached any list yet.
  if (activeFileId && isFileContentConfirmed(activeFileId)) foldWorkingLayers(get, activeFileId)
  // A copy that is still being written has no unsaved changes, and would be lost with the project that closes.
  await filesPlaced()
  await saveAll(get)
  if (saveState.isDirty(projectTarget)) await saveProjectState?.()
}

/** When the project closes: nothing that is due may run against the next one. */
export function cancelAutoSave(): void {
  clearDueSave()
  clearTimeout(retryTimer)
  for (const timer of previewTimers().values()) clearTimeout(timer)
  previewTimers().clear()
}
