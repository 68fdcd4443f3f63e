import { confirmService } from '../../services/app/confirmService.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { endsInTime } from '../../services/projectFolder/project/silentDrives.ts'
import {
  getCurrentProjectService,
  setCurrentProjectService,
} from '../../services/projectFolder/project/ProjectService.ts'
import { forgetAllCollabDocuments } from '../collabDocument/documentRegistry.ts'
import { initialCoreFields } from '../editorStore/coreFields.ts'
import { initialHistoryFields } from '../editorStore/historyPlaces.ts'
import type { EditorState } from '../editorStore/state.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { cancelAutoSave } from './autoSave.ts'
import { forgetFieldChanges } from './editWatch.ts'
import { forgetDiskWork } from './fileDiskWork.ts'
import { forgetLoadedFiles } from './loadedFiles.ts'
import { forgetProjectSwatches } from './projectSwatches.ts'
import { legacyTarget, projectTarget, saveState, sharedProjectTarget, swatchesTarget } from './saveState.ts'

/** Of everything that belongs to a project, what the store holds before one is opened. */
const emptyProject = (): Partial<EditorState> => ({
  ...initialCoreFields(),
  ...initialHistoryFields(),
  currentProjectName: '',
  availableFormats: [],
  backgroundEnabled: false,
  documents: [],
  activeDocumentId: null,
  handoffFileIdByDocumentId: {},
  fileUndoStack: [],
  fileRedoStack: [],
  fileEditCounts: {},
  openFileMutation: null,
  projectNameDirty: false,
  // Fields of slices that may not be there. A link to another program's file must not outlive the project.
  ...({
    manifest: null,
    activeDesignId: null,
    assetBaseUrl: '',
    snapshots: [],
    activeSnapshotId: null,
    ppImportedUUID: null,
    ppImportedFileId: null,
  } as object),
})

/** Lets go of the open project at once. Whatever is unsaved is lost: `saveBeforeLeaving` comes first. */
export function forgetProject(): void {
  cancelAutoSave()
  const project = getCurrentProjectService()
  project?.assetService.revokeAllUrls()
  project?.clearCache()
  setCurrentProjectService(null)
  getProjectFileService().closeProject()
  forgetAllCollabDocuments()
  forgetLoadedFiles()
  forgetDiskWork()
  forgetFieldChanges()
  forgetProjectSwatches()
  saveState.withoutMarks(() => useEditorStore.setState(emptyProject()))
  saveState.reset()
}

const namesOfUnsaved = (): string[] => {
  const { files, currentProjectName } = useEditorStore.getState()
  const names = files.filter((file) => saveState.isDirty(file.id)).map((file) => file.name)
  if (saveState.isDirty(swatchesTarget)) names.push('the project’s swatches')
  if (saveState.hasFailed(projectTarget) && !getProjectFileService().isReadOnly()) names.push('the project’s settings')
  if (saveState.hasFailed(sharedProjectTarget)) names.push('what you changed in the shared project')
  return saveState.isDirty(legacyTarget) ? [...names, currentProjectName || 'Untitled Project'] : names
}

/** In a sentence for the user, what the last save left behind; null when everything is written. */
export function describeUnsaved(): string | null {
  const names = namesOfUnsaved()
  const reason = useEditorStore.getState().saveError
  return names.length ? `Not everything could be saved: ${names.join(', ')}.${reason ? ` ${reason}.` : ''}` : null
}

async function saveEverything(): Promise<void> {
  const { getState } = useEditorStore
  await getState().flushAutoSaveNow()
  // Edits of the meantime.
  if (getState().isDirty) await getState().flushAutoSaveNow()
}

/** False when something could not be saved and the user wants to keep it. */
export async function saveBeforeLeaving(): Promise<boolean> {
  const isAnswered = await endsInTime(saveEverything())
  const unsaved = describeUnsaved()
  if (isAnswered && !unsaved) return true
  const silence = 'The project’s drive does not answer: your latest changes may not be on it.'
  return confirmService.confirm({
    title: isAnswered ? 'Close without saving?' : 'Close without waiting?',
    body: isAnswered ? `${unsaved} Closing loses these changes.` : `${silence} Closing now can lose them.`,
    confirmLabel: 'Close and lose changes',
    cancelLabel: 'Keep open',
    confirmColor: 'error',
    // It comes once the disk has failed or been silent for a while, when the person may be typing again.
    isCancelFocused: true,
  })
}
