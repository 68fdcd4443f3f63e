import { useEffect } from 'react'
import { projectFolder } from '../../projects/projectFolder.ts'
import { describeUnsaved } from '../../hooks/saving/leaveProject.ts'
import { saveState } from '../../hooks/saving/saveState.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { flushPlaylists } from '../../playlists/index.ts'
import { isAnyWriteWaiting } from '../../services/projectFolder/project/fileWriteChain.ts'
import { lockedWorkDone } from '../../services/projectFolder/project/projectPathLock.ts'

declare global {
  /** Asked by the host before it closes, quits or reloads the window. */
  var __heskFlushBeforeQuit: (() => Promise<string | null>) | undefined
  /** Asked when that takes long. */
  var __heskHasUnsavedWork: (() => boolean) | undefined
  /** Told when the person closes all the same. */
  var __heskGiveUpUnsaved: (() => void) | undefined
}

async function flushProject(): Promise<void> {
  await useEditorStore
    .getState()
    .flushAutoSaveNow()
    .catch(() => {})
  await projectFolder().flushSync()
}

/** Only the person can say where a take belongs. */
const describeTake = (): string | null =>
  useEditorStore.getState().tlRecording?.target ? 'The timing that you recorded has not been saved yet.' : null

/** What this leaves behind, the host asks about before it closes the window. */
async function flushBeforeQuit(): Promise<string | null> {
  // Some fields write what is typed in them only when they are left.
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  // Side by side: a project on a silent drive must not hold up the workspace's files.
  const [lostChange] = await Promise.all([flushPlaylists(), flushProject().catch(() => {})])
  // Schedules, and what the console changed in a file that the editor doesn't hold.
  await lockedWorkDone()
  // That work may have changed what is open, as a theme does that was just being applied.
  if (useEditorStore.getState().isDirty) await flushProject().catch(() => {})
  return describeUnsaved() ?? lostChange ?? describeTake()
}

export function useFlushBeforeQuit(): void {
  // They stay when a crash takes the screens away: the store still holds the last changes.
  useEffect(() => {
    globalThis.__heskFlushBeforeQuit = flushBeforeQuit
    globalThis.__heskHasUnsavedWork = () => isAnyWriteWaiting() || describeUnsaved() !== null
    globalThis.__heskGiveUpUnsaved = saveState.giveUp
  }, [])
}
