import * as decoding from 'lib0/decoding'
import * as encoding from 'lib0/encoding'
import { WebSocket } from 'ws'
import { applyAwarenessUpdate, Awareness, encodeAwarenessUpdate, removeAwarenessStates } from 'y-protocols/awareness'
import { readSyncMessage, writeSyncStep1, writeUpdate } from 'y-protocols/sync'
import * as Y from 'yjs'
import { replacedCode } from '../../bridge/collabRooms.ts'

const [syncMessage, awarenessMessage, askAwarenessMessage] = [0, 1, 3]

interface AwarenessChange {
  added: number[]
  updated: number[]
  removed: number[]
}
export interface Admission {
  /** Which copy of a document the peer holds; none before it has one. Two copies of one file can't be merged. */
  edition: string | null
  /** The host of the session decides which copy holds. */
  decides: boolean
}

const message = (kind: number, write: (encoder: encoding.Encoder) => void): Uint8Array => {
  const encoder = encoding.createEncoder()
  encoding.writeVarUint(encoder, kind)
  write(encoder)
  return encoding.toUint8Array(encoder)
}
const awarenessOf = (awareness: Awareness, clients: number[]) =>
  message(awarenessMessage, (encoder) =>
    encoding.writeVarUint8Array(encoder, encodeAwarenessUpdate(awareness, clients)),
  )

/** One replicated document and who looks at it. It outlives its last peer: an edit may have reached nobody else yet. */
export function createRelayRoom() {
  /** Each peer with the awareness states that it brought. */
  const peers = new Map<WebSocket, Set<number>>()
  let edition: string | null = null
  let [doc, awareness] = open()

  function open(): [Y.Doc, Awareness] {
    const opened = new Y.Doc()
    const states = new Awareness(opened)
    states.setLocalState(null)
    opened.on('update', (update: Uint8Array) => send(message(syncMessage, (encoder) => writeUpdate(encoder, update))))
    states.on('update', ({ added, updated, removed }: AwarenessChange, from: unknown) => {
      const own = peers.get(from as WebSocket)
      for (const client of [...added, ...updated]) own?.add(client)
      for (const client of removed) own?.delete(client)
      // To its sender too: a peer that hears nothing takes its connection for lost.
      send(awarenessOf(states, [...added, ...updated, ...removed]))
    })
    return [opened, states]
  }
  function send(data: Uint8Array): void {
    for (const peer of peers.keys()) if (peer.readyState === WebSocket.OPEN) peer.send(data)
  }
  function end(code: number): void {
    for (const peer of peers.keys()) peer.close(code)
    peers.clear()
    awareness.destroy()
    doc.destroy()
  }

  function receive(peer: WebSocket, data: Uint8Array): void {
    const decoder = decoding.createDecoder(data)
    const kind = decoding.readVarUint(decoder)
    if (kind === syncMessage) {
      const answer = encoding.createEncoder()
      encoding.writeVarUint(answer, syncMessage)
      readSyncMessage(decoder, answer, doc, peer)
      if (encoding.length(answer) > 1) peer.send(encoding.toUint8Array(answer))
    } else if (kind === awarenessMessage) applyAwarenessUpdate(awareness, decoding.readVarUint8Array(decoder), peer)
    else if (kind === askAwarenessMessage) peer.send(awarenessOf(awareness, [...awareness.getStates().keys()]))
  }
  function leave(peer: WebSocket): void {
    const brought = peers.get(peer)
    peers.delete(peer)
    if (brought) removeAwarenessStates(awareness, [...brought], null)
  }
  function admit(peer: WebSocket, admission: Admission): boolean {
    if (!admission.edition || admission.edition === edition) return true
    if (edition !== null && !admission.decides) {
      peer.close(replacedCode)
      return false
    }
    if (edition !== null) {
      end(replacedCode)
      ;[doc, awareness] = open()
    }
    edition = admission.edition
    return true
  }

  return {
    get clients() {
      return peers.size
    },
    join(peer: WebSocket, admission: Admission): void {
      if (!admit(peer, admission)) return
      peers.set(peer, new Set())
      peer.on('message', (data: ArrayBuffer) => {
        if (!peers.has(peer)) return
        try {
          receive(peer, new Uint8Array(data))
        } catch (error) {
          console.warn('[collab relay] dropped a peer that sent what nobody can read:', error)
          peer.terminate()
        }
      })
      peer.on('close', () => leave(peer))
      peer.send(message(syncMessage, (encoder) => writeSyncStep1(encoder, doc)))
      const known = [...awareness.getStates().keys()]
      if (known.length) peer.send(awarenessOf(awareness, known))
    },
    end: () => end(1001),
  }
}
export type RelayRoom = ReturnType<typeof createRelayRoom>
