import { create } from 'zustand'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import { runningPlaylist } from '../../hooks/playlists/runningPlaylist.ts'
import { restoredPlanningCenter } from '../../services/planningCenter/index.ts'
import { planItemIdOf } from '../../services/playlists/items.ts'
import { advancePcoLiveToItem } from '../../services/playlists/plans/pcoLive.ts'

/** Off at every start: a rehearsal in the week must not move the plan that the band follows. */
export const usePcoLiveDrive = create(() => ({ isEnabled: false }))

let generation = 0
let turn: Promise<void> = Promise.resolve()

/** Brings Planning Center Live to the active row. A run waits for the call under way, or it would count from too early. */
export function drivePcoLive(state: EditorState): void {
  const playlist = runningPlaylist(state)
  const item = playlist?.items.find(({ id }) => id === state.ovcActiveItemId)
  const [link, targetPcoItemId] = [playlist?.pcoLink, item && planItemIdOf(item)]
  if (!usePcoLiveDrive.getState().isEnabled || !link || !targetPcoItemId) return
  const own = ++generation
  const isStale = () => own !== generation || !usePcoLiveDrive.getState().isEnabled
  turn = turn.then(async () => {
    if (isStale() || !(await restoredPlanningCenter()).isConnected()) return
    await advancePcoLiveToItem({ ...link, targetPcoItemId, isStale })
  })
}
