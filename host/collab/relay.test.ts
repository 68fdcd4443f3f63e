import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import * as Y from 'yjs'
import { replacedCode } from '../../bridge/collabRooms.ts'
import { connectToRoom, rememberRelayToken, type RoomOptions } from '../../src/services/collab/relayConnection.ts'
import { testPortsOf } from '../net/portsFixture.ts'
import { ownOrigin } from '../shell/addressServer.ts'
import { OwnPageSocket } from './ownPageSocket.ts'
import { createCollabRelay, type CollabRelay } from './relay.ts'

const firstPort = testPortsOf('relay')
const ends: (() => unknown)[] = []
vi.stubGlobal('WebSocket', OwnPageSocket)
afterEach(async () => {
  for (const end of ends.splice(0).toReversed()) await end()
})

async function startRelay(): Promise<CollabRelay> {
  const relay = createCollabRelay({ origin: ownOrigin, firstPort })
  ends.push(() => relay.stop())
  await relay.start()
  return relay
}
function join(relay: CollabRelay, room: string, doc: Y.Doc, options: RoomOptions = {}) {
  rememberRelayToken(relay.token)
  const provider = connectToRoom(relay.status().port!, room, doc, options)
  ends.push(() => provider.destroy())
  return provider
}
const knock = (address: string, origin?: string) =>
  new Promise<string>((resolve) => {
    const socket = new WebSocket(address, { origin })
    socket.on('open', () => {
      resolve('open')
      socket.terminate()
    })
    socket.on('error', (error) => resolve(error.message))
  })

test.each([
  ['a page of the program', { origin: ownOrigin, token: true }, 'open'],
  ['a web page that knows the port', { origin: 'https://example.com', token: false }, '403'],
  ['a web page that learned the token', { origin: 'https://example.com', token: true }, '403'],
  ['a program on this machine without the token', { origin: ownOrigin, token: false }, '403'],
  ['a program that names no origin', { token: true }, '403'],
])('admits only its own pages: %s', async (_who, { origin, token }: { origin?: string; token: boolean }, answer) => {
  const relay = await startRelay()
  const query = token ? `?token=${relay.token}` : '?token=guess'
  expect(await knock(`ws://127.0.0.1:${relay.status().port}/room${query}`, origin)).toContain(answer)
  expect(relay.status().rooms.length).toBe(answer === 'open' ? 1 : 0)
})

test('a web page can not end the program with an address that is none', async () => {
  const relay = await startRelay()
  expect(await knock(`ws://127.0.0.1:${relay.status().port}//`, 'https://example.com')).toContain('403')
})

test('keeps what a peer wrote for the ones that come after it left', async () => {
  const relay = await startRelay()
  const [early, late] = [new Y.Doc(), new Y.Doc()]
  const first = join(relay, 'song', early)
  early.getMap('m').set('verse', 'Amazing grace')
  await expect.poll(() => first.synced).toBe(true)
  first.destroy()
  await expect.poll(() => relay.status().rooms).toEqual([{ roomId: 'song', clients: 0 }])
  join(relay, 'song', late)
  await expect.poll(() => late.getMap('m').get('verse')).toBe('Amazing grace')
})

test('a peer whose connection breaks is gone for the others, and there again when it is back', async () => {
  const relay = await startRelay()
  const [one, two] = [join(relay, 'r', new Y.Doc()), join(relay, 'r', new Y.Doc())]
  const isSeen = () => two.awareness.getStates().has(one.doc.clientID)
  await expect.poll(isSeen).toBe(true)
  one.disconnect()
  await expect.poll(isSeen).toBe(false)
  one.connect()
  await expect.poll(isSeen).toBe(true)
})

test('two copies of a file are never merged: the host’s takes the place of the other', async () => {
  const relay = await startRelay()
  const [guest, host] = [new Y.Doc(), new Y.Doc()]
  guest.getMap('m').set('text', 'old copy')
  host.getMap('m').set('text', 'restored version')
  const stale = join(relay, 'file', guest, { edition: 'a' })
  await expect.poll(() => stale.synced).toBe(true)
  const closed = new Promise((resolve) => stale.on('closed', ({ code }) => resolve(code)))
  join(relay, 'file', host, { edition: 'b', decides: true })
  expect(await closed).toBe(replacedCode)
  const fresh = new Y.Doc()
  join(relay, 'file', fresh)
  await expect.poll(() => fresh.getMap('m').get('text')).toBe('restored version')
  expect(host.getMap('m').get('text')).toBe('restored version')
})

test('takes the next port when its own is busy', async () => {
  const other = createServer()
  await new Promise<void>((resolve) => other.listen(firstPort, '127.0.0.1', resolve))
  ends.push(() => new Promise((resolve) => other.close(resolve)))
  const relay = await startRelay()
  expect(relay.status().port).toBe((other.address() as AddressInfo).port + 1)
  await relay.stop()
  expect(relay.status()).toEqual({ running: false, port: null, rooms: [] })
})
