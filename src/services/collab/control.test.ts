/*
 * Runs real controllers against a real relay, so that grants, requests and support codes travel
 * between peers as they do in a session. Each test attaches hosts and guests to one room, acts on
 * one side and polls the other until the change has arrived. Whatever a test opens is pushed onto
 * a shared list, which is emptied before the relay stops. The audit trail belongs to the module
 * and outlives a test, so checks look only at its last event.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { OwnPageSocket } from '../../../host/collab/ownPageSocket.ts'
import { createCollabRelay } from '../../../host/collab/relay.ts'
import { testPortsOf } from '../../../host/net/portsFixture.ts'
import { ownOrigin } from '../../../host/shell/addressServer.ts'
import { redeemSupportCode, redemptionTiming, startSupportCodeRedemption } from './codeRedemption.ts'
import { controlAudit } from './controlAudit.ts'
import { createControlCollabController, type ControlCollabController } from './controlCollab.ts'
import { grantTiming } from './controlGrants.ts'
import type { CollabRole } from './controlRecords.ts'
import { connectToRoom, rememberRelayToken } from './relayConnection.ts'
import { RequestLog, type LogEntry } from './requestLog.ts'
import { baseRoomFor, busiestBaseRoom, controlRoomOf, fileRoomOf } from './rooms.ts'

const relay = createCollabRelay({ origin: ownOrigin, firstPort: testPortsOf('control') })
const roomId = baseRoomFor('projects/Sunday')
/**
 * Undo steps of the running test. They run newest first, so a redemption listener stops before the
 * host it listens to detaches.
 */
const ends: (() => unknown)[] = []
let port = 0
vi.stubGlobal('WebSocket', OwnPageSocket)

beforeEach(async () => {
  port = await relay.start()
  rememberRelayToken(relay.token)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(async () => {
  // The splice empties the list while handing it over, so no step runs again after the next test.
  for (const end of ends.splice(0).toReversed()) end()
  await relay.stop()
  vi.restoreAllMocks()
})
function attach(mode: CollabRole): ControlCollabController {
  const controller = createControlCollabController()
  controller.attach({ port, roomId, mode })
  ends.push(() => controller.detach())
  return controller
}
const idOf = (controller: ControlCollabController) => controller.getControlGrantSnapshot().myPeerId!
const statusOf = (controller: ControlCollabController) => controller.getControlGrantSnapshot().myStatus
/**
 * An event with a result shows that result, for instance 'invalid' for a refused code; others show
 * their name, such as 'auto-revoke'.
 */
const lastEvents = () => controlAudit.getSnapshot().map(({ event, result }) => result ?? event)

test('one guest at a time holds Control, and who was denied can ask again', async () => {
  const [host, guest, other] = [attach('host'), attach('join'), attach('join')]
  const pending = () => host.getControlGrantSnapshot().pendingRequests.map((request) => request.peerId)
  await expect.poll(() => guest.isHostPresent()).toBe(true)
  guest.requestControl()
  await expect.poll(pending).toEqual([idOf(guest)])
  // Puts the denial a minute ahead of the time at which the guest asks again. The request must
  // still be stamped later than the denial, or the guest would stay denied.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60_000)
  host.denyControl(idOf(guest))
  await expect.poll(() => statusOf(guest)).toBe('denied')
  expect(pending()).toEqual([])
  // The guest's clock runs behind the host's.
  vi.mocked(Date.now).mockRestore()
  guest.requestControl()
  expect(statusOf(guest)).toBe('pending')
  await expect.poll(pending).toEqual([idOf(guest)])
  expect(host.grantControl(idOf(guest))).toBe(true)
  // Granting again to the peer who holds Control is allowed; only a different peer is turned down.
  expect(host.grantControl(idOf(guest))).toBe(true)
  expect(host.grantControl(idOf(other))).toBe(false)
  await expect.poll(() => statusOf(guest)).toBe('granted')
  expect([host.hasControlGrant(idOf(guest)), host.hasControlGrant(idOf(other))]).toEqual([true, false])
})

test('a guest can’t give itself Control, nor ask in another’s name', async () => {
  const host = attach('host')
  const doc = new Y.Doc()
  // A bare provider instead of a controller, because a controller offers a guest no way to write a
  // grant or use another's id.
  const provider = connectToRoom(port, controlRoomOf(roomId), doc)
  ends.push(() => provider.destroy())
  // Reaches the host as replicated data, but the host answers from its own decisions and so
  // ignores it.
  doc
    .getMap('grants')
    .set(String(doc.clientID), { peerId: doc.clientID, state: 'granted', grantedBy: idOf(host), ts: 1 })
  const commands = new RequestLog<LogEntry & { cmdId: string }>(doc.getArray('commands'), 'cmdId')
  // Added before the genuine entry. Once 'own' shows up at the host, this one and the grant above
  // have arrived too, so their absence means refusal and not delay.
  commands.add({ cmdId: 'forged', peerId: idOf(host), ts: Date.now(), status: 'pending' })
  commands.add({ cmdId: 'own', peerId: doc.clientID, ts: Date.now(), status: 'pending' })
  await expect.poll(() => host.getControlCommandsSnapshot().map(({ cmdId }) => cmdId)).toEqual(['own'])
  expect(host.hasControlGrant(doc.clientID)).toBe(false)
  expect(host.getControlGrantSnapshot().grantedPeers).toEqual([])
})

test('Control outlives a short break of the connection and no long one', async () => {
  // Mocked as a getter so that the grace can change during the test: 60 seconds outlast the break
  // of the relay, 100 ms later let the revocation happen soon.
  const grace = vi.spyOn(grantTiming, 'disconnectGraceMs', 'get').mockReturnValue(60_000)
  const [host, guest] = [attach('host'), attach('join')]
  const isSeen = () => host.getControlGrantSnapshot().grantedPeers.length > 0
  const id = idOf(guest)
  host.grantControl(id)
  await expect.poll(isSeen).toBe(true)
  await relay.stop()
  await expect.poll(isSeen).toBe(false)
  // The peers reconnect to the address they already know, so the relay has to come back on the
  // same port.
  expect(await relay.start()).toBe(port)
  await expect.poll(isSeen, { timeout: 5000 }).toBe(true)
  expect(host.hasControlGrant(id)).toBe(true)
  // Must be shortened before the guest leaves, since the wait begins with its departure.
  grace.mockReturnValue(100)
  guest.detach()
  await expect.poll(() => host.hasControlGrant(id), { timeout: 15_000 }).toBe(false)
  expect(lastEvents().at(-1)).toBe('auto-revoke')
})

test('a support code gives Control once, while it is genuine, young and not revoked', async () => {
  const [host, guest] = [attach('host'), attach('join')]
  ends.push(startSupportCodeRedemption(host))
  await expect.poll(() => guest.isHostPresent()).toBe(true)
  const redeem = async (code: string) => (await redeemSupportCode(code, { controller: guest, timeoutMs: 3000 })).error
  // No code has been issued yet, so the host has no key and refuses before checking anything.
  expect(await redeem('0000')).toBe('Invalid support code.')
  const once = await host.generateSupportCode({ durationMs: 60_000, singleUse: true })
  const often = await host.generateSupportCode({ durationMs: 60_000, singleUse: false })
  // Swaps the last character for a different one, whatever it was, so the code is well formed but
  // fails verification.
  const wrong = once.code.slice(0, -1) + (once.code.endsWith('0') ? '1' : '0')
  expect(await redeem(wrong)).toBe('Invalid support code.')
  expect(lastEvents().at(-1)).toBe('invalid')
  // As somebody types it who heard it on the phone.
  expect(await redeem(` ${once.code.toLowerCase().replaceAll('-', ' ').replaceAll('0', 'o')} `)).toBeUndefined()
  expect(host.hasControlGrant(idOf(guest))).toBe(true)
  expect(await redeem(once.code)).toBe('This support code has already been used.')
  // The guest already holds Control through the first code. This redemption ties the grant to the
  // second code, and the revocation by code id below relies on that.
  expect(await redeem(often.code)).toBeUndefined()
  host.revokeAllGrantsForCode(often.info.codeId)
  await expect.poll(() => statusOf(guest)).toBe('revoked')
  // Taking back the grants of a code leaves the code itself usable, so it is revoked separately.
  host.revokeSupportCode(often.info.codeId)
  expect(await redeem(often.code)).toBe('This support code has been revoked.')
  // A negative duration gives a code that has expired at birth, without any waiting.
  const old = await host.generateSupportCode({ durationMs: -2000, singleUse: false })
  expect(await redeem(old.code)).toBe('This support code has expired.')
  // Attaching again starts a new stay with no key and no codes, so even the message about
  // revocation is gone. The redemption listener survives because it is subscribed to the
  // controller, not to the stay.
  host.attach({ port, roomId, mode: 'host' })
  expect(await redeem(often.code)).toBe('Invalid support code.')
})

test('nobody gets to guess support codes for long', async () => {
  const host = attach('host')
  const { code } = await host.generateSupportCode({ durationMs: 60_000, singleUse: false })
  const guess = code.slice(0, -1) + (code.endsWith('7') ? '8' : '7')
  // All 40 start before any check has finished. The first ten are counted and verified, the other
  // 30 are refused at the limit.
  const guesses = await Promise.all(Array.from({ length: 40 }, () => host.decideAndApplyCodeRedemption(5, guess)))
  expect(guesses.every(({ status }) => status === 'error')).toBe(true)
  // The right code no longer helps peer 5, and the message doesn't tell why. The limit is kept per
  // peer, so peer 6 still gets in.
  expect((await host.decideAndApplyCodeRedemption(5, code)).error).toBe('Invalid support code.')
  expect((await host.decideAndApplyCodeRedemption(6, code)).status).toBe('ok')
})

test('a guest learns why it gets no answer', async () => {
  const guest = attach('join')
  // Nobody answers in either of the first two tries; the message depends on whether a host is
  // present when the wait ends.
  expect(await redeemSupportCode('x', { controller: guest, timeoutMs: 50 })).toMatchObject({
    status: 'timeout',
    error: 'Host disconnected.',
  })
  const host = attach('host')
  await expect.poll(() => guest.isHostPresent()).toBe(true)
  expect((await redeemSupportCode('x', { controller: guest, timeoutMs: 50 })).error).toBe('No response from host.')
  // Moves the clock 61 seconds on, past the 60 allowed, before the listener starts. Starting it
  // handles waiting requests at once, so both entries left from above are refused as too old.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + redemptionTiming.maxAgeMs + 1000)
  ends.push(startSupportCodeRedemption(host))
  await expect
    .poll(() => guest.getCodeRedemptionsSnapshot().map(({ error }) => error))
    .toEqual(Array(2).fill('Support code request timed out.'))
  // A host can't submit a redemption, gets an empty id and is answered without waiting.
  expect((await redeemSupportCode('x', { controller: host })).error).toBe(
    'Not connected to a collab session as a guest.',
  )
})

test('prunes answered entries only, and keeps the order of the rest', () => {
  const doc = new Y.Doc()
  const log = new RequestLog<LogEntry & { id: string }>(doc.getArray('log'), 'id')
  const entries = { a: 'ok', b: 'pending', c: 'error', d: 'ok', e: 'pending' }
  for (const [id, status] of Object.entries(entries)) log.add({ id, peerId: doc.clientID, ts: 0, status })
  // Gives d an answer time of 900. At time 1000 with a limit of 500 it is only 100 old and stays,
  // while a and c go; b and e stay because they are pending.
  log.merge('d', { status: 'ok', processedAt: 900 })
  log.prune(500, 1000)
  expect(log.entries().map(({ id }) => id)).toEqual(['b', 'd', 'e'])
})

test('finds the session that most people are in', () => {
  const [small, busy] = [baseRoomFor('a/b c'), baseRoomFor('d')]
  const rooms = [
    { roomId: 'default', clients: 9 },
    { roomId: controlRoomOf(small), clients: 1 },
    { roomId: fileRoomOf(busy, 'x/y'), clients: 2 },
  ]
  // The room 'default' has the most clients but is neither a control nor a file room of a session,
  // so 2 beats 1.
  expect(busiestBaseRoom(rooms)).toBe(busy)
  expect(busiestBaseRoom(rooms.map((room) => ({ ...room, clients: 0 })))).toBeNull()
})
