import { toastService } from '../../services/app/toastService.ts'
import { requestFileHydrationAndWait } from '../../services/collab/fileHydration.ts'
import { workspaceCollab } from '../../services/collab/workspaceCollab.ts'
import { saveState, sharedProjectTarget } from '../saving/saveState.ts'
import { collabStatus, isCurrentSession, type CollabSession } from './currentSession.ts'
import { getFileRoom, openRoomIds, setOwnEditHandler } from './fileRooms.ts'

export const hostWatchTiming = {
  /** A connection that breaks for a moment is back before anybody needs to know. */
  graceMs: 3000,
}
const unreachable = 'The window that shares this project can’t be reached'

/** A host that starts anew holds only the file that it shows: without it in a room, nobody saves what is written there. */
async function bringHostIntoRooms(): Promise<boolean> {
  const isIn = async (fileId: string) =>
    (await requestFileHydrationAndWait(fileId)).status === 'ok' || getFileRoom(fileId) === null
  return (await Promise.all(openRoomIds().map(isIn))).every(Boolean)
}

/** On a guest: only the host saves, so what is edited without it must not pass for saved. */
export function watchHost(session: CollabSession): () => void {
  const awareness = workspaceCollab.getAwareness()!
  let timer: ReturnType<typeof setTimeout> | undefined
  let isAway = false
  let isEdited = false

  const report = () => saveState.fail(sharedProjectTarget, new Error(unreachable))
  const tell = () => {
    collabStatus.merge({ isHostMissing: true })
    toastService.warning(`${unreachable}. What you change now is saved once it is back.`, 8000)
    if (isEdited) report()
  }
  const welcome = async () => {
    collabStatus.merge({ isHostMissing: false })
    const isSafe = !isEdited || (await bringHostIntoRooms())
    if (!isCurrentSession(session) || isAway) return
    if (!isSafe) return report()
    isEdited = false
    saveState.forget(sharedProjectTarget)
  }
  const check = () => {
    if (!isCurrentSession(session) || isAway !== workspaceCollab.isHostPresent()) return
    isAway = !isAway
    clearTimeout(timer)
    if (isAway) timer = setTimeout(tell, hostWatchTiming.graceMs)
    else void welcome()
  }
  setOwnEditHandler(() => {
    if (!isAway) return
    isEdited = true
    if (collabStatus.get().isHostMissing) report()
  })
  awareness.on('change', check)
  check()
  return () => {
    awareness.off('change', check)
    clearTimeout(timer)
    setOwnEditHandler(() => {})
  }
}
