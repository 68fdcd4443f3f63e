import {
  failed,
  succeeded,
  type AccountOrg,
  type AccountResult,
  type MemberResult,
  type OrgBackend,
  type OrgMember,
  type OrgRole,
  type OrgSnapshot,
  type PendingTransfer,
} from '../orgBackend.ts'
import {
  approveJoin,
  changeMemberRole,
  inviteMember,
  refuse,
  removeMember,
  requestToJoin,
  type ActorRequest,
  type RuleResult,
} from './memberRules.ts'
import { isPendingInvite, type Membership, type OrgRecord } from './MemoryOrgStore.ts'
import { MockAccounts } from './MockAccounts.ts'

const transferOf = (org: OrgRecord): PendingTransfer | null =>
  org.pendingTransferToUserId
    ? {
        toUserId: org.pendingTransferToUserId,
        toEmail: org.pendingTransferToEmail ?? '',
        requestedAt: org.pendingTransferRequestedAt ?? 0,
      }
    : null

/** Plays the whole service inside the page. */
export class MockOrgBackend extends MockAccounts implements OrgBackend {
  readonly kind = 'mock'

  private activeRow(orgId: string, userId: string | undefined): Membership | null {
    const row = this.store.getMembership(orgId, userId ?? '')
    return row?.status === 'active' ? row : null
  }
  private async apply(
    token: string,
    orgId: string,
    rule: (request: ActorRequest) => RuleResult,
  ): Promise<MemberResult> {
    const result = rule({ orgId, actorUserId: this.callerOf(token)?.sub ?? '', now: this.now() })
    this.persist()
    return result.ok ? { ok: true } : { ok: false, error: { code: result.code } }
  }

  async getMyOrg(token: string): Promise<AccountResult<AccountOrg | null>> {
    const caller = this.callerOf(token)
    if (!caller) return failed('wrong-credentials')
    const row = this.store.listMembershipsForUser(caller.sub).find(({ status }) => status === 'active')
    return succeeded(row ? { orgId: row.orgId, orgRole: row.role } : null)
  }
  async getOrg(token: string, orgId: string): Promise<AccountResult<OrgSnapshot>> {
    const org = this.store.getOrg(orgId)
    if (!org || !this.activeRow(orgId, this.callerOf(token)?.sub)) return failed('wrong-credentials')
    const isExpired = (row: Membership) => isPendingInvite(row) && this.now() > row.inviteExpiresAt!
    const members = this.store
      .listMemberships(orgId)
      .filter((row) => row.status !== 'removed' && !isExpired(row))
      .map((row): OrgMember => ({ ...row, name: this.users.find(({ sub }) => sub === row.userId)?.name ?? '' }))
    return succeeded({
      org: { orgId, name: org.name, joinCode: org.joinCode, pendingTransfer: transferOf(org) },
      members,
    })
  }

  invite = (token: string, orgId: string, email: string, role: OrgRole) =>
    this.apply(token, orgId, (request) => inviteMember(this.store, { ...request, email, role }))
  approve = (token: string, orgId: string, userId: string) =>
    this.apply(token, orgId, (request) => approveJoin(this.store, { ...request, userId }))
  changeRole = (token: string, orgId: string, userId: string, role: OrgRole) =>
    this.apply(token, orgId, (request) => changeMemberRole(this.store, { ...request, userId, role }))
  remove = (token: string, orgId: string, userId: string) =>
    this.apply(token, orgId, (request) => {
      const result = removeMember(this.store, { ...request, userId })
      const wasToInherit = this.store.getOrg(orgId)?.pendingTransferToUserId === userId
      if (result.ok && wasToInherit) this.store.clearPendingTransfer(orgId, request.now)
      return result
    })

  requestTransfer = (token: string, orgId: string, userId: string) =>
    this.apply(token, orgId, ({ actorUserId, now }) => {
      if (this.activeRow(orgId, actorUserId)?.role !== 'owner') return refuse('forbidden')
      const heir = this.activeRow(orgId, userId)
      if (!heir || userId === actorUserId) return refuse('bad-request')
      this.store.setPendingTransfer(orgId, userId, heir.email, now)
      return { ok: true, membership: heir }
    })
  cancelTransfer = (token: string, orgId: string) =>
    this.apply(token, orgId, ({ actorUserId, now }) => {
      const owner = this.activeRow(orgId, actorUserId)
      if (owner?.role !== 'owner') return refuse('forbidden')
      this.store.clearPendingTransfer(orgId, now)
      return { ok: true, membership: owner }
    })
  async acceptTransfer(token: string, orgId: string) {
    const [org, heir] = [this.store.getOrg(orgId), this.activeRow(orgId, this.callerOf(token)?.sub)]
    if (!heir || org?.pendingTransferToUserId !== heir.userId) return failed('wrong-credentials')
    this.store.transferOwnership(orgId, org.ownerUserId, heir.userId, heir.email, this.now())
    this.persist()
    return { ok: true as const }
  }

  /** As if somebody had asked to join; answers their id. */
  addJoinRequest(orgId: string, email: string, name: string): string {
    const { sub } = this.ensureUser(email, { name, verified: true })
    requestToJoin(this.store, { orgId, userId: sub, email, now: this.now() })
    this.persist()
    return sub
  }
}
