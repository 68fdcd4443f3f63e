import { expect, it } from 'vitest'
import { evaluateMeshWarp, measureWarpExtent, presetWarpEnvelope, resolveTextWarp, warpKinds } from './warp.ts'
import { restWarpEnvelope } from './warpEnvelope.ts'

it('leaves a straight box as it is, and goes on straight beyond it', () => {
  for (const [u, v] of [
    [0, 0],
    [0.3, 0.8],
    [1.5, 0.5],
    [-0.25, 1.25],
  ] as const) {
    const [x, y] = evaluateMeshWarp(restWarpEnvelope, u, v, [0, 0])
    expect([x, y].map((value) => value!.toFixed(6))).toEqual([u, v].map((value) => value.toFixed(6)))
  }
  const copy = presetWarpEnvelope('arch', 0, 2)
  copy[0] = 9
  expect(restWarpEnvelope[0]).toBe(0)
})

it.each(warpKinds)('bends by %s, the other way for a negative bend', (kind) => {
  const offsets = (bend: number) => presetWarpEnvelope(kind, bend, 2).map((value, at) => value - restWarpEnvelope[at]!)
  const [forward, back] = [offsets(50), offsets(-50)]
  expect(Math.max(...forward.map(Math.abs))).toBeGreaterThan(0.05)
  forward.forEach((value, at) => expect(back[at]).toBeCloseTo(-value))
})

it('raises the middle of an arch, and turns a side away', () => {
  const arch = resolveTextWarp({ kind: 'arch', bend: 50 }, 2)!
  expect(arch(0.5, 0.5)[1]).toBeLessThan(arch(0, 0.5)[1])
  const turned = resolveTextWarp({ kind: 'arch', horizontalDistortion: 100 }, 2)!
  expect(turned(0, 0)[1]).toBeCloseTo(0.5)
  expect(turned(1, 0)[1]).toBeCloseTo(-0.5)
  expect(resolveTextWarp({ kind: 'unheard-of', bend: 50 }, 2)).toBeNull()
})

it('measures what a warp covers once', () => {
  const warp = { kind: 'bulge', bend: 100 }
  const extent = measureWarpExtent(warp, 2)!
  expect(extent.v0).toBeLessThan(-0.2)
  expect(measureWarpExtent({ ...warp }, 2)).toBe(extent)
  expect(measureWarpExtent({ envelope: Array(32).fill(0.5) as number[] }, 2)).toBeNull()
})
