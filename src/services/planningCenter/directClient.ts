import { getPlanDetailsDirectly, getPlansDirectly, planPath } from './directPlans.ts'
import {
  createSongDirectly,
  createSongSearch,
  getSongDetailsDirectly,
  updateArrangementDirectly,
} from './directSongs.ts'
import { forgetSignIn, getDirectStatus, pcoRequest, startDesktopOAuth } from './pcoSession.ts'
import { pathWithIds } from './pcoSettings.ts'
import {
  PcoRequestError,
  type NewPlanItem,
  type PlanItemPatch,
  type PlanningCenterClient,
  type PlanSummary,
} from './records.ts'
import { eventsPerPage, parsePcoEventInstances, parsePcoLiveStatus, type Answer, type ListAnswer } from './resources.ts'

async function ask(failure: string, path: string, method?: string, data?: object): Promise<Response> {
  const answer = await pcoRequest(path, method, data)
  const isGone = method === 'DELETE' && answer.status === 404
  if (!answer.ok && !isGone) throw new PcoRequestError(`${failure} (${answer.status})`, answer.status)
  return answer
}
const itemPath = (serviceTypeId: string, planId: string, itemId: string) =>
  planPath(serviceTypeId, planId) + pathWithIds`/items/${itemId}`

const liveAction = (action: string, failure: string) => async (serviceTypeId: string, planId: string) => {
  await ask(failure, `${planPath(serviceTypeId, planId)}/live/${action}`, 'POST')
}

async function getLiveStatus(serviceTypeId: string, planId: string) {
  const path = `${planPath(serviceTypeId, planId)}/live?include=current_item_time,items`
  return parsePcoLiveStatus((await (await ask('Failed to fetch PCO Live status', path)).json()) as Answer)
}

async function createPlanItem(serviceTypeId: string, planId: string, item: NewPlanItem) {
  const { title, itemType, sequence, songId, lengthSec, description } = item
  const answer = await ask('Failed to add plan item', `${planPath(serviceTypeId, planId)}/items`, 'POST', {
    type: 'Item',
    attributes: {
      title,
      item_type: itemType,
      sequence,
      ...(lengthSec && { length: lengthSec }),
      ...(description && { description }),
    },
    ...(songId && { relationships: { song: { data: { type: 'Song', id: songId } } } }),
  })
  return { id: ((await answer.json()) as Required<Answer>).data.id }
}

async function updatePlanItem(serviceTypeId: string, planId: string, id: string, patch: PlanItemPatch) {
  const attributes = { title: patch.title, length: patch.lengthSec, description: patch.description }
  const path = itemPath(serviceTypeId, planId, id)
  await ask('Failed to update plan item', path, 'PATCH', { type: 'Item', id, attributes })
}

async function reorderPlanItems(serviceTypeId: string, planId: string, sequence: string[]) {
  const path = `${planPath(serviceTypeId, planId)}/item_reorder`
  await ask('Failed to reorder plan items', path, 'POST', { type: 'ItemReorder', attributes: { sequence } })
}

async function getUpcomingCalendarEventsDirectly(options?: { perPage?: number }) {
  const query = `filter=future&order=starts_at&include=event&per_page=${eventsPerPage(options)}`
  const answer = await pcoRequest(`/calendar/v2/event_instances?${query}`)
  if (!answer.ok) throw new PcoRequestError('Failed to fetch calendar events', answer.status)
  return parsePcoEventInstances((await answer.json()) as ListAnswer)
}

/** Calls Planning Center itself. A plan that was listed can be read without naming its service type. */
export function createDirectClient(findListed: (planId: string) => PlanSummary | undefined): PlanningCenterClient {
  return {
    getStatus: getDirectStatus,
    signIn: startDesktopOAuth,
    disconnect: forgetSignIn,
    getPlans: getPlansDirectly,
    getPlanDetails: (planId, serviceTypeId) => getPlanDetailsDirectly(planId, serviceTypeId, findListed(planId)),
    getLiveStatus,
    toggleLiveControl: liveAction('toggle_control', 'Failed to toggle PCO Live control'),
    goToNextLiveItem: liveAction('go_to_next_item', 'Failed to advance PCO Live'),
    goToPreviousLiveItem: liveAction('go_to_previous_item', 'Failed to reverse PCO Live'),
    createPlanItem,
    updatePlanItem,
    reorderPlanItems,
    deletePlanItem: async (...ids) => {
      await ask('Failed to delete plan item', itemPath(...ids), 'DELETE')
    },
    ...createSongSearch(),
    getSongDetails: getSongDetailsDirectly,
    updateArrangement: updateArrangementDirectly,
    createSong: createSongDirectly,
    getUpcomingCalendarEvents: getUpcomingCalendarEventsDirectly,
  }
}
