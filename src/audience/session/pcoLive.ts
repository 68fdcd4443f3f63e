import { runningPlaylist } from '../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { usePcoLiveDrive } from '../../playlists/running/index.ts'
import { errorText } from '../../services/app/errorText.ts'
import { isStillLive, logFailure } from './access.ts'

const { getState, setState } = useEditorStore
const planningCenter = async () => (await import('../../services/planningCenter/index.ts')).restoredPlanningCenter()

/** Only a control that was taken here is given back. */
let taken: { serviceTypeId: string; planId: string } | null = null

/** Takes control of the plan's live view, unless somebody has it. */
export async function takePcoLiveControl(sessionId: string): Promise<void> {
  const link = runningPlaylist(getState())?.pcoLink
  if (!link || !usePcoLiveDrive.getState().isEnabled) return
  try {
    const provider = await planningCenter()
    if (!provider.isConnected()) return
    const { hasController } = await provider.getLiveStatus(link.serviceTypeId, link.planId)
    if (!isStillLive(sessionId)) return
    if (!hasController) await provider.toggleLiveControl(link.serviceTypeId, link.planId)
    if (!hasController) taken = link
    if (isStillLive(sessionId)) setState({ ovPcoLiveDriveStatus: 'active', ovPcoLiveDriveError: null })
  } catch (error) {
    logFailure('[ov] PCO Live take-control failed (non-fatal):')(error)
    if (isStillLive(sessionId)) setState({ ovPcoLiveDriveStatus: 'error', ovPcoLiveDriveError: errorText(error) })
  }
}

export async function releasePcoLiveControl(): Promise<void> {
  const link = taken
  taken = null
  try {
    if (link) await (await planningCenter()).toggleLiveControl(link.serviceTypeId, link.planId)
  } catch (error) {
    logFailure('[ov] PCO Live control was not given back:')(error)
  }
}
