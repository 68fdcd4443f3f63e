import type { Awareness } from 'y-protocols/awareness'
import type { WebsocketProvider } from 'y-websocket'
import * as Y from 'yjs'
import type { CollabRole, SessionPlace } from './controlRecords.ts'
import { connectToRoom, firstSync } from './relayConnection.ts'
import { RequestLog, type EntryPatch } from './requestLog.ts'
import { workspaceRoomOf } from './rooms.ts'
import { createSnapshot } from './snapshot.ts'
import {
  fileMapEntries,
  isSameManifest,
  noWorkspace,
  readWorkspaceFileEntry,
  type HydrationRequestEntry,
  type WorkspaceManifest,
  type WorkspaceSnapshot,
} from './workspaceRecords.ts'

interface Attachment {
  mode: CollabRole
  doc: Y.Doc
  provider: WebsocketProvider
  meta: Y.Map<unknown>
  files: Y.Array<Y.Map<unknown>>
  requests: RequestLog<HydrationRequestEntry>
  requestCount: number
}

function open({ port, roomId, mode }: SessionPlace): Attachment {
  const doc = new Y.Doc()
  const provider = connectToRoom(port, workspaceRoomOf(roomId), doc)
  const requests = new RequestLog<HydrationRequestEntry>(doc.getArray('hydrationRequests'), 'requestId')
  return { mode, doc, provider, meta: doc.getMap('meta'), files: doc.getArray('files'), requests, requestCount: 0 }
}
const textOrNull = (value: unknown): string | null => (typeof value === 'string' ? value : null)
const readWorkspace = ({ meta, files }: Attachment, synced: boolean): WorkspaceSnapshot => ({
  projectId: textOrNull(meta.get('projectId')),
  projectName: textOrNull(meta.get('projectName')),
  files: files.toArray().map(readWorkspaceFileEntry),
  synced,
})

/** Tells guests which project is shared and which files it has; through it they ask the host to open one. */
export function createWorkspaceCollabController() {
  const workspace = createSnapshot(noWorkspace)
  const requests = createSnapshot<HydrationRequestEntry[]>([])
  let current: Attachment | null = null

  const as = (role: CollabRole, refusal: string): Attachment | null => {
    if (current && current.mode !== role) {
      console.warn(`[collab] ${refusal}`)
      return null
    }
    return current
  }
  function observe(attachment: Attachment): void {
    const { provider, doc, meta, files } = attachment
    const read = (synced = provider.synced) => {
      if (current === attachment) workspace.set(readWorkspace(attachment, synced))
    }
    const readRequests = () => {
      if (current === attachment) requests.set(attachment.requests.entries())
    }
    meta.observe(() => read())
    files.observeDeep(() => read())
    provider.on('sync', (isSynced: boolean) => isSynced && read(true))
    doc.getArray('hydrationRequests').observeDeep(readRequests)
    read()
    readRequests()
  }

  const controller = {
    attach(place: SessionPlace): void {
      controller.detach()
      current = open(place)
      observe(current)
    },
    detach(): void {
      const left = current
      current = null
      if (!left) return
      left.provider.destroy()
      left.doc.destroy()
      workspace.reset()
      requests.reset()
    },
    getSnapshot: workspace.get,
    subscribe: workspace.subscribe,
    getAwareness: (): Awareness | null => current?.provider.awareness ?? null,
    getClientId: (): number | null => current?.doc.clientID ?? null,

    publishManifest(manifest: WorkspaceManifest): void {
      const own = as('host', 'Only the host may publish the workspace manifest.')
      if (!own || isSameManifest(readWorkspace(own, true), manifest)) return
      own.doc.transact(() => {
        own.meta.set('projectId', manifest.projectId)
        own.meta.set('projectName', manifest.projectName)
        own.files.delete(0, own.files.length)
        own.files.insert(
          0,
          manifest.files.map((file) => new Y.Map(fileMapEntries(file))),
        )
      })
    },
    waitForFirstSync: async (): Promise<void> => {
      if (current) await firstSync(current.provider)
    },

    requestFileHydration(fileId: string): string {
      const own = as('join', 'requestFileHydration() is only meaningful for a joining peer.')
      if (!own) return ''
      const peerId = own.doc.clientID
      const requestId = `${peerId}:hydrate:${++own.requestCount}`
      own.requests.add({ requestId, peerId, fileId, ts: Date.now(), status: 'pending' })
      return requestId
    },
    writeHydrationResult: (requestId: string, patch: EntryPatch): void =>
      as('host', 'Only the host writes file hydration results.')?.requests.merge(requestId, patch),
    pruneSettledHydrationRequests: (maxAgeMs: number, now = Date.now()): void =>
      as('host', 'Only the host prunes the hydration request log.')?.requests.prune(maxAgeMs, now),
    getHydrationRequestsSnapshot: requests.get,
    onHydrationRequestsChanged: requests.subscribe,

    isPeerPresent: (peerId: number): boolean => current?.provider.awareness.getStates().has(peerId) ?? false,
    isHostPresent: (): boolean =>
      [...(current?.provider.awareness.getStates().values() ?? [])].some((state) => state.role === 'host'),
  }
  return controller
}
export type WorkspaceCollabController = ReturnType<typeof createWorkspaceCollabController>

/** This window's part in the session's workspace. */
export const workspaceCollab = createWorkspaceCollabController()
