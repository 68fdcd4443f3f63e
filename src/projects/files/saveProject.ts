import { errorText } from '../../services/app/errorText.ts'
import type { EditorGet } from '../../hooks/editorStore/state.ts'
import { describeUnsaved } from '../../hooks/saving/leaveProject.ts'
import { toastService } from '../../services/app/toastService.ts'
import type { SyncResult } from '../../hooks/saving/editorProjectSync.ts'
import { projectFolder } from '../projectFolder.ts'
import {
  canPickFolders,
  getStoredDirectoryHandle,
  pickProjectFolder,
  storeDirectoryHandle,
} from '../../services/projectFolder/storage/directoryHandleStore.ts'
import { syncProjectToDirectory } from '../../services/projectFolder/storage/privateStorage.ts'
import { filePorts } from './filePorts.ts'
import { fileDialogs } from './fileDialogs.ts'
import { saveProgress } from './saveProgress.ts'

export const noProject = 'No project open. Create or open a project first.'

async function saveToProPresenter(get: EditorGet): Promise<boolean> {
  const { ppImportedUUID: uuid, ppImportedPath: path, ppImportedName: name, ...state } = get()
  const { saveToProPresenter } = filePorts()
  // Another file is on the canvas: its Save has nothing to do with ProPresenter.
  if (!saveToProPresenter || !uuid || !path || state.ppImportedFileId !== state.activeFileId) return false
  state.saveCurrentLayersToVariant()
  try {
    const answer = await saveToProPresenter({ uuid, path, ...(name && { name }) })
    if (answer.ok) toastService.success(answer.message)
    else toastService.error(answer.message)
  } catch (error) {
    toastService.error(`Save failed: ${errorText(error)}`)
  }
  return true
}

interface Wording {
  start: string
  done: (answer: SyncResult) => string
  failed: string
}
async function syncWithProgress({ start, done, failed }: Wording): Promise<void> {
  saveProgress.report(start, 0)
  try {
    const answer = await projectFolder().syncToFolder()
    if (answer.success) saveProgress.done(done(answer))
    else saveProgress.fail(`Error: ${answer.errors.join(', ')}`)
  } catch (error) {
    console.error(failed, error)
    saveProgress.fail(`Error: ${errorText(error)}`)
  }
}

function saveToFolder(): Promise<void> {
  const { project, folderName } = projectFolder()
  const name = project?.name || folderName || 'project folder'
  return syncWithProgress({
    start: `Saving "${name}"...`,
    done: ({ variantsSync: count }) => `Saved "${name}"${count > 0 ? ` (${count} slide variants)` : ''}`,
    failed: 'Failed to save to filesystem folder:',
  })
}
const syncDropbox = () =>
  syncWithProgress({
    start: 'Saving to Dropbox...',
    done: () => 'Saved to Dropbox',
    failed: 'Failed to save to Dropbox:',
  })

async function syncQuietly(): Promise<void> {
  try {
    const answer = await projectFolder().syncToFolder()
    if (!answer.success) console.error('Failed to sync to V2 folder:', answer.errors)
  } catch (error) {
    console.error('Failed to sync to V2 folder:', error)
  }
}

interface Copying {
  start: string
  done: (filesCopied: number) => string
  failed: string
  hideAfterMs: number
}
async function copyInto(projectId: string, folder: FileSystemDirectoryHandle, copying: Copying): Promise<boolean> {
  saveProgress.report(copying.start, 0)
  try {
    const answer = await syncProjectToDirectory(projectId, folder, saveProgress.report)
    if (answer.success) saveProgress.done(copying.done(answer.filesCopied), copying.hideAfterMs)
    else saveProgress.fail(`Error: ${answer.errors.join(', ')}`)
    return answer.success
  } catch (error) {
    console.error(copying.failed, error)
    saveProgress.fail(`Error: ${errorText(error)}`)
    return false
  }
}

/** A page without the host keeps projects in the browser; the user's own folder is a copy. */
async function updatePageFolder(projectId: string): Promise<void> {
  const folder = await getStoredDirectoryHandle(projectId)
  if (!folder) return handleSaveProjectToFolder()
  await syncQuietly()
  await copyInto(projectId, folder, {
    start: 'Updating project folder...',
    done: (count) => `Updated ${count} files`,
    failed: 'Failed to update project folder:',
    hideAfterMs: 1000,
  })
}

/** Another window saves what it shares with this one. */
function tellWhoSaves(): void {
  const unsaved = describeUnsaved()
  if (unsaved) toastService.warning(unsaved)
  else toastService.info('The window that shares this project saves it.')
}

/** Save, as the user presses it. */
export async function handleSave(get: EditorGet): Promise<void> {
  if (await saveToProPresenter(get)) return
  const { files, activeFileId } = get()
  if (files.find(({ id }) => id === activeFileId)?.isDraft) return get().openSavePresentationDialog(false)
  await get().flushAutoSaveNow()
  const { project, storageMode, isRemoteWorkspaceMounted } = projectFolder()
  if (isRemoteWorkspaceMounted) return tellWhoSaves()
  if (!project) return toastService.warning(noProject)
  // What follows saves the project's own state, and would report that as a success.
  const unsaved = describeUnsaved()
  if (unsaved) return saveProgress.fail(`Save failed — your latest changes are not on disk yet. ${unsaved}`)
  if (storageMode === 'filesystem') return saveToFolder()
  if (storageMode === 'dropbox') return syncDropbox()
  return updatePageFolder(project.id)
}

/** A draft gets its place; everything else becomes one file, beside the project that stays open. */
export async function saveAs(get: EditorGet): Promise<void> {
  const { files, activeFileId } = get()
  if (files.find(({ id }) => id === activeFileId)?.isDraft) return get().openSavePresentationDialog(false)
  const { project } = projectFolder()
  if (!files.length && !get().slides.length)
    return toastService.warning(
      project ? `"${project.name}" has no files yet, so there is nothing to save.` : noProject,
    )
  try {
    const isSaved = await get().saveProjectToFileAs((percent, message) => saveProgress.report(message, percent))
    if (isSaved) saveProgress.done('Saved!', 1500)
    else saveProgress.hide()
  } catch (error) {
    saveProgress.fail(`Error: ${errorText(error)}`)
  }
}

export async function handleSaveProjectToFolder(): Promise<void> {
  const { project } = projectFolder()
  if (!project) return toastService.warning(noProject)
  if (!canPickFolders())
    return toastService.error('Your browser does not support saving to folders. Try Chrome or Edge.')
  await syncQuietly()
  const folder = await pickProjectFolder()
  if (!folder) return
  const isCopied = await copyInto(project.id, folder, {
    start: 'Saving project folder...',
    done: (count) => `Saved ${count} files to ${folder.name}`,
    failed: 'Failed to save project folder:',
    hideAfterMs: 1500,
  })
  // Not remembered, it is only asked for again.
  if (isCopied) await storeDirectoryHandle(project.id, folder).catch(() => {})
}

export async function handleSaveToDropbox(): Promise<void> {
  const { project, storageMode } = projectFolder()
  if (!project) return toastService.warning(noProject)
  if (storageMode === 'dropbox') return syncDropbox()
  fileDialogs.open({ kind: 'dropbox', mode: 'save' })
}
