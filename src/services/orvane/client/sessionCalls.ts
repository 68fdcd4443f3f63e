import type { LiveSnapshot } from '../snapshot/records.ts'
import type * as Records from './records.ts'
import { at, inSession, request, serviceLimits, type ServiceAccess, type SessionAccess } from './request.ts'

/** By it an echo of this launch's own advances and overlays is known. */
export const ADVANCE_ORIGIN_ID = crypto.randomUUID()
/** While a session broadcasts, the room's screens show a slide this much after its press, together with the phones. */
export const SHOW_AT_LEAD_MS = 120

const OWN_ECHO_MS = 3000
const pointedAt = new Map<string, number>()
/** Whether the service may still be telling of this slide because it was put on from here. */
export const advancedRecentlyByThisApp = (slideId: string): boolean =>
  Date.now() - (pointedAt.get(slideId) ?? -Infinity) < OWN_ECHO_MS

/** Counts from the answer too: a slow service tells of the change no earlier. */
async function pointAt<Answer>(pointers: Records.Pointers, sent: Promise<Answer>): Promise<Answer> {
  const note = () => Object.values(pointers).forEach(({ slideId }) => pointedAt.set(slideId, Date.now()))
  note()
  return sent.finally(note)
}

const publishing = { publishes: true }
const large = { publishes: true, limitMs: serviceLimits.largeCallMs }

export interface SignIn {
  token: string
  user: { id: string; name?: string }
}
export const loginWithHesk = (baseUrl: string, token: string) =>
  request<SignIn>({ baseUrl }, 'POST', '/auth/hesk', { body: { token } })
export const loginWithWordPress = (baseUrl: string, token: string) =>
  request<SignIn>({ baseUrl }, 'POST', '/auth/wordpress', { body: { token } })

export const createSession = (access: ServiceAccess, name: string | undefined, chat: Records.ChatSettings) =>
  request<Records.AudienceSession>(access, 'POST', '/sessions', { body: { name, settings: { version: 1, chat } } })

export async function startSessionWithSnapshot(
  access: SessionAccess,
  presentationSnapshot: LiveSnapshot,
  currentByFormat: Records.Pointers,
): Promise<{ publisherKey?: string; coOperatorChannel?: string }> {
  const body = { presentationSnapshot, currentByFormat }
  const started = inSession<Record<string, unknown> | undefined>(access, 'POST', '/start', body, large)
  const { publisherKey, coOperatorChannel } = (await pointAt(currentByFormat, started)) ?? {}
  return {
    ...(typeof publisherKey === 'string' && { publisherKey }),
    ...(typeof coOperatorChannel === 'string' && { coOperatorChannel }),
  }
}

/** Callers keep their pushes in order: see `inTurn` of the live session. */
export const updateSnapshot = (
  access: SessionAccess,
  presentationSnapshot: LiveSnapshot,
  currentByFormat: Records.Pointers,
) => pointAt(currentByFormat, inSession(access, 'POST', '/snapshot', { presentationSnapshot, currentByFormat }, large))

export const getSessionSnapshot = (access: SessionAccess) =>
  inSession<{ presentationSnapshot: unknown }>(access, 'GET', '/snapshot')

export const endSession = (access: SessionAccess, endCard?: Records.EndCard, runOfShow?: Records.RunOfShowEntry[]) =>
  inSession<Records.AudienceSession>(access, 'POST', '/end', { endCard, runOfShow }, large)

export const getStats = (access: SessionAccess) =>
  inSession<{ session: Records.AudienceSession; connected: number; receivers?: { counts: Record<string, number> } }>(
    access,
    'GET',
    '/stats',
  )
export const subscribePresenter = (access: SessionAccess) => inSession(access, 'POST', '/presenter/subscribe')
export const updateSessionSettings = (access: SessionAccess, chat: Records.ChatSettings) =>
  inSession(access, 'PUT', '/settings', { version: 1, chat })
export const advanceSlide = (access: SessionAccess, advance: Records.AdvanceRequest) =>
  inSession(access, 'POST', '/advance', advance, publishing)
export const setSessionOverlay = (access: SessionAccess, change: { action: string; slideId?: string }) =>
  inSession(access, 'POST', '/overlay', { ...change, originId: ADVANCE_ORIGIN_ID }, publishing)
export const setBackgroundPlayback = (access: SessionAccess, report: Records.BackgroundClock & { slideId: string }) =>
  inSession(access, 'POST', '/background-playback', report, publishing)

export const publishSessionManifest = (access: SessionAccess, manifest: Records.PreloadManifest) =>
  inSession<{ manifestVersion: number }>(access, 'PUT', '/manifest', manifest, large)
export const getSessionReadiness = (access: SessionAccess) => inSession<Records.Readiness>(access, 'GET', '/readiness')

export const MAX_ORG_RESOLVE_ITEMS = 50
export const resolveOrgAssets = async (access: ServiceAccess, items: Records.VerifiedItem[]) =>
  (await request<{ results: Records.ResolveAnswer[] }>(access, 'POST', '/assets/resolve', { body: { items } })).results
export const requestContentUploadUrl = (access: ServiceAccess, body: Records.UploadRequest) =>
  request<Records.UploadTicket>(access, 'POST', '/assets/upload-url', { body })
export const requestSessionUploadUrl = (access: SessionAccess, body: Records.UploadRequest) =>
  inSession<Records.UploadTicket>(access, 'POST', '/upload-url', body)

export const listSessions = (access: ServiceAccess) =>
  request<{ sessions: Records.AudienceSession[] }>(access, 'GET', '/sessions')
export const getReplay = (access: SessionAccess) =>
  inSession<Records.SessionReplay>(access, 'GET', '/replay', undefined, { limitMs: serviceLimits.largeCallMs })
export const getSessionRecord = (access: SessionAccess) => inSession<Records.SessionRecord>(access, 'GET', '/record')
export const shareSessionRecord = (access: SessionAccess) =>
  inSession<{ share: Records.ShareGrant; token: string }>(access, 'POST', '/record/shares', {})
export const revokeSessionRecordShare = (access: SessionAccess, grantId: string) =>
  inSession(access, 'DELETE', at`/record/shares/${grantId}`)
export const sessionRecordShareUrl = (shareToken: string, baseUrl: string): string =>
  baseUrl + at`/records/${shareToken}`

export const putOrgIdentity = (access: ServiceAccess, body: { name: string; logoUrl?: string; color?: string }) =>
  request(access, 'PUT', '/org/identity', { body })
export const requestOrgIdentityLogoUploadUrl = (access: ServiceAccess, logo: { hash: string; bytes: number }) =>
  request<{ uploadUrl?: string; publicUrl: string }>(access, 'POST', '/org/logo-upload-url', {
    body: { ...logo, ext: 'png', contentType: 'image/png' },
  })
export const getJoinAlias = (access: ServiceAccess) =>
  request<{ slug: string; url: string } | undefined>(access, 'GET', '/org/join-alias')

const JOIN_ALIAS_SLUG_PATTERN = /^[a-z0-9][a-z0-9-]{1,38}[a-z0-9]$/
const isValidJoinAliasSlug = (slug: string): boolean => JOIN_ALIAS_SLUG_PATTERN.test(slug)
/** A church's lasting address leads to its newest session, which need not be this one. */
export async function joinAliasReachesSession(slug: string, shortCode: string, baseUrl: string): Promise<boolean> {
  if (!isValidJoinAliasSlug(slug)) return false
  const reached = await request<{ shortCode?: string }>({ baseUrl }, 'GET', at`/join/${slug}`).catch(() => null)
  return reached?.shortCode === shortCode
}
