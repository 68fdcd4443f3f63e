/*
 * Keeps one window's stay in a control room and offers it as a set of snapshots to read and
 * methods to call. Local calls write to the shared document or to awareness; observers then copy
 * the changes into the snapshots, which notify their subscribers. The host's answers about grants
 * come from its own decisions, not from the replicated map. Attaching replaces the stay and
 * detaching empties the snapshots, so work that waits compares the stay it began with to the
 * current one before it goes on.
 */
import {
  closeControlRoom,
  controlParts,
  openControlRoom,
  stateOf,
  type ControlAttachment,
} from './controlAttachment.ts'
import { issueCode, redeemCode, revokeGrantsOfCode, viewOfCode } from './controlCodes.ts'
import type { CodeOptions, RedemptionDecision } from './controlCodes.ts'
import { auditAs, cancelRevocation, decide, followDisconnects, readGrants, recordOf } from './controlGrants.ts'
import type { AwarenessChange } from './controlGrants.ts'
import {
  noGrants,
  type CodeRedemptionEntry,
  type CollabRole,
  type ControlCommandEntry,
  type IdentityProvider,
  type OrgControlPolicy,
  type SessionPlace,
  type SupportCodeRecord,
} from './controlRecords.ts'
import type { EntryPatch } from './requestLog.ts'
import { createSnapshot } from './snapshot.ts'

/** Whether guests may show the host's control state. */
const mirrorActiveKey = 'mirrorActive'

/**
 * Who may drive the host's show from another window: the host's grants, guests' requests and commands, and support codes
 * that stand for a grant. Wrong-role calls change nothing.
 */
export function createControlCollabController() {
  // The snapshots belong to the controller, not to a stay, so subscribers needn't subscribe again
  // after a new attach.
  const grants = createSnapshot(noGrants)
  const mirror = createSnapshot<Record<string, unknown>>({})
  const commands = createSnapshot<ControlCommandEntry[]>([])
  const redemptions = createSnapshot<CodeRedemptionEntry[]>([])
  const codes = createSnapshot<SupportCodeRecord[]>([])
  const snapshots = [grants, mirror, commands, redemptions, codes]
  // Its identity also serves as the mark of a stay: a different object, or null, means that the
  // earlier one is over.
  let current: ControlAttachment | null = null
  // Until a provider and a policy are set, nobody is identified or allowed in unattended, and
  // explicit grants alone count. Both survive a detach.
  let identities: IdentityProvider = { identify: () => null }
  let policy: OrgControlPolicy = { allowsUnattended: () => false }

  /** The attachment when this window has the role; otherwise the refusal is logged. */
  const as = (role: CollabRole, refusal: string): ControlAttachment | null => {
    if (current && current.mode !== role) {
      console.warn(`[collab] ${refusal}`)
      return null
    }
    // Null without a session, and then nothing is logged.
    return current
  }
  const asGuest = (name: string) => as('join', `${name}() is only meaningful for a joining peer.`)
  // Copies the records, because redeeming and revoking change the live ones in place.
  const refreshCodes = () => codes.set([...(current?.codes.values() ?? [])].map(viewOfCode))
  const refreshGrants = () => current && grants.set(readGrants(current))

  function observe(attachment: ControlAttachment): void {
    const parts = controlParts(attachment.doc)
    // Wraps an observer so that late events from a stay that was left can't overwrite the
    // snapshots of the next one.
    const whileCurrent =
      <T extends unknown[]>(work: (...values: T) => void) =>
      (...values: T) => {
        if (current === attachment) work(...values)
      }
    const readMirror = () => mirror.set(parts.mirror.toJSON())
    const readCommands = () => commands.set(attachment.commands.entries())
    const readRedemptions = () => redemptions.set(attachment.redemptions.entries())
    parts.grants.observe(whileCurrent(refreshGrants))
    parts.mirror.observe(whileCurrent(readMirror))
    // Entries are maps inside the array, and an answer is merged into such a map. A plain observe
    // would report added and removed entries but not that change. Grants and mirror hold plain
    // values, so it is enough for them.
    parts.commands.observeDeep(whileCurrent(readCommands))
    parts.redemptions.observeDeep(whileCurrent(readRedemptions))
    attachment.provider.awareness.on(
      'change',
      whileCurrent((change: AwarenessChange) => {
        // Comes before the refresh so that the grants are read after any change it makes. The test
        // it passes on lets a delayed revocation find out that the stay has ended.
        if (attachment.mode === 'host') followDisconnects(attachment, change, () => current === attachment)
        refreshGrants()
      }),
    )
    // Observers report changes only. This first read makes the window's own peer id available as
    // soon as attach returns.
    for (const read of [refreshGrants, readMirror, readCommands, readRedemptions, refreshCodes]) read()
  }

  // Methods name the controller and not 'this', so they can be passed on singly as callbacks.
  const controller = {
    attach(place: SessionPlace): void {
      controller.detach()
      current = openControlRoom(place)
      // Needs the assignment above, because the first reads go through the current stay.
      observe(current)
    },
    detach(): void {
      const left = current
      // Cleared before the room closes: closing changes awareness, and the observers must already
      // take this stay for over. The snapshots are reset last. Without a stay nothing happens, so
      // attach can call this freely.
      current = null
      if (!left) return
      closeControlRoom(left)
      for (const snapshot of snapshots) snapshot.reset()
    },

    requestControl(): void {
      const own = asGuest('requestControl')
      if (!own) return
      // Newer than the decision that it follows, though the host's clock may be ahead.
      const ts = Math.max(Date.now(), (own.grants.get(String(own.peerId))?.ts ?? 0) + 1)
      // Sent through awareness and not the document, so a request disappears along with the guest
      // who made it.
      own.provider.awareness.setLocalStateField('controlRequest', { ts })
      auditAs(own, own.peerId, { event: 'request', peerId: own.peerId })
      refreshGrants()
    },
    grantControl(peerId: number): boolean {
      const own = as('host', 'Only the host can grant Control.')
      if (!own) return false
      // Looks at the host's own decisions, so a holder who has just lost the connection still
      // blocks others until the grace runs out. The same peer may be granted again.
      if ([...own.decisions.values()].some((record) => record.state === 'granted' && record.peerId !== peerId)) {
        console.warn('[collab] Another guest holds Control — revoke it before granting the next one.')
        return false
      }
      decide(own, peerId, { state: 'granted', tier: 'host-approved' })
      auditAs(own, own.peerId, { event: 'grant', peerId })
      return true
    },
    denyControl(peerId: number): void {
      const own = as('host', 'Only the host can deny Control.')
      if (!own) return
      decide(own, peerId, { state: 'denied' })
      auditAs(own, own.peerId, { event: 'deny', peerId })
    },
    revokeControl(peerId: number): void {
      const own = as('host', 'Only the host can revoke Control.')
      if (!own) return
      // Stops the timer of a peer who had vanished; it would otherwise act on a grant that is
      // already gone.
      cancelRevocation(own, peerId)
      decide(own, peerId, { state: 'revoked' })
      auditAs(own, own.peerId, { event: 'revoke', peerId })
    },
    hasControlGrant(peerId: number): boolean {
      if (!current) return false
      // The policy is asked first and can answer yes without any grant, but only for a peer
      // identified with an organisation. Revoking a grant therefore doesn't shut out such a peer.
      const identity = identities.identify(peerId)
      if (identity?.orgId && policy.allowsUnattended(identity.orgRole)) return true
      return recordOf(current, peerId)?.state === 'granted'
    },
    isHostPresent(): boolean {
      if (!current) return false
      if (current.mode === 'host') return true
      // A guest learns this from the roles that peers announce in awareness, so a host who drops
      // out stops counting once its state is removed.
      return [...current.provider.awareness.getStates().values()].some((state) => state.role === 'host')
    },

    publishControlMirrorPatch(patch: Record<string, unknown>): void {
      const own = as('host', 'Only the host publishes the control mirror.')
      const entries = Object.entries(patch)
      if (!own || !entries.length) return
      // One transaction, so guests never see half a patch and observers run once. Keys that the
      // patch doesn't name keep their values.
      own.doc.transact(() => {
        for (const [key, value] of entries) own.mirror.set(key, value)
      })
    },
    setControlMirrorActive(active: boolean): void {
      controller.publishControlMirrorPatch({ [mirrorActiveKey]: active })
      // On a guest the publish above has already logged the refusal, so this asks for the role
      // itself and doesn't warn a second time.
      if (current?.mode === 'host') auditAs(current, current.peerId, { event: active ? 'mirror-start' : 'mirror-stop' })
    },

    submitCommand(command: string, args: unknown): string {
      const own = asGuest('submitCommand')
      if (!own) return ''
      // Peer 7's first command is '7:1', its second '7:2'. The peer id keeps guests apart, so the
      // count need only be unique within this stay. An empty string means that nothing was
      // submitted.
      const cmdId = `${own.peerId}:${++own.commandCount}`
      own.commands.add({ cmdId, peerId: own.peerId, ts: Date.now(), command, args: args ?? null, status: 'pending' })
      return cmdId
    },
    // Does nothing on a guest beyond the warning. The snapshot follows through the deep observer.
    writeCommandResult: (cmdId: string, patch: EntryPatch): void =>
      as('host', 'Only the host writes command results.')?.commands.merge(cmdId, patch),
    pruneSettledCommands: (maxAgeMs: number, now = Date.now()): void =>
      as('host', 'Only the host prunes the command log.')?.commands.prune(maxAgeMs, now),

    async generateSupportCode(options: CodeOptions): Promise<{ code: string; info: SupportCodeRecord }> {
      // Asked separately because the role check returns null both without a session and for a
      // guest, and the two deserve different messages.
      if (!current) throw new Error('No active control session.')
      const own = as('host', 'Only the host can generate support codes.')
      if (!own) throw new Error('Only the host can generate support codes.')
      // Rejects when the session ends meanwhile, so the refresh below doesn't run for a lost code.
      const issued = await issueCode(own, options, () => current === own)
      refreshCodes()
      return issued
    },
    revokeSupportCode(codeId: string): void {
      const own = as('host', 'Only the host can revoke a support code.')
      const record = own?.codes.get(codeId)
      // An unknown code or one already revoked is passed over, which keeps the audit to one event
      // for each revocation.
      if (!own || !record || record.revoked) return
      // Stops further redemptions only. Whoever got Control by this code keeps it until the grants
      // are revoked too.
      record.revoked = true
      refreshCodes()
      auditAs(own, own.peerId, { event: 'revoke-code', codeId })
    },
    revokeAllGrantsForCode(codeId: string): void {
      const own = as('host', 'Only the host can revoke grants.')
      if (own) revokeGrantsOfCode(own, codeId)
    },
    submitCodeRedemption(code: string): string {
      const own = asGuest('submitCodeRedemption')
      if (!own) return ''
      // The middle part sets these ids apart from command ids: peer 7's first is '7:code:1'.
      // Callers take an empty string to mean that this window isn't a guest.
      const redemptionId = `${own.peerId}:code:${++own.redemptionCount}`
      own.redemptions.add({ redemptionId, peerId: own.peerId, code, ts: Date.now(), status: 'pending' })
      return redemptionId
    },
    writeCodeRedemptionResult: (redemptionId: string, patch: EntryPatch): void =>
      as('host', 'Only the host writes support-code redemption results.')?.redemptions.merge(redemptionId, patch),
    pruneSettledCodeRedemptions: (maxAgeMs: number, now = Date.now()): void =>
      as('host', 'Only the host prunes the support-code redemption log.')?.redemptions.prune(maxAgeMs, now),
    async decideAndApplyCodeRedemption(peerId: number, code: string): Promise<RedemptionDecision> {
      // Held on to because another stay may have begun by the time the check is done.
      const own = current
      // Returned as a decision and not thrown or logged, so the caller can pass it on like any
      // other refusal.
      if (own?.mode !== 'host') return { status: 'error', error: 'Not the host.' }
      const decision = await redeemCode(own, peerId, code, () => current === own)
      // A refused code leaves the records alone, but a redeemed one has a new use count to show.
      if (current === own) refreshCodes()
      return decision
    },

    setIdentityProvider: (provider: IdentityProvider): void => void (identities = provider),
    setOrgControlPolicy: (next: OrgControlPolicy): void => void (policy = next),
    /** The name that a peer goes by, for whoever reports what it did. */
    getPeerName: (peerId: number): string => (current && stateOf(current, peerId)?.displayName) || `Peer ${peerId}`,

    getControlGrantSnapshot: grants.get,
    onGrantsChanged: grants.subscribe,
    getControlMirrorSnapshot: mirror.get,
    onMirrorChanged: mirror.subscribe,
    getControlCommandsSnapshot: commands.get,
    onCommandsChanged: commands.subscribe,
    getCodeRedemptionsSnapshot: redemptions.get,
    onCodeRedemptionsChanged: redemptions.subscribe,
    getSupportCodesSnapshot: codes.get,
    onSupportCodesChanged: codes.subscribe,
  }
  return controller
}
/**
 * Derived from the object itself, so a new method becomes part of the type without a second
 * declaration.
 */
export type ControlCollabController = ReturnType<typeof createControlCollabController>

/** This window's part in the session's control. */
export const controlCollab = createControlCollabController()
