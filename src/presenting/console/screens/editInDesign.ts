import { closeProject } from '../../../hooks/projectFolder/openProject.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { openProjectAtPath } from '../../../projects/files/openProject.ts'
import { openProjectFile } from '../../../projects/files/openProjectFile.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { storeFileFilename } from '../../../services/projectFolder/fileNames.ts'
import { getProjectFileService } from '../../../services/projectFolder/project/ProjectFileService.ts'
import { isDeckInEditor } from '../deck/writeBack.ts'

const { getState, setState } = useEditorStore

function openedNow() {
  const { files, activeFileId } = getState()
  const [{ projectPath }, file] = [getProjectFileService(), files.find(({ id }) => id === activeFileId)]
  const filePath = projectPath && file ? `${projectPath}/files/${storeFileFilename(file)}` : null
  return projectPath ? { projectPath, filePath } : null
}

function openAgain(before: ReturnType<typeof openedNow>): Promise<unknown> {
  if (!before) return closeProject()
  const { projectPath, filePath } = before
  return filePath
    ? openProjectFile(projectPath, filePath)
    : openProjectAtPath(projectPath, { suppressEditorMode: true })
}

/** Opens a file on the canvas, and remembers the way back. What is on air stays there. False when the person was told why not. */
export async function openForDesign(
  projectPath: string | null,
  filePath: string | null,
  slideId?: string,
): Promise<boolean> {
  const context = getState().ctrlReturnContext
  const openedBefore = context ? context.openedBefore : openedNow()
  try {
    const file = projectPath && filePath ? await openProjectFile(projectPath, filePath) : null
    if (file === null) throw new Error(`${filePath} is not in its project`)
    if (!file) return false
    getState().setEditorMode('design')
    const { activeFileId: fileId, currentProjectPath } = getState()
    setState({
      ctrlReturnContext: { presentationName: 'Control', openedBefore, fileId, projectPath: currentProjectPath },
    })
    if (slideId) await getState().setActiveSlide(slideId)
    return true
  } catch (error) {
    console.error('[ovc] The slide could not be opened:', error)
    toastService.error('Failed to open presentation in Design.')
    return false
  }
}

/** Opens a slide of the loaded presentation on the canvas. */
export async function editSlideInDesign(slideId: string): Promise<unknown> {
  const { ovcActivePresentationProjectPath: projectPath, ovcActivePresentationFilePath: filePath } = getState()
  if (!isDeckInEditor(getState())) return openForDesign(projectPath, filePath, slideId)
  getState().setEditorMode('design')
  return getState().setActiveSlide(slideId)
}

/** With the file that was open before, or none: a console without a playlist presents that one. */
export async function returnToConsole(): Promise<void> {
  const { ctrlReturnContext: context, activeFileId, currentProjectPath } = getState()
  setState({ ctrlReturnContext: null, ctrlEditingButtonId: null, ctrlEditingButtonPageId: null })
  // Who opened another file meanwhile goes on with that one.
  if (context && context.fileId === activeFileId && context.projectPath === currentProjectPath)
    await openAgain(context.openedBefore).catch((error: unknown) =>
      console.warn('[ovc] The file that was open before could not be opened again:', error),
    )
  getState().setEditorMode('control')
}
