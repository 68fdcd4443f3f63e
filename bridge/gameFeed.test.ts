import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createGameFrameTransport, type DirectOffer } from './gameFeed.ts'
import { createGameFramePlayer } from './gamePlayer.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

class Track extends EventTarget {
  readyState = 'live'
  stop = () => (this.readyState = 'ended')
}
const asTrack = (track: Track) => track as unknown as MediaStreamTrack

class Stream {
  tracks: unknown[] = []
  addTrack = (track: unknown) => void this.tracks.push(track)
  removeTrack = (track: unknown) => (this.tracks = this.tracks.filter((other) => other !== track))
  getTracks = () => this.tracks
  getVideoTracks = () => this.tracks
}

function player() {
  const generated = new Track()
  const stream = new Stream()
  const told = { states: [] as string[], health: [] as unknown[], acks: [] as unknown[], written: 0 }
  let present = () => {}
  const video = {
    paused: false,
    ended: false,
    requestVideoFrameCallback: (callback: () => void) => ((present = callback), 1),
    cancelVideoFrameCallback: () => {},
  } as unknown as HTMLVideoElement
  const made = createGameFramePlayer({
    now: () => Date.now(),
    generateTrack: () => ({ track: asTrack(generated), write: () => (told.written++, true) }),
    makeStream: () => stream as unknown as MediaStream,
    ack: (...ack) => told.acks.push(ack),
    onState: (_key, state) => told.states.push(state),
    onHealth: (_key, health) => told.health.push(health),
  })
  const presentAfter = (ms: number) => {
    vi.advanceTimersByTime(ms)
    present()
  }
  return { made, generated, stream, told, video, presentAfter }
}
const frame = (inputKey: string, bytes = 16) => ({
  inputKey,
  seq: 7,
  sentAt: 0,
  xres: 2,
  yres: 2,
  lineStrideBytes: 8,
  buffer: new Uint8Array(bytes),
})

it('writes frames of the attached game only, and acknowledges all', () => {
  const { made, told, video } = player()
  made.attach('game:a@2', video)
  for (const each of [frame('game:a@2'), frame('game:a@1'), frame('game:a@2', 8)]) made.frame(each)
  expect(told.written).toBe(1)
  expect(told.acks).toHaveLength(3)
  made.detach('game:other')
  expect(made.playing()).toEqual(['game:a@2'])
  made.detach('game:a@2')
  expect([made.playing(), told.written]).toEqual([[], 2])
})

it('counts gaps, reports health every two seconds and notices a stall', () => {
  const { made, told, video, presentAfter } = player()
  made.attach('game:a@1', video)
  expect(made.attachTrack('game:a@1', asTrack(new Track()))).toBe(true)
  for (const pause of [33, 33, 70, 33]) presentAfter(pause)
  vi.advanceTimersByTime(1300)
  expect(told.states).toEqual(['live', 'stalled'])
  presentAfter(200)
  vi.advanceTimersByTime(500)
  expect(told.states).toEqual(['live', 'stalled', 'live'])
  expect(told.health).toEqual([{ frames: 5, gaps: 1 }])
})

it('notices a capture that never delivers', () => {
  const { made, told, video } = player()
  made.attach('game:a@1', video)
  made.attachTrack('game:a@1', asTrack(new Track()))
  vi.advanceTimersByTime(1500)
  expect(told.states).toEqual(['stalled'])
})

it('swaps a new capture in for the old one and goes back to written frames at the end', () => {
  const { made, generated, stream, video } = player()
  const [first, second] = [new Track(), new Track()]
  made.attach('game:a@1', video)
  made.attachTrack('game:a@1', asTrack(first))
  made.attachTrack('game:a@1', asTrack(second))
  expect([stream.tracks, first.readyState]).toEqual([[second], 'ended'])
  made.attach('game:b@1', video)
  expect([stream.tracks, second.readyState]).toEqual([[generated], 'ended'])
})

const offer: DirectOffer = { mediaSourceId: 'x', width: 1920, height: 1080, fps: 30 }
function transport(openAfterMs: number, offered: DirectOffer | null = offer) {
  const tracks: Track[] = []
  const subscribeHub = vi.fn<(source: string) => Promise<void>>(async () => {})
  const made = createGameFrameTransport({
    player: { attachTrack: (_key, track) => track.readyState === 'live' },
    requestDirect: async () => offered,
    subscribeHub,
    unsubscribe: async () => {},
    openCapture: () =>
      new Promise((resolve) => {
        setTimeout(() => {
          const stream = new Stream()
          const track = new Track()
          tracks.push(track)
          stream.addTrack(track)
          resolve(stream as unknown as MediaStream)
        }, openAfterMs)
      }),
  })
  return { made, tracks, subscribeHub }
}

it.each([
  ['captures directly where it may', 100, offer, 'direct', ['live']],
  ['takes frames from the host without an offer', 100, null, 'hub', []],
  ['gives up on a slow capture and stops it when it comes', 6000, offer, 'hub', ['ended']],
] as const)('%s', async (_name, openAfterMs, offered, mode, states) => {
  const { made, tracks, subscribeHub } = transport(openAfterMs, offered)
  const subscribed = made.subscribe('a@1')
  await vi.advanceTimersByTimeAsync(7000)
  expect(await subscribed).toBe(mode)
  expect(tracks.map((track) => track.readyState)).toEqual(states)
  expect(subscribeHub).toHaveBeenCalledTimes(mode === 'hub' ? 1 : 0)
})

it('lets only the latest subscription of a game stand', async () => {
  const { made, tracks } = transport(100)
  const both = [made.subscribe('a@1'), made.subscribe('a@1')]
  await vi.advanceTimersByTimeAsync(200)
  expect(await Promise.all(both)).toEqual([null, 'direct'])
  expect(tracks.map((track) => track.readyState)).toEqual(['live'])
  const late = made.subscribe('b@1')
  await vi.advanceTimersByTimeAsync(50)
  await made.unsubscribe('b@1')
  await vi.advanceTimersByTimeAsync(200)
  expect(await late).toBeNull()
  expect(tracks.at(-1)!.readyState).toBe('ended')
})

it('captures anew only a game that is captured directly', async () => {
  const { made } = transport(100)
  expect(await made.recapture('a@1')).toBe(false)
  const subscribed = made.subscribe('a@1')
  await vi.advanceTimersByTimeAsync(200)
  await subscribed
  const again = made.recapture('a@1')
  await vi.advanceTimersByTimeAsync(200)
  expect(await again).toBe(true)
})
