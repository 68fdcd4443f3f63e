import type { EditorGet } from '../../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { confirmService } from '../../../services/app/confirmService.ts'
import { projectFolder } from '../../projectFolder.ts'

/** Everything typed so far is on disk, or the user knows that it isn't and goes on. */
export async function saveBeforeLeaving(get: EditorGet): Promise<boolean> {
  await get().flushAutoSaveNow()
  const { isDirty, saveStatus, currentProjectName } = get()
  if (!isDirty || saveStatus !== 'error') return true
  return confirmService.confirm({
    title: 'Some changes are not saved',
    body: `The latest changes in "${currentProjectName ?? 'this project'}" could not be written.\n\nStay to try again, or close the project and lose them.`,
    confirmLabel: 'Close and lose them',
    cancelLabel: 'Stay',
    confirmColor: 'error',
  })
}

/** False when the project stays open. */
export async function leaveProject(get: EditorGet): Promise<boolean> {
  if (!(await saveBeforeLeaving(get))) return false
  await projectFolder().closeProject()
  const noLink = { ppImportedUUID: null, ppImportedPath: null, ppImportedName: null, ppImportedFileId: null }
  // Kept, it would send the next project's Save to ProPresenter.
  useEditorStore.setState(noLink as object)
  return true
}
