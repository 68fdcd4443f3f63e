import { expect, it } from 'vitest'
import { floatsOf, NdiAudioWire, type SendAudio, type WireOptions } from './ndiAudioWire.ts'
import { WIRE_CEILING } from './sinkGain.ts'

function openWire(options: WireOptions = {}, wait?: () => Promise<void>) {
  const clock = { now: 0 }
  const heard: number[][] = []
  const send: SendAudio = ({ data }) => (heard.push(Array.from(floatsOf(data))), wait?.())
  const wire = new NdiAudioWire(send, { now: () => clock.now, ...options })
  const push = (producerId: string, level: number, sampleRate = 48_000) =>
    wire.push({
      producerId,
      sampleRate,
      noChannels: 2,
      noSamples: 2,
      data: new Uint8Array(new Float32Array(4).fill(level).buffer),
    })
  return { wire, push, heard, clock }
}

it.each([
  [1, 1.5],
  [0.5, 0.75],
  [0, 0],
])('passes one producer at the level %s, unlimited', (gain, level) => {
  const { push, heard } = openWire({ gain: () => gain })
  push('a', 1.5)
  expect(heard).toEqual([[level, level, level, level]])
})

it('keeps a sum from clipping and comes back gently', () => {
  const { push, heard, wire } = openWire()
  for (const [producer, level] of [
    ['a', 0],
    ['b', 0.6],
    ['a', 0.6],
    ['b', 0.25],
    ['a', 0.25],
  ] as const)
    push(producer, level)
  expect(heard[1]![3]).toBeCloseTo(WIRE_CEILING)
  const gain = WIRE_CEILING / 1.2
  expect(heard[2]).toEqual([gain, gain + 0.025, gain, gain + 0.025].map((one) => expect.closeTo(one * 0.5)))
  expect([wire.readStats().audioPeakDbfs, wire.readStats().audioPeakDbfs]).toEqual([expect.closeTo(-1), -Infinity])
})

it('waits a moment for a producer, goes on without it, and forgets it', () => {
  const { push, heard, wire, clock } = openWire()
  push('gone', 0)
  push('a', 0.5)
  expect(heard).toHaveLength(1)
  for (let block = 0; block < 25; block++) {
    clock.now += 10
    push('a', 0.5)
  }
  expect(heard).toHaveLength(27)
  expect(wire.readStats()).toMatchObject({ audioProducers: 1, audioBlocksDropped: 0 })
})

it('drops the oldest blocks behind a slow sink, and those of another format', async () => {
  let free = () => {}
  const { push, heard, wire } = openWire({}, () => new Promise((resolve) => (free = resolve)))
  for (let block = 0; block < 8; block++) push('a', block)
  push('b', 0.5, 44_100)
  free()
  await Promise.resolve()
  expect(heard.map(([level]) => level)).toEqual([0, 3])
  expect(wire.readStats().audioBlocksDropped).toBe(3)
})
