import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { REACTION_OVERLAY_ID, repaintOverlaysOnOutputs } from '../../presenting/console/forAudience/index.ts'
import { REACTION_OVERLAY_HOLD_MS } from '../../services/orvane/client/index.ts'
import { REACTION_FADE_MS } from './overlayLayers.ts'

const { getState, setState } = useEditorStore
let timer: ReturnType<typeof setTimeout> | undefined
export const isReactionShown = (): boolean => timer !== undefined

function setLeave(ovcReactionLeaveStartAtHostMs: number | null): void {
  if (ovcReactionLeaveStartAtHostMs === getState().ovcReactionLeaveStartAtHostMs) return
  setState({ ovcReactionLeaveStartAtHostMs })
  if (getState().ovcActiveOverlayIds.includes(REACTION_OVERLAY_ID)) void repaintOverlaysOnOutputs()
}

/** The newest reaction stands for a moment and then fades. `onGone`: it is no longer to be seen. */
export function ovcNoteReaction(onGone: () => void): void {
  clearTimeout(timer)
  setLeave(null)
  timer = setTimeout(() => {
    setLeave(Date.now())
    timer = setTimeout(() => {
      timer = undefined
      onGone()
      // Not earlier: the sign would be back for a moment.
      setLeave(null)
    }, REACTION_FADE_MS)
  }, REACTION_OVERLAY_HOLD_MS)
}
