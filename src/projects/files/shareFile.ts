import { errorText } from '../../services/app/errorText.ts'
import type { EditorGet } from '../../hooks/editorStore/state.ts'
import { describeUnsaved } from '../../hooks/saving/leaveProject.ts'
import { saveState } from '../../hooks/saving/saveState.ts'
import { download } from '../../services/app/download.ts'
import { toastService } from '../../services/app/toastService.ts'
import { projectFolder } from '../projectFolder.ts'
import { fileDialogs } from './fileDialogs.ts'
import { askWhereToSave, rememberFolderOf } from '../../services/app/saveLocation.ts'

async function saveThroughHost(blob: Blob, name: string): Promise<void> {
  const api = globalThis.desktopAPI!
  const filePath = await askWhereToSave({ title: 'Share as File', name, kind: 'Hesk File', ending: 'hesk' })
  if (!filePath) return
  await api.fs.writeFile(filePath, new Uint8Array(await blob.arrayBuffer()))
  rememberFolderOf(filePath)
  toastService.success(`Saved "${filePath.split(/[\\/]/).at(-1)}"`)
  await api.showItemInFolder(filePath).catch(() => {})
}

export async function handleShareAsFile(get: EditorGet): Promise<void> {
  const { files, activeFileId } = get()
  const file = files.find(({ id }) => id === activeFileId)
  if (!file) return toastService.info('Open a presentation or design to share it')
  try {
    // The package is made from what lies on disk.
    await get().flushAutoSaveNow()
    if (saveState.hasFailed(file.id)) throw new Error(describeUnsaved() ?? get().saveError!)
    const { packageFile } = await import('./packageFile.ts')
    const made = await packageFile(file)
    if (!made) return toastService.error("That file isn't part of an open project.")
    if (globalThis.desktopAPI?.showSaveDialog && globalThis.desktopAPI.fs)
      return await saveThroughHost(made.blob, made.suggestedFilename)
    download(made.blob, made.suggestedFilename)
    toastService.success(`Downloaded "${made.suggestedFilename}"`)
  } catch (error) {
    console.error('[TopMenuBar] Share as File failed:', error)
    toastService.error((error instanceof Error && error.message) || 'Could not build the file to share')
  }
}

let isGenerating = false
export async function handleGenerateAllExports(): Promise<void> {
  const { exportManager } = projectFolder()
  if (!exportManager?.generateAll) return toastService.warning('No project open.')
  if (isGenerating) return
  isGenerating = true
  toastService.info('Generating exports for all slides...')
  try {
    const results = await exportManager.generateAll((finished, total) => {
      if (finished % 2 === 0) toastService.info(`Generating exports (${Math.round((100 * finished) / total)}%)...`)
    })
    const count = results.filter(({ success }) => success).length
    const made = `Generated ${count} export${count === 1 ? '' : 's'}`
    const failed = results.length - count
    if (failed) toastService.warning(`${made}, ${failed} failed`)
    else toastService.success(made)
  } catch (error) {
    toastService.error(`Export generation failed: ${errorText(error)}`)
  } finally {
    isGenerating = false
  }
}

const notSupported = 'Direct manifest loading is no longer supported. Please use a .hesk project file.'
const unreadable = 'Error loading manifest file. Please ensure it is a valid JSON file.'

export async function handleManifestFile(file: File): Promise<void> {
  try {
    const text = await file.text()
    const manifest = JSON.parse(text) as object
    if (text.includes('"file_path"')) fileDialogs.open({ kind: 'manifest', manifest })
    else toastService.warning(notSupported)
  } catch (error) {
    console.error('Error loading manifest:', error)
    toastService.error(unreadable)
  }
}
export function handleExportManifest(get: EditorGet): void {
  const state = get()
  const modified = state.getModifiedManifest()
  if (!modified) return
  const blob = new Blob([JSON.stringify(modified, null, 2)], { type: 'application/json' })
  download(blob, `${state.manifest?.document?.name || 'design'}_manifest.json`)
}
