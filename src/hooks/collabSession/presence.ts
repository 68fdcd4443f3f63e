import {
  isSamePlace,
  nextStamp,
  peerColor,
  type ActiveContext,
  type SelectionPresence,
} from '../../services/collab/followRules.ts'
import { createSnapshot } from '../../services/collab/snapshot.ts'
import { workspaceCollab } from '../../services/collab/workspaceCollab.ts'
import { jsonValuesEqual } from '../../model/equality.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { collabStatus, isCurrentSession, type CollabSession } from './currentSession.ts'
import { placeOf, selectionOf } from './editorPlace.ts'
import { followRemoteNavigation, followRemoteSelection } from './follow.ts'

export interface CollabPeer {
  clientId: number
  name: string
  color: string
  cursor: { x: number; y: number } | null
  selection: SelectionPresence | null
  activeContext: ActiveContext | null
}
const peers = createSnapshot<readonly CollabPeer[]>([])
export const collabPeers = { get: peers.get, subscribe: peers.subscribe, reset: peers.reset }

type PeerState = Partial<Omit<CollabPeer, 'clientId'>> & { user?: { name?: string; color?: string } }
const readPeers = (states: Map<number, PeerState>, ownId: number | null): CollabPeer[] =>
  [...states]
    .filter(([clientId]) => clientId !== ownId)
    .map(([clientId, { user, cursor, selection, activeContext }]) => ({
      clientId,
      name: user?.name || `Peer ${clientId}`,
      color: user?.color || peerColor(clientId),
      cursor: cursor ?? null,
      selection: selection ?? null,
      activeContext: activeContext ?? null,
    }))

const publish = (field: string, value: unknown) => workspaceCollab.getAwareness()?.setLocalStateField(field, value)
const originNow = () => String(workspaceCollab.getClientId() ?? '')

function publishNavigation(session: CollabSession): void {
  session.navStamp = session.remoteNavigation ?? nextStamp(session.navStamp, originNow())
  const { ts: navTs, origin: navOrigin } = session.navStamp
  const context: ActiveContext = { ...placeOf(useEditorStore.getState()), navTs, navOrigin }
  publish('activeContext', context)
}
function publishSelection(session: CollabSession): void {
  // Following somebody to another slide drops the selection here; that must not take theirs away.
  const own = session.remoteNavigation ? session.selStamp : nextStamp(session.selStamp, originNow())
  session.selStamp = session.remoteSelection ?? own
  const { ts: selTs, origin: selOrigin } = session.selStamp
  const selection: SelectionPresence = { ...selectionOf(useEditorStore.getState()), selTs, selOrigin }
  publish('selection', selection)
}
/** Where the pointer is, in the units of the slide; null once it has left the canvas. */
export const publishCursor = (cursor: CollabPeer['cursor']): void => publish('cursor', cursor)

/** Tells the others where this window is, whenever that changes. */
export function startPresencePublisher(session: CollabSession): () => void {
  return useEditorStore.subscribe((state, previous) => {
    if (!isCurrentSession(session)) return
    if (!isSamePlace(placeOf(state), placeOf(previous))) publishNavigation(session)
    if (!jsonValuesEqual(selectionOf(state), selectionOf(previous))) publishSelection(session)
  })
}

/** Shows who else is here, and goes along with them. */
export function startPresence(session: CollabSession): () => void {
  const awareness = workspaceCollab.getAwareness()!
  const read = () => {
    if (!isCurrentSession(session)) return
    const present = readPeers(awareness.getStates() as Map<number, PeerState>, workspaceCollab.getClientId())
    peers.set(present)
    const summaries = present.map(({ clientId, name, color }) => ({ clientId, name, color }))
    const { peerCount, peers: before } = collabStatus.get()
    if (peerCount !== present.length || !jsonValuesEqual(before, summaries))
      collabStatus.merge({ peerCount: present.length, peers: summaries })
  }
  awareness.on('change', read)
  const stops = [followRemoteNavigation(session), followRemoteSelection(session)]
  const id = workspaceCollab.getClientId()!
  awareness.setLocalState({
    user: { name: `Peer ${id}`, color: peerColor(id) },
    role: session.mode,
    cursor: null,
    selection: null,
    activeContext: null,
  })
  publishSelection(session)
  publishNavigation(session)
  read()
  return () => {
    awareness.off('change', read)
    for (const stop of stops) stop()
  }
}
