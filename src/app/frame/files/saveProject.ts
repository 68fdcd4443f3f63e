import type { EditorGet } from '../../../hooks/editorStore/state.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { projectFolder, type SyncAnswer } from '../../projectFolder.ts'
import { filePorts, type CopyAnswer } from './filePorts.ts'
import { fileDialogs } from './fileDialogs.ts'
import { laterState } from './laterState.ts'
import { messageOf, saveProgress } from './saveProgress.ts'

const noProject = 'No project open. Create or open a project first.'
const pickedFolderMs = 1500

async function saveToProPresenter(get: EditorGet): Promise<boolean> {
  const { ppImportedUUID: uuid, ppImportedPath: path, ppImportedName: name, ...state } = laterState(get)
  const { saveToProPresenter } = filePorts()
  // Another file is on the canvas: its Save has nothing to do with ProPresenter.
  if (!saveToProPresenter || !uuid || !path || state.ppImportedFileId !== state.activeFileId) return false
  state.saveCurrentLayersToVariant()
  try {
    const answer = await saveToProPresenter({ uuid, path, ...(name && { name }) })
    if (answer.ok) toastService.success(answer.message)
    else toastService.error(answer.message)
  } catch (error) {
    toastService.error(`Save failed: ${messageOf(error)}`)
  }
  return true
}

interface Wording {
  start: string
  done: (answer: SyncAnswer) => string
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
    saveProgress.fail(`Error: ${messageOf(error)}`)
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

function showCopied(answer: CopyAnswer, message: string, hideAfterMs: number): void {
  if (answer.success) saveProgress.done(message, hideAfterMs)
  else saveProgress.fail(`Error: ${answer.errors.join(', ')}`)
}

/** A page without the host keeps projects in the browser; the user's own folder is a copy. */
async function updatePageFolder(projectId: string): Promise<void> {
  await syncQuietly()
  const { pageFolders } = filePorts()
  if (!pageFolders || !(await pageFolders.hasRemembered(projectId))) return saveProjectToFolder()
  saveProgress.report('Updating project folder...', 0)
  try {
    const answer = await pageFolders.update(projectId, saveProgress.report)
    if (answer) return showCopied(answer, `Updated ${answer.filesCopied} files`, 1000)
    saveProgress.hide()
    await saveProjectToFolder()
  } catch (error) {
    console.error('Failed to update project folder:', error)
    saveProgress.fail(`Error: ${messageOf(error)}`)
  }
}

/** Save, as the user presses it. */
export async function save(get: EditorGet): Promise<void> {
  if (await saveToProPresenter(get)) return
  const { files, activeFileId } = get()
  if (files.find(({ id }) => id === activeFileId)?.isDraft) return get().openSavePresentationDialog(false)
  await get().flushAutoSaveNow()
  const { project, storageMode } = projectFolder()
  if (!project) return toastService.warning(noProject)
  if (storageMode === 'filesystem') return saveToFolder()
  if (storageMode === 'dropbox') return syncDropbox()
  return updatePageFolder(project.id)
}

export async function saveProjectToFolder(): Promise<void> {
  const { project } = projectFolder()
  if (!project) return toastService.warning(noProject)
  const { pageFolders } = filePorts()
  if (!pageFolders) return toastService.error('Your browser does not support saving to folders. Try Chrome or Edge.')
  await syncQuietly()
  const folder = await pageFolders.pick()
  if (!folder) return
  try {
    await pageFolders.remember(project.id, folder)
    saveProgress.report('Saving project folder...', 0)
    const answer = await pageFolders.copyInto(project.id, folder, saveProgress.report)
    showCopied(answer, `Saved ${answer.filesCopied} files to ${folder.name}`, pickedFolderMs)
  } catch (error) {
    console.error('Failed to save project folder:', error)
    saveProgress.fail(`Error: ${messageOf(error)}`)
  }
}

export async function saveToDropbox(): Promise<void> {
  const { project, storageMode } = projectFolder()
  if (!project) return toastService.warning(noProject)
  if (storageMode === 'dropbox') return syncDropbox()
  fileDialogs.open({ kind: 'dropbox', mode: 'save' })
}
