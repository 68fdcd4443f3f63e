import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { loadCalendarSource, planSource } from '../../services/calendar/sources.ts'
import { restoredPlanningCenter } from '../../services/planningCenter/index.ts'

const freshForMs = 5 * 60_000
const { getState } = useEditorStore
let reads = 0

async function readPlans() {
  const pcoConnected = await restoredPlanningCenter().then(
    (service) => service.isConnected(),
    () => false,
  )
  if (!pcoConnected) return { pcoConnected, plans: [], error: null }
  // Planning Center answers its next plans, whatever the range.
  const range = { start: new Date(), end: new Date() }
  const { events, error } = await loadCalendarSource(planSource, { range, labelOfDestination: () => undefined })
  return { pcoConnected, plans: events, error }
}

/** Into the store. Plans that are shown stay when a later read fails. */
export async function refreshUpcomingPlans({ force = false } = {}): Promise<void> {
  const cache = getState().homeCalendarCache
  if (!force && cache && !cache.error && Date.now() - cache.fetchedAt < freshForMs) return
  const read = ++reads
  const answer = await readPlans()
  if (read !== reads) return
  if (answer.error && cache?.plans.length)
    return console.warn('[UpcomingSundayWidget] background plan refresh failed', answer.error)
  getState().setHomeCalendarCache({ ...answer, fetchedAt: Date.now() })
}

// Also while another screen is shown: what was read belongs to the account before.
globalThis.addEventListener?.('pco-auth-changed', () => void refreshUpcomingPlans({ force: true }))
