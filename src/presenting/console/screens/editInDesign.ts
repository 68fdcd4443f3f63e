import { openProjectFile } from '../../../app/index.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { isDeckInEditor } from '../deck/writeBack.ts'

const { getState } = useEditorStore

/** Opens a slide of the loaded presentation on the canvas. What is on air stays there. */
export async function editSlideInDesign(slideId: string): Promise<void> {
  const { ovcActivePresentationProjectPath: projectPath, ovcActivePresentationFilePath: filePath } = getState()
  try {
    const isOpen =
      isDeckInEditor(getState()) || (projectPath && filePath && (await openProjectFile(projectPath, filePath)))
    if (isOpen === null) throw new Error(`${filePath} is not in its project`)
    if (!isOpen) return
    getState().setEditorMode('design')
    await getState().setActiveSlide(slideId)
  } catch (error) {
    console.error('[ovc] The slide could not be opened:', error)
    toastService.error('Failed to open presentation in Design.')
  }
}
