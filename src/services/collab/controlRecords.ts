import type { LogEntry } from './requestLog.ts'

export type CollabRole = 'host' | 'join'
export interface SessionPlace {
  port: number
  roomId: string
  mode: CollabRole
}
export interface GrantRecord {
  peerId: number
  state: 'granted' | 'denied' | 'revoked'
  grantedBy: number
  ts: number
  tier?: 'host-approved' | 'support-code'
  codeId?: string
}
export interface ControlCommandEntry extends LogEntry {
  cmdId: string
  command: string
  args: unknown
  result?: unknown
}
export interface CodeRedemptionEntry extends LogEntry {
  redemptionId: string
  code: string
}
export interface SupportCodeRecord {
  codeId: string
  createdAt: number
  expiresAt: number
  singleUse: boolean
  revoked: boolean
  usedCount: number
  usedByPeerIds: number[]
}
export type ControlStatus = 'none' | 'pending' | GrantRecord['state']
export interface ControlGrantSnapshot {
  mode: CollabRole | null
  myPeerId: number | null
  myStatus: ControlStatus
  pendingRequests: { peerId: number; ts: number; displayName: string }[]
  grantedPeers: { peerId: number; displayName: string; ts: number; tier?: GrantRecord['tier'] }[]
}
export const noGrants: ControlGrantSnapshot = Object.freeze({
  mode: null,
  myPeerId: null,
  myStatus: 'none',
  pendingRequests: [],
  grantedPeers: [],
})
export interface ControlAwareness {
  role?: CollabRole
  displayName?: string
  controlRequest?: { ts: number } | null
}
export const nameOf = (peerId: number, state?: ControlAwareness): string => state?.displayName || `Peer ${peerId}`

/** What a peer sees of its own request: pending as long as it is newer than the decision, as the host lists it. */
export function ownStatus(record: GrantRecord | undefined, request: { ts: number } | null | undefined): ControlStatus {
  if (record?.state === 'granted') return 'granted'
  if (request && (!record || record.ts < request.ts)) return 'pending'
  return record?.state ?? 'none'
}

export interface IdentityProvider {
  identify(peerId: number): { orgId?: string; orgRole?: string } | null
}
export interface OrgControlPolicy {
  allowsUnattended(orgRole: string | undefined): boolean
}
