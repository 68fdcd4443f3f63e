import type { WebsocketProvider } from 'y-websocket'
import * as Y from 'yjs'
import { replacedCode } from '../../../bridge/collabRooms.ts'
import { connectToRoom, firstSync, roomParameters } from '../../services/collab/relayConnection.ts'
import { fileRoomOf } from '../../services/collab/rooms.ts'
import { editionOf, slidesOf } from '../../services/collabDocument/manifest.ts'
import { getCollabDocument, holdCollabDocument } from '../collabDocument/documentRegistry.ts'
import { watchPeerEdits } from './peerEdits.ts'

const roomTiming = {
  /** For the relay's answer and for the content that the host puts in; then the file counts as not there. */
  syncWaitMs: 10_000,
  contentWaitMs: 5000,
}
export interface FileRoom {
  fileId: string
  doc: Y.Doc
  provider: WebsocketProvider
  updateCount: number
  projection: { stop(): void }
  /** While it is held, nothing may put another document in the place of the shared one. */
  releaseDocument: (() => void) | null
  close(): void
}
const rooms = new Map<string, FileRoom>()
export const getFileRoom = (fileId: string): FileRoom | null => rooms.get(fileId) ?? null
export const openRoomIds = (): string[] => [...rooms.keys()]
/** Which stay in a session this is: a file that comes only after its end must not open a room any more. */
let stay = 0
const joining = new Map<string, Promise<Y.Doc | null>>()
export const closeFileRooms = (): void => {
  stay++
  joining.clear()
  for (const room of rooms.values()) room.close()
}

/** Called when another copy of a file took the place of the one that this window holds. */
let onReplaced: (fileId: string) => void = () => {}
export const setReplacedHandler = (handler: typeof onReplaced): void => void (onReplaced = handler)

/** Called for each edit that was made in this window. */
let onOwnEdit = (): void => {}
export const setOwnEditHandler = (handler: typeof onOwnEdit): void => void (onOwnEdit = handler)

function addRoom(fileId: string, doc: Y.Doc, provider: WebsocketProvider): FileRoom {
  const projection = watchPeerEdits(fileId, doc, provider)
  const count = (_update: Uint8Array, origin: unknown) => {
    room.updateCount++
    if (origin !== provider) onOwnEdit()
  }
  const room: FileRoom = {
    fileId,
    doc,
    provider,
    updateCount: 0,
    projection,
    releaseDocument: null,
    close() {
      if (rooms.get(fileId) !== room) return
      rooms.delete(fileId)
      doc.off('update', count)
      projection.stop()
      room.releaseDocument?.()
      provider.destroy()
    },
  }
  rooms.set(fileId, room)
  doc.on('update', count)
  // The file was closed, or read anew from disk: that copy gets a room of its own.
  doc.once('destroy', () => room.close())
  provider.on('closed', ({ code }) => {
    if (code !== replacedCode || rooms.get(fileId) !== room) return
    room.close()
    onReplaced(fileId)
  })
  return room
}

/** On the host: lets guests into a file's document. */
export function shareFileRoom(fileId: string, port: number, roomId: string): void {
  const cdoc = getCollabDocument(fileId)
  if (rooms.has(fileId) || !cdoc) return
  const edition = editionOf(cdoc.doc)
  const provider = connectToRoom(port, fileRoomOf(roomId, fileId), cdoc.doc, {
    decides: true,
    ...(edition && { edition }),
  })
  addRoom(fileId, cdoc.doc, provider)
  keepShared(fileId)
}

const within = (ms: number, wait: (done: () => void) => () => void): Promise<void> =>
  new Promise((resolve) => {
    const finish = () => {
      clearTimeout(timer)
      stop()
      resolve()
    }
    const timer = setTimeout(finish, ms)
    const stop = wait(() => queueMicrotask(finish))
  })
async function waitForSlides(doc: Y.Doc, provider: WebsocketProvider): Promise<boolean> {
  await within(roomTiming.syncWaitMs, (done) => {
    void firstSync(provider).then(done)
    return () => {}
  })
  const hasSlides = () => Boolean(slidesOf(doc)?.length)
  if (!hasSlides())
    await within(roomTiming.contentWaitMs, (done) => {
      const check = () => hasSlides() && done()
      doc.on('update', check)
      return () => doc.off('update', check)
    })
  return hasSlides()
}

/** On a guest: the file's document, as the host shares it. Null when nobody put anything into it. */
export function joinFileRoom(fileId: string, port: number, roomId: string): Promise<Y.Doc | null> {
  const held = rooms.get(fileId)
  if (held) return Promise.resolve(held.doc)
  const key = fileRoomOf(roomId, fileId)
  const known = joining.get(key)
  if (known) return known
  const underWay = join(fileId, port, key).finally(() => joining.get(key) === underWay && joining.delete(key))
  joining.set(key, underWay)
  return underWay
}
async function join(fileId: string, port: number, room: string): Promise<Y.Doc | null> {
  const ownStay = stay
  const doc = new Y.Doc()
  const provider = connectToRoom(port, room, doc)
  const replaced = new Promise<'replaced'>((resolve) => provider.on('closed', () => resolve('replaced')))
  const found = await Promise.race([waitForSlides(doc, provider), replaced])
  if (found !== true || ownStay !== stay) {
    provider.destroy()
    doc.destroy()
    // The host put another copy in its place meanwhile: nothing more would ever come from here.
    return found === 'replaced' && ownStay === stay ? join(fileId, port, room) : null
  }
  provider.params = roomParameters({ edition: editionOf(doc)! })
  return addRoom(fileId, doc, provider).doc
}

/** Once the shared document is registered as the file's own. */
export function keepShared(fileId: string): void {
  const room = rooms.get(fileId)
  if (room) room.releaseDocument ??= holdCollabDocument(fileId)
}
