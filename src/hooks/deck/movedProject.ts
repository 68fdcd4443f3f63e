import { isOneFolder } from '../../services/projectFolder/library/realFolders.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { moveProjectValues } from './deckMedia.ts'
import { noteMovedProject } from './storedMedia.ts'

/**
 * After a project's folder was renamed: the presentation that the console has loaded, and the slide on air, go on at the
 * new place. Their media keep their addresses, which the host follows, so that nothing on air is loaded anew.
 */
export function followMovedProject(from: string, to: string): void {
  noteMovedProject(from, to)
  const { ovcActivePresentationProjectPath: project, ...state } = useEditorStore.getState()
  const { ovcActivePresentationFilePath: file, ovcLiveSlide: live } = state
  if (live?.projectPath && isOneFolder(live.projectPath, from)) {
    moveProjectValues(live.projectPath, to)
    useEditorStore.setState({ ovcLiveSlide: { ...live, projectPath: to } })
  }
  if (!project || !isOneFolder(project, from)) return
  moveProjectValues(project, to)
  useEditorStore.setState({
    ovcActivePresentationProjectPath: to,
    ovcActivePresentationFilePath: file && to + file.slice(project.length),
  })
}
