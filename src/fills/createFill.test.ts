import { expect, it } from 'vitest'
import { createFill } from './createFill.ts'

it('never lets two fills share a record', () => {
  const [a, b] = [createFill('repeater'), createFill('repeater')]
  a.repeater!.spacing.x = 5
  a.repeater!.jitter.scale = 1
  expect(b.repeater).toMatchObject({ spacing: { x: 120, y: 120 }, jitter: { scale: 0 } })
})

it.each([
  ['inner-glow', { glow: { position: 'inner' } }],
  ['outer-glow', { glow: { position: 'outer' } }],
  ['levels', { levels: { composite: { gamma: 1 } }, effect: { type: 'levels', params: { gamma: 1 } } }],
  ['water', { warp: { params: {}, speed: 1 }, effect: { type: 'water', params: {} } }],
])('gives %s its own records', (type, expected) => {
  expect(createFill(type)).toMatchObject(expected)
})

it('replaces a sub-record whole and leaves paint fills without an effect', () => {
  const fill = createFill('gradient', { gradient: { type: 'radial', colorStops: [] } })
  expect(fill.gradient).toEqual({ type: 'radial', colorStops: [] })
  expect(fill).not.toHaveProperty('effect')
})
