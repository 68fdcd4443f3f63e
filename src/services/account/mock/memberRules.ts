import { invitableRoles, normalizeEmail, type OrgRole } from '../orgBackend.ts'
import { isPendingInvite, type Membership, type MemoryOrgStore } from './MemoryOrgStore.ts'

const statuses = { 'bad-request': 400, forbidden: 403, 'not-found': 404, conflict: 409, 'invite-expired': 410 }
export type RuleResult =
  | { ok: true; membership: Membership }
  | { ok: false; status: number; code: keyof typeof statuses }
export const refuse = (code: keyof typeof statuses): RuleResult => ({ ok: false, status: statuses[code], code })

export const INVITE_LIFETIME_MS = 14 * 86_400_000
/** Stands for an invited person until they sign in. No user's id holds a "#". */
export const placeholderId = (email: string): string => `invite#${normalizeEmail(email)}`

interface Request {
  orgId: string
  now: number
}
export interface ActorRequest extends Request {
  actorUserId: string
}
type TargetRequest = ActorRequest & { userId: string }

function mayManage(store: MemoryOrgStore, { orgId, actorUserId }: ActorRequest): boolean {
  const actor = store.getMembership(orgId, actorUserId)
  return actor?.status === 'active' && (actor.role === 'owner' || actor.role === 'admin')
}
const isInvitable = (role: OrgRole) => invitableRoles.some((invitable) => invitable === role)

function readBack(store: MemoryOrgStore, orgId: string, userId: string, outcome: 'ok' | 'conflict'): RuleResult {
  if (outcome === 'conflict') return refuse('conflict')
  const membership = store.getMembership(orgId, userId)
  return membership ? { ok: true, membership } : refuse('not-found')
}

export function inviteMember(
  store: MemoryOrgStore,
  request: ActorRequest & { email: string; role: OrgRole },
): RuleResult {
  const { orgId, actorUserId, role, now } = request
  const email = normalizeEmail(request.email)
  if (!email.includes('@') || !isInvitable(role)) return refuse('bad-request')
  if (!mayManage(store, request)) return refuse('forbidden')
  const userId = placeholderId(email)
  if (store.listMemberships(orgId).some((row) => row.email === email && row.status === 'active'))
    return refuse('conflict')
  // No list shows an expired invitation, so nobody could take it away to send a new one.
  const former = store.getMembership(orgId, userId)
  if (isPendingInvite(former) && now > former.inviteExpiresAt!) store.releaseMembership(orgId, userId, 'pending', now)
  const times = { invitedBy: actorUserId, invitedAt: now, inviteExpiresAt: now + INVITE_LIFETIME_MS }
  const row: Membership = { orgId, userId, email, role, status: 'pending', source: 'invite', ...times }
  return readBack(store, orgId, userId, store.addPendingMembership(row))
}

export function approveJoin(store: MemoryOrgStore, request: TargetRequest): RuleResult {
  const { orgId, actorUserId, userId, now } = request
  if (!mayManage(store, request)) return refuse('forbidden')
  return readBack(store, orgId, userId, store.approveJoinRequest(orgId, userId, actorUserId, now))
}

/** For somebody who has proved that the e-mail is theirs. */
export function redeemInvite(
  store: MemoryOrgStore,
  request: Request & { userId: string; verifiedEmail: string },
): RuleResult {
  const { orgId, userId, now } = request
  const invite = store.getMembership(orgId, placeholderId(request.verifiedEmail))
  if (!isPendingInvite(invite)) return refuse('not-found')
  if (now <= invite.inviteExpiresAt!) return readBack(store, orgId, userId, store.acceptInvite(invite, userId, now))
  store.releaseMembership(orgId, invite.userId, 'pending', now)
  return refuse('invite-expired')
}

/** Nobody changes the owner: ownership moves by a hand-over alone. */
function changeMember(
  store: MemoryOrgStore,
  request: TargetRequest,
  change: (row: Membership) => 'ok' | 'conflict',
): RuleResult {
  const { orgId, userId } = request
  if (!mayManage(store, request)) return refuse('forbidden')
  const row = store.getMembership(orgId, userId)
  if (!row || row.status === 'removed') return refuse('not-found')
  return row.role === 'owner' ? refuse('forbidden') : readBack(store, orgId, userId, change(row))
}
export const removeMember = (store: MemoryOrgStore, request: TargetRequest): RuleResult =>
  changeMember(store, request, ({ orgId, userId, status }) =>
    store.releaseMembership(orgId, userId, status, request.now),
  )

export function changeMemberRole(store: MemoryOrgStore, request: TargetRequest & { role: OrgRole }): RuleResult {
  if (mayManage(store, request) && !isInvitable(request.role)) return refuse('bad-request')
  return changeMember(store, request, ({ orgId, userId }) => store.setMembershipRole(orgId, userId, request.role))
}

export function requestToJoin(
  store: MemoryOrgStore,
  { orgId, userId, email }: Request & { userId: string; email: string },
): RuleResult {
  const person = { orgId, userId, email: normalizeEmail(email) }
  const row: Membership = { ...person, role: 'member', status: 'pending', source: 'join-request' }
  return readBack(store, orgId, userId, store.addPendingMembership(row))
}
