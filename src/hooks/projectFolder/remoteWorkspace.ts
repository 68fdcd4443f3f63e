import type { WorkspaceSnapshot } from '../../services/collab/workspaceRecords.ts'
import { holdWriteBack } from '../saving/autoSave.ts'
import { saveState } from '../saving/saveState.ts'
import { storeFilesOf } from '../collabSession/workspaceFiles.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { folderState, openProject } from './folderState.ts'
import { inProjectTurn, leaveOpenProject } from './openProject.ts'

/**
 * Shows another window's project in place of the own one, which is saved and closed first. Nothing of it is written
 * here. False when the user rather keeps the own project open.
 */
export const mountRemoteWorkspace = (workspace: WorkspaceSnapshot): Promise<boolean> =>
  inProjectTurn(async () => {
    if (!(await leaveOpenProject())) return false
    const ends = [holdWriteBack(), saveState.pause()]
    openProject.resumeSaving = () => ends.forEach((end) => end())
    useEditorStore.setState({
      currentProjectId: workspace.projectId,
      currentProjectName: workspace.projectName ?? '',
      files: storeFilesOf(workspace.files, []),
    })
    folderState.setState({ isRemoteWorkspaceMounted: true })
    useEditorStore.getState().setEditorMode('design')
    return true
  })

/** Empties the store before anything is saved again: the host's slides belong to no project of this window. */
export const unmountRemoteWorkspace = (): Promise<void> =>
  inProjectTurn(async () => {
    if (!folderState.getState().isRemoteWorkspaceMounted) return
    await leaveOpenProject({ mayLoseChanges: true })
    useEditorStore.getState().setEditorMode('home')
  })
