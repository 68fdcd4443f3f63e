import { Writable } from 'node:stream'
import { expect, it } from 'vitest'
import { FrameFeed } from './frameFeed.ts'
import { SoundFeed } from './soundFeed.ts'

function pipeInto(take: (bytes: Buffer) => void) {
  const held: (() => void)[] = []
  const control = { isStalled: false, flow: () => ((control.isStalled = false), held.shift()?.()) }
  const pipe = new Writable({
    write(bytes: Buffer, _encoding, done) {
      take(bytes)
      if (control.isStalled) held.push(done)
      else done()
    },
  })
  return { pipe, control, finished: new Promise((resolve) => pipe.on('finish', resolve)) }
}

it('writes as many frames as the clock calls for, also behind an ffmpeg that stalled', async () => {
  const written: number[] = []
  const { pipe, control, finished } = pipeInto((bytes) => written.push(bytes[0]!))
  let elapsed = 0
  const feed = new FrameFeed(pipe, { frameBytes: 4, fps: 10, elapsedMs: () => elapsed })
  control.isStalled = true
  for (let picture = 1; picture <= 20; picture++, elapsed += 200) {
    feed.push(new Uint8Array(4).fill(picture))
    feed.tick()
  }
  control.flow()
  feed.end()
  await finished
  expect(written).toHaveLength(41)
  expect(written).toEqual(written.toSorted((one, other) => one - other))
  expect([written.at(-1), feed.droppedFrames]).toEqual([20, 14])
})

it('shows each picture from the moment of its paint, however late it comes', async () => {
  const written: number[] = []
  const { pipe, finished } = pipeInto((bytes) => written.push(bytes[0]!))
  let elapsed = 0
  const feed = new FrameFeed(pipe, { frameBytes: 4, fps: 20, elapsedMs: () => elapsed })
  const lateness = [400, 250, 330]
  const arrivals = new Map(
    Array.from({ length: 20 }, (_, at) => {
      const lateMs = lateness[at % 3]!
      return [200 * (at + 1) - 10 + lateMs, { picture: at + 1, lateMs }]
    }),
  )
  for (; elapsed < 4000; elapsed += 10) {
    const arrived = arrivals.get(elapsed)
    if (arrived) feed.push(new Uint8Array(4).fill(arrived.picture), arrived.lateMs)
    if (elapsed % 50 === 0) feed.tick()
    await new Promise(setImmediate)
  }
  feed.end()
  await finished
  expect(written).toHaveLength(81)
  // Those before it had to learn how late pictures come; those after it were still on their way at the end.
  expect(written.slice(20, 70)).toEqual(Array.from({ length: 50 }, (_, at) => Math.floor((at + 20) / 4)))
})

/** Blocks of a sound card whose clock runs at `speed`, handed over in bunches of four. */
function playFor(seconds: number, speed: number, pause: [from: number, to: number] = [0, 0]) {
  const counts = { samples: 0, silent: 0 }
  const { pipe } = pipeInto((bytes) => {
    counts.samples += bytes.length / 8
    if (bytes.readFloatLE(0) === 0) counts.silent += bytes.length / 8
  })
  let elapsed = 0
  const feed = new SoundFeed(pipe, () => elapsed)
  const data = new Uint8Array(new Float32Array(960).fill(0.5).buffer)
  for (let made = 0; elapsed < seconds * 1000;) {
    elapsed += 40
    for (; (made + 1) * 10 <= elapsed * speed; made++)
      if (elapsed < pause[0] || elapsed >= pause[1])
        feed.push({ sampleRate: 48_000, noChannels: 2, noSamples: 480, channelStrideBytes: 1920, data })
    feed.tick()
  }
  return { offMs: counts.samples / 48 - elapsed, silentMs: counts.silent / 48 }
}

it.each([1, 0.9995, 1.0005])('keeps sound whose clock runs at %s with the picture, without holes', (speed) => {
  const { offMs, silentMs } = playFor(600, speed)
  expect(Math.abs(offMs)).toBeLessThan(60)
  expect(silentMs).toBeLessThan(40)
})
it('puts silence where the sound was away, and goes on in step', () => {
  const { offMs, silentMs } = playFor(20, 1, [5000, 8000])
  expect(Math.abs(offMs)).toBeLessThan(60)
  expect(Math.abs(silentMs - 3000)).toBeLessThan(100)
})
