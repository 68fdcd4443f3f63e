import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { buildAnchor, isAnchorCycle, recomputeAnchorOffset, resolveLayerAnchors } from './anchors.ts'
import { createShapeLayer } from './factories.ts'
import type { Layer } from './layer.ts'

const box = (id: string, fields: Partial<Layer> = {}): Layer => ({
  ...createShapeLayer(0, 0, 'rect'),
  id,
  name: id,
  width: 100,
  height: 50,
  ...fields,
})
const to = (targetLayerId: string, more = {}) => ({
  anchor: { targetLayerId, point: 'tl' as const, dx: 0, dy: 0, ...more },
})
const places = (layers: Layer[]) => Object.fromEntries(layers.map((layer) => [layer.id, layer.x]))

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => vi.restoreAllMocks())

it('places a chain from its head, whatever the order of the list', () => {
  const layers = [box('c', to('b', { dx: 5 })), box('b', to('a', { dx: 10 })), box('a', { x: 100 })]
  expect(places(resolveLayerAnchors(layers))).toEqual({ a: 100, b: 110, c: 115 })
})

it('leaves layers that follow each other or nobody where they stand', () => {
  const layers = [
    box('a', { x: 1, ...to('b') }),
    box('b', { x: 2, ...to('a') }),
    box('c', to('a')),
    box('d', to('gone')),
  ]
  expect(places(resolveLayerAnchors(layers))).toEqual({ a: 1, b: 2, c: 1, d: 0 })
  expect(console.warn).toHaveBeenCalledTimes(3)
})

it('takes the size of what a turned target covers', () => {
  const [, follower] = resolveLayerAnchors([box('a', { rotation: 90 }), box('b', to('a', { followSize: 'both' }))])
  expect(follower).toMatchObject({ width: 50, height: 100, x: 25, y: -25 })
})

it('answers the same list when everything is in place', () => {
  const layers = [box('a'), box('b', to('a'))]
  expect(resolveLayerAnchors(layers)).toBe(layers)
})

it('a new anchor and a dragged follower keep their place', () => {
  const layers = [box('a', { x: 30 }), box('b', { x: 80, y: 7 })]
  const anchor = buildAnchor(layers[1]!, layers, { targetLayerId: 'a' })
  expect(anchor).toMatchObject({ point: 'c', dx: 50, dy: 7 })
  const dragged = { ...layers[1]!, anchor, x: 90 }
  expect(recomputeAnchorOffset(dragged, layers)).toMatchObject({ dx: 60, dy: 7 })
  expect(isAnchorCycle('a', 'b', [layers[0]!, dragged])).toBe(true)
  expect(isAnchorCycle('b', 'a', [layers[0]!, dragged])).toBe(false)
})
