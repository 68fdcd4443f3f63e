import type { WebsocketProvider } from 'y-websocket'
import * as Y from 'yjs'
import { getSignedInUser } from '../account/index.ts'
import type {
  CodeRedemptionEntry,
  CollabRole,
  ControlAwareness,
  ControlCommandEntry,
  GrantRecord,
  SessionPlace,
  SupportCodeRecord,
} from './controlRecords.ts'
import { connectToRoom } from './relayConnection.ts'
import { RequestLog } from './requestLog.ts'
import { controlRoomOf } from './rooms.ts'

/** One stay in a session's control room. What it holds ends with it. */
export interface ControlAttachment {
  mode: CollabRole
  peerId: number
  doc: Y.Doc
  provider: WebsocketProvider
  grants: Y.Map<GrantRecord>
  mirror: Y.Map<unknown>
  commands: RequestLog<ControlCommandEntry>
  redemptions: RequestLog<CodeRedemptionEntry>
  commandCount: number
  redemptionCount: number
  /** The host's own decisions. The replicated ones only inform the guests, who could write them as well. */
  decisions: Map<number, GrantRecord>
  /** Peers who hold Control and vanished: it is taken from them when they stay away. */
  revocations: Map<number, ReturnType<typeof setTimeout>>
  codeKey: Promise<CryptoKey> | null
  codes: Map<string, SupportCodeRecord>
  wrongCodes: Map<number, number>
}

/** The control document, by the names that every peer uses. */
export const controlParts = (doc: Y.Doc) => ({
  grants: doc.getMap<GrantRecord>('grants'),
  mirror: doc.getMap<unknown>('mirror'),
  commands: doc.getArray<Y.Map<unknown>>('commands'),
  redemptions: doc.getArray<Y.Map<unknown>>('codeRedemptions'),
})

export function openControlRoom({ port, roomId, mode }: SessionPlace): ControlAttachment {
  const doc = new Y.Doc()
  const parts = controlParts(doc)
  const provider = connectToRoom(port, controlRoomOf(roomId), doc)
  const displayName = getSignedInUser()?.displayName || `Peer ${doc.clientID}`
  const state: ControlAwareness = { role: mode, displayName, controlRequest: null }
  provider.awareness.setLocalState(state)
  return {
    mode,
    peerId: doc.clientID,
    doc,
    provider,
    grants: parts.grants,
    mirror: parts.mirror,
    commands: new RequestLog(parts.commands, 'cmdId'),
    redemptions: new RequestLog(parts.redemptions, 'redemptionId'),
    commandCount: 0,
    redemptionCount: 0,
    decisions: new Map(),
    revocations: new Map(),
    codeKey: null,
    codes: new Map(),
    wrongCodes: new Map(),
  }
}

export const stateOf = ({ provider }: ControlAttachment, peerId: number): ControlAwareness | undefined =>
  provider.awareness.getStates().get(peerId)

export function closeControlRoom({ provider, doc, revocations }: ControlAttachment): void {
  for (const timer of revocations.values()) clearTimeout(timer)
  try {
    provider.awareness.setLocalState(null)
  } catch {
    // The others see this peer leave when its connection closes.
  }
  provider.destroy()
  doc.destroy()
}
