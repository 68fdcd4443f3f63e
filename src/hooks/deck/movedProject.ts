import { folderKey } from '../../services/projectFolder/storage/scopeBackend.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { moveProjectValues } from './deckMedia.ts'
import { noteMovedProject } from './storedMedia.ts'

/**
 * After a project's folder was renamed: the presentation that the console has loaded goes on at the new place. Its media
 * keep their addresses, which the host follows, so that nothing on air is loaded anew.
 */
export function followMovedProject(from: string, to: string): void {
  noteMovedProject(from, to)
  const { ovcActivePresentationProjectPath: project, ovcActivePresentationFilePath: file } = useEditorStore.getState()
  if (!project || folderKey(project) !== folderKey(from)) return
  moveProjectValues(project, to)
  useEditorStore.setState({
    ovcActivePresentationProjectPath: to,
    ovcActivePresentationFilePath: file && to + file.slice(project.length),
  })
}
