import { backendBase } from '../app/makerServices.ts'
import { pathWithIds, pcoSettings } from './pcoSettings.ts'
import {
  PcoRequestError,
  type PcoSongSummary,
  type PcoStatus,
  type PcoUser,
  type PlanningCenterClient,
  type PlanSummary,
} from './records.ts'
import { eventsPerPage, parsePcoEventInstances } from './resources.ts'

const send = (path: string, method = 'GET', body?: object) =>
  fetch(`${backendBase()}/api/pco${path}`, {
    method,
    credentials: 'include',
    signal: AbortSignal.timeout(pcoSettings.requestTimeoutMs),
    ...(body && { headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(body) }),
  })

async function ask(failure: string, path: string, method?: string, body?: object): Promise<Response> {
  const answer = await send(path, method, body)
  const isGone = method === 'DELETE' && answer.status === 404
  if (!answer.ok && !isGone) throw new PcoRequestError(failure, answer.status)
  return answer
}

async function readProxyJson<Content>(answer: Response, label: string): Promise<Content> {
  const text = await answer.text()
  if (/^(import |export |\/\*\*)/.test(text))
    throw new Error(
      'The Planning Center API is not available: this address serves source files. Name the backend in VITE_HESK_BACKEND_ADDRESS and run "npm start" again.',
    )
  try {
    return JSON.parse(text) as Content
  } catch {
    throw new Error(`Invalid JSON response from ${label}: ${text.slice(0, 100)}...`)
  }
}
const labelOf = (path: string) => `/api/pco${path.split('?')[0]}`
const read = async <Content>(failure: string, path: string) =>
  readProxyJson<Content>(await ask(failure, path), labelOf(path))

/** The backend says in its own words why a song was refused. */
async function write<Content>(path: string, method: string, body: object, failure: string, garbled = failure) {
  const answer = await send(path, method, body)
  if (answer.ok) return readProxyJson<Content>(answer, labelOf(path))
  const { error } = (await answer.json().catch(() => ({ error: garbled }))) as { error?: string }
  throw new PcoRequestError(error || failure, answer.status)
}

async function getStatus(): Promise<PcoStatus> {
  const answer = await send('/status').catch(() => null)
  return answer?.ok ? readProxyJson(answer, labelOf('/status')) : { authenticated: false }
}

const getAuthUrl = async (): Promise<string> => (await read<{ url: string }>('Failed to get auth URL', '/auth-url')).url

async function signIn(): Promise<PcoUser | null> {
  const popup = open(await getAuthUrl(), 'pco-auth', 'width=600,height=700,menubar=no,toolbar=no')
  const deadline = Date.now() + pcoSettings.signInTimeoutMs
  while (!popup?.closed) {
    if (Date.now() >= deadline) {
      popup?.close()
      throw new Error('Authentication timeout')
    }
    await new Promise((resolve) => setTimeout(resolve, pcoSettings.closedCheckMs))
  }
  const { authenticated, user } = await getStatus()
  return (authenticated && user) || null
}

const inPlan = (serviceTypeId: string | undefined, planId: string, below = '') =>
  pathWithIds`/plans/${planId}` + below + (serviceTypeId ? pathWithIds`?serviceTypeId=${serviceTypeId}` : '')
const itemPath = (serviceTypeId: string, planId: string, itemId: string) =>
  inPlan(serviceTypeId, planId, pathWithIds`/items/${itemId}`)
const liveAction = (action: string, failure: string) => async (serviceTypeId: string, planId: string) => {
  await ask(failure, inPlan(serviceTypeId, planId, `/live/${action}`), 'POST')
}

/** For a page without the host: the maker's backend holds the sign-in and answers in this program's records. */
export const proxyClient: PlanningCenterClient = {
  getStatus,
  signIn,
  disconnect: async () => {
    await ask('Failed to disconnect', '/disconnect', 'POST')
  },
  getPlans: async (count) =>
    (await read<{ plans: PlanSummary[] }>('Failed to fetch plans', `/plans?limit=${count}`)).plans,
  getPlanDetails: (planId, serviceTypeId) => read('Failed to fetch plan details', inPlan(serviceTypeId, planId)),
  getLiveStatus: (serviceTypeId, planId) =>
    read('Failed to fetch PCO Live status', inPlan(serviceTypeId, planId, '/live')),
  toggleLiveControl: liveAction('toggle-control', 'Failed to toggle PCO Live control'),
  goToNextLiveItem: liveAction('go-to-next-item', 'Failed to advance PCO Live'),
  goToPreviousLiveItem: liveAction('go-to-previous-item', 'Failed to reverse PCO Live'),
  async createPlanItem(serviceTypeId, planId, item) {
    const answer = await ask('Failed to add plan item', inPlan(serviceTypeId, planId, '/items'), 'POST', item)
    return readProxyJson(answer, 'plan items POST')
  },
  async updatePlanItem(serviceTypeId, planId, itemId, patch) {
    await ask('Failed to update plan item', itemPath(serviceTypeId, planId, itemId), 'PATCH', patch)
  },
  async reorderPlanItems(serviceTypeId, planId, sequence) {
    await ask('Failed to reorder plan items', inPlan(serviceTypeId, planId, '/item-reorder'), 'POST', { sequence })
  },
  deletePlanItem: async (...ids) => {
    await ask('Failed to delete plan item', itemPath(...ids), 'DELETE')
  },
  searchSongs: async (text) =>
    (await read<{ songs: PcoSongSummary[] }>('Failed to search songs', pathWithIds`/songs?search=${text}`)).songs,
  // The backend searches: no catalogue is kept here.
  invalidateSongCatalog() {},
  getSongDetails: (songId) => read('Failed to fetch song details', pathWithIds`/songs/${songId}`),
  updateArrangement(songId, arrangementId, chordChart, { arrangementName: name, ...meta } = {}) {
    const path = pathWithIds`/songs/${songId}/arrangements/${arrangementId}`
    return write(path, 'PATCH', { chordChart, name, ...meta }, 'Failed to update arrangement', 'Failed to update')
  },
  createSong: (title, meta) => write('/songs', 'POST', { title, ...meta }, 'Failed to create song'),
  async getUpcomingCalendarEvents(options) {
    const path = `/calendar/events?perPage=${eventsPerPage(options)}`
    return parsePcoEventInstances(await read('Failed to fetch calendar events', path))
  },
}
