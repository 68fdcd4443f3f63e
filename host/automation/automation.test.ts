import { expect, it } from 'vitest'
import { joinPageAndHost } from '../ipc/joinPageAndHost.ts'
import { registerAudioRelay } from './audioRelay.ts'
import type { RenderedFrame } from '../orvane/windowFrames.ts'
import { sampleFrame } from './frameSamples.ts'
import { createRenderWindowProbe } from './renderWindowProbe.ts'

/** 24 by 2 pixels: the upper row in one colour, the lower one light where the number has a bit. */
function frameWith(stamp: number, [red, green, blue] = [1, 2, 3]): RenderedFrame {
  const upper = Array.from({ length: 24 }, () => [blue!, green!, red!, 255])
  const lower = Array.from({ length: 24 }, (_, bit) => Array<number>(4).fill((stamp >> (23 - bit)) & 1 ? 255 : 0))
  return { width: 24, height: 2, readBgra: () => new Uint8Array([...upper, ...lower].flat()), repeat: false }
}
const upperHalf = [0, 0, 1, 0.5] as const
const lowerHalf = [0, 0.5, 1, 0.5] as const

it('reads what a frame shows and the number drawn into it', () => {
  const hashOf = (colour?: [number, number, number]) => sampleFrame(frameWith(0, colour), upperHalf, null).hash
  expect([hashOf() === hashOf(), hashOf() === hashOf([1, 2, 4])]).toEqual([true, false])
  // 144 points of one byte triple, worked out apart from the code.
  expect(sampleFrame(frameWith(0), upperHalf, null)).toMatchObject({ hash: 462_491_461, stamp: null })
  expect([0, 0xa5f00d].map((stamp) => sampleFrame(frameWith(stamp), upperHalf, lowerHalf).stamp)).toEqual([0, 0xa5f00d])
})

it('counts and samples the frames of the first window that fits, until it is detached', () => {
  const sinks = new Set<(frame: RenderedFrame) => void>()
  const addSink = (sink: (frame: RenderedFrame) => void) => (sinks.add(sink), () => void sinks.delete(sink))
  const probe = createRenderWindowProbe(() => [{ address: 'http://hesk.localhost/#/output/1', addSink }], 5)
  const draw = (frames: number) => {
    for (let frame = 0; frame < frames; frame++) for (const sink of sinks) sink(frameWith(frame))
  }
  expect([probe.attachCountingSink('a', 'guest'), probe.readCount('a')]).toEqual([false, -1])
  expect([probe.attachCountingSink('a', 'output'), probe.attachSamplingSink('b', 'output', upperHalf)]).toEqual([
    true,
    true,
  ])
  draw(3)
  probe.detach('a')
  draw(4)
  expect([probe.readCount('a'), probe.readSamples('b').length, probe.readSamples('c')]).toEqual([3, 5, []])
  probe.detach('b')
  probe.clearSamples('b')
  expect([sinks.size, probe.readSamples('b')]).toEqual([0, []])
})

it('drops sound for a destination that is busy or not there', async () => {
  const { router, page } = joinPageAndHost()
  let finish = () => {}
  const send = () => new Promise<void>((resolve) => (finish = resolve))
  const relay = registerAudioRelay(router, (id) => (id === 'hall' ? { wireGain: () => 1, send } : null))
  const format = { sampleRate: 48_000, noChannels: 1, noSamples: 1, channelStrideBytes: 4, data: new Uint8Array(4) }
  for (const destinationId of ['hall', 'hall', 'gone'])
    page.audioSpike.sendBlock({ ...format, destinationId, sentAtMs: Date.now() - 50 })
  finish()
  await new Promise((resolve) => setImmediate(resolve))
  const stats = relay.getStats()
  expect(stats).toMatchObject({ received: 1, dropped: 2, errored: 0, latencyMsSamples: 1 })
  expect(stats.latencyMsP95).toBeGreaterThanOrEqual(50)
  relay.resetStats()
  expect(relay.getStats()).toMatchObject({ received: 0, latencyMsMean: null, latencyMsP95: null })
})
