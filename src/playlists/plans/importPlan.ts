import { counted } from '../../services/app/amountTexts.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { errorText } from '../../services/app/errorText.ts'
import { toastService } from '../../services/app/toastService.ts'
import { restoredPlanningCenter, type PlanSummary } from '../../services/planningCenter/index.ts'
import { allItemsOf, linkedPlanItemIds, rowsOfPlan } from '../../services/playlists/plans/planRows.ts'
import { serviceStartOf } from '../../services/playlists/times.ts'
import { ensureLibraryReady } from '../../services/projectFolder/library/libraryReady.ts'
import { showNewPlaylist } from '../showPlaylist.ts'
import { isMissingSong, offerMissingSongs } from './missingSongs.ts'

export const planNameOf = ({ dates, title, id }: PlanSummary): string => dates || title || id
export const serviceTypeNameOf = ({ serviceTypeName }: PlanSummary): string => serviceTypeName || 'Unknown Service Type'

/** Whole or not at all: songs that the library lacks stand in it as placeholders. */
async function createPlaylistFromPlan(plan: PlanSummary) {
  const details = await (await restoredPlanningCenter()).getPlanDetails(plan.id, plan.serviceTypeId)
  await ensureLibraryReady()
  const { items, linked } = rowsOfPlan(details.items.length ? details.items : allItemsOf(details))
  const pcoLink = {
    serviceTypeId: plan.serviceTypeId ?? details.plan.serviceTypeId ?? '',
    serviceTypeName: serviceTypeNameOf(plan),
    planId: plan.id,
    planName: planNameOf(plan),
    lastSyncedAt: Date.now(),
    syncedItemIds: linkedPlanItemIds(items),
  }
  const content = { items, pcoLink, serviceStart: serviceStartOf(details.plan.serviceStartsAt) }
  const wanted = { name: pcoLink.planName, playlistType: 'hesk' as const, content }
  const { id } = await useEditorStore.getState().addPlaylist('', wanted)
  const found = items.filter((item) => item.kind === 'item' && !isMissingSong(item)).length
  return { playlistId: id, inOtherKey: found - linked, isPartial: details.hasUnreadItems }
}

/** Opens the new playlist, and offers to make the songs that it lacks. False when it failed; the person was told. */
export async function importPlan(plan: PlanSummary, how: { themeProjectId?: string; source?: string } = {}) {
  try {
    const { playlistId, inOtherKey, isPartial } = await createPlaylistFromPlan(plan)
    await showNewPlaylist(playlistId, how.source)
    if (isPartial) toastService.warning('The end of the plan is missing: Planning Center did not send all its items.')
    else if (inOtherKey)
      toastService.warning(`Check the key of ${counted(inOtherKey, 'song')}: the library's is not the plan's.`)
    void offerMissingSongs(playlistId, how.themeProjectId)
    return true
  } catch (error) {
    toastService.error(`Could not import the plan: ${errorText(error)}`)
    return false
  }
}
