import { expect, it, vi } from 'vitest'
import type { ReturnFeedSource } from '../../../bridge/guestSlots.ts'
import { summarizeGuestCallStats } from './guestCallStats.ts'
import { createGuestSignaling, type GuestSignalingOptions } from './guestSignaling.ts'
import { parseGuestSignal } from './guestSignal.ts'
import { createReturnFeedSender } from './returnFeed.ts'
import { ReturnMixer } from './returnMixer.ts'

const from = 'guest'
it.each<[object | null, object | null]>([
  [
    { type: 'ended', from, conn: '' },
    { type: 'ended', from, reason: 'ended-by-operator' },
  ],
  [
    { type: 'note', from, id: 'n', text: 'Hi', seconds: -1 },
    { type: 'note', from, id: 'n', text: 'Hi', seconds: 8 },
  ],
  [
    { type: 'guest-note', from, id: 'n', text: ' <b>Hi</b> ', x: 1 },
    { type: 'guest-note', from, id: 'n', text: 'Hi' },
  ],
  [{ type: 'guest-note', from, id: 'n', text: '<b></b>' }, null],
  [
    { type: 'intake', from, name: 'n'.repeat(100), title: 42 },
    { type: 'intake', from, name: 'n'.repeat(80) },
  ],
  [{ type: 'ready', from: 'audience' }, null],
  [{ type: 'constructor', from }, null],
  [null, null],
])('reads the message %j', (value, expected) => expect(parseGuestSignal(value)).toEqual(expected))

it('adds up a call, and knows when it runs through a relay', () => {
  const pair = { type: 'candidate-pair', state: 'succeeded', nominated: true, localCandidateId: 'h' }
  const report = [
    { type: 'inbound-rtp', bytesReceived: 5 },
    { type: 'inbound-rtp', bytesReceived: 6 },
    { type: 'outbound-rtp', bytesSent: 7 },
    pair,
    { type: 'local-candidate', id: 'h', candidateType: 'host' },
    { type: 'remote-candidate', id: 'r', candidateType: 'relay' },
    null,
  ]
  expect(summarizeGuestCallStats(report, 12.5)).toEqual({ seconds: 13, bytesIn: 11, bytesOut: 7, relayed: false })
  const chosen = { ...pair, selected: true, remoteCandidateId: 'r' }
  expect(summarizeGuestCallStats([...report, chosen], -3.4)).toMatchObject({ seconds: 0, relayed: true })
})

function startCall(more: Partial<GuestSignalingOptions> = {}) {
  const sent: { type: string; sdp?: string }[] = []
  let [join, receive] = [() => {}, (_data: unknown) => {}]
  const channel = {
    onMessage: (take: typeof receive) => ((receive = take), () => {}),
    onSubscribed: (run: () => void) => ((join = run), () => {}),
    publish: async (message: object) => void sent.push(message as { type: string }),
    close() {},
  }
  let remote = ''
  const candidates: string[] = []
  const peer = {
    setRemoteDescription: async ({ sdp }: { sdp?: string }) => void (remote = sdp!),
    createAnswer: async () => ({ type: 'answer' as const, sdp: `to ${remote}` }),
    setLocalDescription: async () => {},
    addIceCandidate: async (candidate?: RTCIceCandidateInit | null) =>
      void candidates.push(`${candidate?.candidate} ${remote}`),
  }
  const onError = vi.fn()
  const signaling = createGuestSignaling({ channel, peer: peer as unknown as RTCPeerConnection, onError, ...more })
  const stop = signaling.start()
  const hear = (type: string, fields: object = {}) => receive({ type, from, ...fields })
  return { signaling, sent, candidates, onError, stop, hear, join: () => join() }
}
const settled = () => new Promise((resolve) => setTimeout(resolve, 5))

it('answers only the newest offer, and keeps the candidates that came too early', async () => {
  const { sent, hear, candidates, onError } = startCall()
  hear('ice', { candidate: { candidate: 'a' } })
  hear('offer', { sdp: 'first' })
  hear('offer', { sdp: 'second' })
  await settled()
  expect(sent.map(({ type, sdp }) => [type, sdp])).toEqual([['answer', 'to second']])
  hear('ice', { candidate: { candidate: 'b' } })
  expect([candidates, onError.mock.calls]).toEqual([['a first', 'b second'], []])
})

it('tells a guest once that they were let in, and again whenever they may have missed it', () => {
  const { signaling, sent, join, stop } = startCall()
  signaling.setAdmitted(1000)
  signaling.setAdmitted(1000)
  join()
  stop()
  join()
  expect(sent.map(({ type }) => type)).toEqual(['admit', 'ready', 'admit'])
})

it('ends for an end that is meant for it', () => {
  const onEnded = vi.fn()
  const { hear } = startCall({ onEnded, connId: 'mine' })
  for (const conn of ['other', 'mine', undefined]) hear('ended', { conn, reason: 'moved' })
  expect(onEnded.mock.calls).toEqual([['moved'], ['moved']])
})

it('ends on the last of several switches, though its camera was the faster one', async () => {
  const waiting: ((track: never) => void)[] = []
  const getTrack = (_source: ReturnFeedSource) =>
    new Promise((resolve) => waiting.push(resolve)) as Promise<MediaStreamTrack>
  const shown: unknown[] = []
  const feed = createReturnFeedSender({ provider: { getTrack } })
  feed.bindSender({ replaceTrack: async (track) => void shown.push(track) })
  feed.setSource('presenter-camera')
  feed.setSource('presenter-camera')
  waiting[1]!('camera' as never)
  waiting[0]!('program' as never)
  await settled()
  expect([shown, waiting.length]).toEqual([['camera'], 2])
})

it('mixes everybody once they have a little in store, and forgets who fell silent', () => {
  const mixer = new ReturnMixer()
  const block = (producerId: string, ...samples: number[]) =>
    mixer.add({ producerId, noSamples: 2, samples: new Float32Array(samples) })
  const output = [new Float32Array(2), new Float32Array(2)]
  const mix = () => (mixer.mixInto(output), output.map((channel) => Array.from(channel)))
  for (let count = 0; count < 3; count++) block('stereo', 0.5, 0.5, -0.5, -0.5)
  for (let count = 0; count < 2; count++) block('mono', 0.75, 0.75)
  expect(mix()).toEqual([
    [0.5, 0.5],
    [-0.5, -0.5],
  ])
  block('mono', 0.75, 0.75)
  expect(mix()).toEqual([
    [1, 1],
    [0.25, 0.25],
  ])
  for (let quantum = 0; quantum < 405; quantum++) mix()
  expect([mixer.size(), mix()]).toEqual([
    0,
    [
      [0, 0],
      [0, 0],
    ],
  ])
})
