import type { OrgMember, OrgRole } from '../orgBackend.ts'

export interface OrgRecord {
  orgId: string
  name: string
  slug: string
  joinCode: string
  ownerUserId: string
  ownerEmail: string
  createdAt: number
  updatedAt: number
  pendingTransferToUserId?: string
  pendingTransferToEmail?: string
  pendingTransferRequestedAt?: number
}
export interface Membership extends Omit<OrgMember, 'name'> {
  orgId: string
  invitedBy?: string
  approvedBy?: string
  approvedAt?: number
  revokedAt?: number
}
type Outcome = 'ok' | 'conflict'

const keyOf = (orgId: string, userId: string) => `${orgId}\0${userId}`
export const isPendingInvite = (row: Membership | null): row is Membership =>
  row?.status === 'pending' && row.source === 'invite'

/** Organisations and their members. Each change names the state that it expects, and every read is a copy. */
export class MemoryOrgStore {
  private readonly orgs = new Map<string, OrgRecord>()
  private readonly memberships = new Map<string, Membership>()

  constructor(orgs: OrgRecord[] = [], memberships: Membership[] = []) {
    for (const org of orgs) this.orgs.set(org.orgId, { ...org })
    for (const row of memberships) this.put(row)
  }
  contents = (): { orgs: OrgRecord[]; memberships: Membership[] } =>
    structuredClone({ orgs: [...this.orgs.values()], memberships: [...this.memberships.values()] })

  getOrg = (orgId: string): OrgRecord | null => structuredClone(this.orgs.get(orgId) ?? null)
  getMembership = (orgId: string, userId: string): Membership | null =>
    structuredClone(this.memberships.get(keyOf(orgId, userId)) ?? null)
  listMemberships = (orgId: string): Membership[] => this.contents().memberships.filter((row) => row.orgId === orgId)
  listMembershipsForUser = (userId: string): Membership[] =>
    this.contents().memberships.filter((row) => row.userId === userId)

  private put(row: Membership): 'ok' {
    this.memberships.set(keyOf(row.orgId, row.userId), { ...row })
    return 'ok'
  }
  private isReusable = (orgId: string, userId: string) =>
    (this.getMembership(orgId, userId)?.status ?? 'removed') === 'removed'

  provisionOrg(org: OrgRecord, owner: Membership): 'created' | 'exists' {
    if (this.orgs.has(org.orgId)) return 'exists'
    this.orgs.set(org.orgId, { ...org })
    this.put(owner)
    return 'created'
  }
  /** An invitation or a request to join. */
  addPendingMembership = (row: Membership): Outcome =>
    this.isReusable(row.orgId, row.userId) ? this.put(row) : 'conflict'

  approveJoinRequest(orgId: string, userId: string, approverId: string, now: number): Outcome {
    const row = this.getMembership(orgId, userId)
    if (row?.status !== 'pending' || row.source !== 'join-request') return 'conflict'
    return this.put({ ...row, status: 'active', approvedBy: approverId, approvedAt: now })
  }
  acceptInvite({ orgId, userId: placeholder }: Membership, userId: string, now: number): Outcome {
    const invite = this.getMembership(orgId, placeholder)
    if (!isPendingInvite(invite) || !this.isReusable(orgId, userId)) return 'conflict'
    this.memberships.delete(keyOf(orgId, placeholder))
    const { inviteExpiresAt: _expiry, ...row } = invite
    return this.put({ ...row, userId, status: 'active', approvedBy: row.invitedBy ?? '', approvedAt: now })
  }
  releaseMembership(orgId: string, userId: string, expected: Membership['status'], now: number): Outcome {
    const row = this.getMembership(orgId, userId)
    return row?.status === expected ? this.put({ ...row, status: 'removed', revokedAt: now }) : 'conflict'
  }
  setMembershipRole(orgId: string, userId: string, role: OrgRole): Outcome {
    const row = this.getMembership(orgId, userId)
    return row?.status === 'active' ? this.put({ ...row, role }) : 'conflict'
  }

  setPendingTransfer(orgId: string, toUserId: string, toEmail: string, now: number): Outcome {
    const org = this.orgs.get(orgId)
    if (!org) return 'conflict'
    const transfer = { pendingTransferToUserId: toUserId, pendingTransferToEmail: toEmail }
    this.orgs.set(orgId, { ...org, ...transfer, pendingTransferRequestedAt: now, updatedAt: now })
    return 'ok'
  }
  clearPendingTransfer(orgId: string, now: number): void {
    const org = this.orgs.get(orgId)
    if (!org) return
    delete org.pendingTransferToUserId
    delete org.pendingTransferToEmail
    delete org.pendingTransferRequestedAt
    org.updatedAt = now
  }
  transferOwnership(orgId: string, fromUserId: string, toUserId: string, toEmail: string, now: number): Outcome {
    const org = this.orgs.get(orgId)
    const [giver, receiver] = [this.getMembership(orgId, fromUserId), this.getMembership(orgId, toUserId)]
    if (!org || !giver || receiver?.status !== 'active') return 'conflict'
    Object.assign(org, { ownerUserId: toUserId, ownerEmail: toEmail })
    this.clearPendingTransfer(orgId, now)
    this.put({ ...giver, role: 'admin' })
    return this.put({ ...receiver, role: 'owner' })
  }
}
