import { useCallback } from 'react'
import { errorText } from '../../services/app/errorText.ts'
import { restoredPlanningCenter } from '../../services/planningCenter/index.ts'
import { allItemsOf } from '../../services/playlists/plans/planRows.ts'
import type { PcoLink } from '../../services/playlists/records.ts'
import { ensureLibraryReady } from '../../services/projectFolder/library/libraryReady.ts'
import { useAnswer } from '../useAnswer.ts'

/** The items of a linked plan as they are now, all of them or none. */
export function usePlanItems({ planId, serviceTypeId }: PcoLink) {
  const read = useCallback(async () => {
    const details = await (await restoredPlanningCenter()).getPlanDetails(planId, serviceTypeId)
    // Else the library's songs would count as missing, and be made a second time.
    await ensureLibraryReady()
    return allItemsOf(details)
  }, [planId, serviceTypeId])
  const { value: planItems, error, isLoading } = useAnswer(read)
  return { planItems, isLoading, problem: error ? errorText(error, 'Could not load the PCO plan') : null }
}
