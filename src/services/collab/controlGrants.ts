import type { ControlAttachment } from './controlAttachment.ts'
import { stateOf } from './controlAttachment.ts'
import { controlAudit, type ControlAuditEvent } from './controlAudit.ts'
import {
  nameOf,
  ownStatus,
  type ControlAwareness,
  type ControlGrantSnapshot,
  type GrantRecord,
} from './controlRecords.ts'

export const grantTiming = {
  /** A connection that breaks for a moment must not end a running show's remote control. */
  disconnectGraceMs: 15_000,
}

type Event = Omit<ControlAuditEvent, 'ts' | 'actor' | 'actorPeerId'>
export function auditAs(attachment: ControlAttachment, actorPeerId: number, event: Event): void {
  controlAudit.record({ actor: nameOf(actorPeerId, stateOf(attachment, actorPeerId)), actorPeerId, ...event })
}

/** A host that started anew doesn't stand by what an earlier one granted, and decides again. */
export function recordOf(attachment: ControlAttachment, peerId: number): GrantRecord | undefined {
  if (attachment.mode === 'host') return attachment.decisions.get(peerId)
  const record = attachment.grants.get(String(peerId))
  const states = [...attachment.provider.awareness.getStates()] as [number, ControlAwareness][]
  const hosts = states.filter(([, { role }]) => role === 'host').map(([id]) => id)
  return record && hosts.length && !hosts.includes(record.grantedBy) ? undefined : record
}

export function readGrants(attachment: ControlAttachment): ControlGrantSnapshot {
  const { mode, peerId: myPeerId, provider } = attachment
  const snapshot: ControlGrantSnapshot = {
    mode,
    myPeerId,
    myStatus: ownStatus(recordOf(attachment, myPeerId), stateOf(attachment, myPeerId)?.controlRequest),
    pendingRequests: [],
    grantedPeers: [],
  }
  for (const [peerId, state] of provider.awareness.getStates()) {
    if (peerId === myPeerId) continue
    const record = recordOf(attachment, peerId)
    const displayName = nameOf(peerId, state)
    const request = state.controlRequest as { ts: number } | null | undefined
    if (record?.state === 'granted') {
      const { ts, tier } = record
      snapshot.grantedPeers.push({ peerId, displayName, ts, ...(tier && { tier }) })
    } else if (request && (!record || record.ts < request.ts))
      snapshot.pendingRequests.push({ peerId, ts: request.ts, displayName })
  }
  return snapshot
}

/** The host's decision about a peer, for itself and for all to see. */
export function decide(
  attachment: ControlAttachment,
  peerId: number,
  decision: Pick<GrantRecord, 'state' | 'tier' | 'codeId'>,
): void {
  const record: GrantRecord = { peerId, ...decision, grantedBy: attachment.peerId, ts: Date.now() }
  attachment.decisions.set(peerId, record)
  attachment.grants.set(String(peerId), record)
}

export function cancelRevocation({ revocations }: ControlAttachment, peerId: number): void {
  clearTimeout(revocations.get(peerId))
  revocations.delete(peerId)
}

export interface AwarenessChange {
  added: number[]
  /** Also whoever is back. */
  updated: number[]
  removed: number[]
}
/** On the host: who holds Control and is gone for too long loses it. */
export function followDisconnects(
  attachment: ControlAttachment,
  { added, updated, removed }: AwarenessChange,
  isCurrent: () => boolean,
): void {
  const { decisions, revocations, provider } = attachment
  for (const peerId of [...added, ...updated]) cancelRevocation(attachment, peerId)
  for (const peerId of removed) {
    if (decisions.get(peerId)?.state !== 'granted' || revocations.has(peerId)) continue
    const revoke = () => {
      revocations.delete(peerId)
      const isBack = provider.awareness.getStates().has(peerId)
      if (!isCurrent() || isBack || decisions.get(peerId)?.state !== 'granted') return
      decide(attachment, peerId, { state: 'revoked' })
      controlAudit.record({ actor: 'system', actorPeerId: null, event: 'auto-revoke', peerId })
    }
    revocations.set(peerId, setTimeout(revoke, grantTiming.disconnectGraceMs))
  }
}
