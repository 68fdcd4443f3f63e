import { describeUnsaved, saveBeforeLeaving } from '../../hooks/saving/leaveProject.ts'
import { isShowRunning } from '../../hooks/showRunning.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { ensureLibraryReady } from '../../services/projectFolder/library/libraryReady.ts'
import { projectFolder } from '../projectFolder.ts'
import { setWorkspaceRoot, type WorkspaceSetup } from './setWorkspaceRoot.ts'

export type WorkspaceSwitch = ({ ok: true } & WorkspaceSetup) | { ok: false; reason: string }

const isLiveText =
  "Can't switch workspaces while an output is armed or a Orvane session is live — end the session and disarm outputs, then try again."

/** Why the workspace must stay now, in words for the user. */
export function workspaceSwitchBlockReason(): string | null {
  const state = useEditorStore.getState()
  const isSessionLive = (state as { ovStatus?: string }).ovStatus === 'live'
  return isShowRunning(state) || isSessionLive ? isLiveText : null
}

/** Moves the running editor to another folder. Rejects with a sentence when the folder can't be used. */
export async function switchWorkspaceRoot(path: string, onReady: () => void = () => {}): Promise<WorkspaceSwitch> {
  const blocked = workspaceSwitchBlockReason()
  if (blocked) return { ok: false, reason: blocked }
  if (!(await saveBeforeLeaving()))
    return { ok: false, reason: describeUnsaved() ?? 'The open project was kept, and with it the workspace.' }
  const setup = await setWorkspaceRoot(path)
  onReady()
  // Left open, it would take new files that belong into this workspace.
  await projectFolder().closeProject({ mayLoseChanges: true })
  useEditorStore.getState().setEditorMode('home')
  await ensureLibraryReady()
  return { ok: true, ...setup }
}
