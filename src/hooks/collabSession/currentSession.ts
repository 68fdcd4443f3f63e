import type { CollabRole, SessionPlace } from '../../services/collab/controlRecords.ts'
import type { ActiveContext, SelectionPresence, Stamp } from '../../services/collab/followRules.ts'
import { createSnapshot } from '../../services/collab/snapshot.ts'

export interface RemoteContext {
  ctx: ActiveContext
  stamp: Stamp
}
export interface CollabSession extends SessionPlace {
  /** What runs as long as the session does. */
  stops: (() => void)[]
  navStamp: Stamp
  selStamp: Stamp
  /** Set while a peer's navigation is applied here: what changes then is published as that peer's. */
  remoteNavigation: Stamp | null
  remoteSelection: Stamp | null
  slideTransitionInFlight: boolean
  pendingRemoteContext: RemoteContext | null
  pendingRemoteSelection: SelectionPresence | null
}
export interface PeerSummary {
  clientId: number
  name: string
  color: string
}
export interface CollabStatus {
  phase: 'idle' | 'connecting' | 'hosting' | 'joined' | 'error'
  mode: CollabRole | null
  roomId: string | null
  port: number | null
  error: string | null
  followEnabled: boolean
  /** On a guest: nobody saves at the moment. */
  isHostMissing: boolean
  peerCount: number
  peers: PeerSummary[]
}
const idle: CollabStatus = Object.freeze({
  phase: 'idle',
  mode: null,
  roomId: null,
  port: null,
  error: null,
  followEnabled: true,
  isHostMissing: false,
  peerCount: 0,
  peers: [],
})
const status = createSnapshot(idle)

export const collabStatus = {
  get: status.get,
  subscribe: status.subscribe,
  reset: status.reset,
  merge: (change: Partial<CollabStatus>): void => status.set({ ...status.get(), ...change }),
}
export const setFollowEnabled = (followEnabled: boolean): void => collabStatus.merge({ followEnabled })

const firstStamp: Stamp = { ts: 0, origin: '' }
export const newSession = (place: SessionPlace): CollabSession => ({
  ...place,
  stops: [],
  navStamp: firstStamp,
  selStamp: firstStamp,
  remoteNavigation: null,
  remoteSelection: null,
  slideTransitionInFlight: false,
  pendingRemoteContext: null,
  pendingRemoteSelection: null,
})

let current: CollabSession | null = null
export const getCollabSession = (): CollabSession | null => current
export const setCollabSession = (session: CollabSession | null): void => void (current = session)
export const isCurrentSession = (session: CollabSession): boolean => current === session
