import { storeFileFilename } from '../../services/projectFolder/fileNames.ts'
import { fileVersions } from '../../services/projectFolder/fileVersions.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { forgetCollabDocument } from '../collabDocument/documentRegistry.ts'
import { shownFileId } from '../documents/documentSlides.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { holdWriteBack } from './autoSave.ts'
import { patchFile } from './fileActions.ts'
import { documentsOf } from './fileContent.ts'
import { inTurnOfFile } from './fileTurns.ts'
import { isFileContentConfirmed } from './loadedFiles.ts'
import { clearCanvas } from './openFileView.ts'
import { asListed } from './projectFiles.ts'
import { saveState } from './saveState.ts'

/** Where a file of the open project lies, as its versions know it; null when it is on no disk yet. */
export function versionedPathOf(fileId: string): string | null {
  const file = useEditorStore.getState().files.find((one) => one.id === fileId)
  const { projectPath } = getProjectFileService()
  return file && !file.isDraft && projectPath !== null ? `${projectPath}/files/${storeFileFilename(file)}` : null
}

/** Whatever the window still holds of the file would overwrite the restored one with its next save. */
function forgetContent(fileId: string): void {
  const { getState: get, setState: set } = useEditorStore
  saveState.withoutMarks(() => {
    if (get().activeFileId === fileId) clearCanvas(set, get)
    forgetCollabDocument(fileId)
    set({
      files: get().files.map((file) => (file.id === fileId ? asListed(file) : file)),
      slides: get().slides.filter((slide) => slide.fileId !== fileId),
      documents: documentsOf(get()).filter((document) => document.id !== fileId),
    })
    // Its steps lead back to slides that are no longer there. Those of other files stay.
    get().clearFileHistory(fileId)
  })
  saveState.forget(fileId)
}

/** `write` gives a file of the open project other content, which the editor then shows. */
export async function replaceFileAndReload(fileId: string, write: () => Promise<unknown>): Promise<void> {
  const { getState: get, setState: set } = useEditorStore
  if (getProjectFileService().isReadOnly()) throw new Error('This project can only be read, so nothing was restored.')
  await get().flushAutoSaveNow()
  if (saveState.isDirty(fileId)) throw new Error('Your latest changes could not be saved, so nothing was restored.')
  // Beside a document that is being read, its presentation is the active file.
  const isShown = [get().activeFileId, shownFileId(get())].includes(fileId)
  const nameNow = () => [...documentsOf(get()), ...get().files].find((one) => one.id === fileId)?.name
  const name = nameNow()
  const release = holdWriteBack()
  try {
    await inTurnOfFile(get, getProjectFileService(), fileId, async () => {
      await write()
      forgetContent(fileId)
    })
    if (isShown) await get().setActiveFile(fileId, { keepEditorMode: true })
    // The console, the pictures of its slides and its exports follow when it is saved.
    if (isShown && isFileContentConfirmed(fileId)) saveState.markDirty(fileId)
    // It was renamed since: on the disk and in every list it has its new name.
    if (name && nameNow() !== name) {
      patchFile({ set, get }, fileId, { name })
      get().updateDocumentMetadata(fileId, { name })
    }
  } finally {
    release()
  }
}

/** Puts an earlier version in the file's place. The state from before, with its latest edits, becomes a version. */
export const restoreVersionAndReload = (filePath: string, versionId: string, fileId: string): Promise<void> =>
  replaceFileAndReload(fileId, () => fileVersions.restore(filePath, versionId))
