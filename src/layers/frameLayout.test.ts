import { expect, it } from 'vitest'
import { createShapeLayer } from './factories.ts'
import { computeFrameAutoSize, computeFrameLayout, computeFrameSizes } from './frameLayout.ts'
import type { FrameRecord, Layer } from './layer.ts'

const box = (id: string, width: number, height = 20, x = 0): Layer => ({
  ...createShapeLayer(x, 0, 'rect', []),
  id,
  width,
  height,
})
const frameOf = (frame: Record<string, unknown>, size = { width: 300, height: 100 }): Layer => ({
  ...createShapeLayer(0, 0, 'rect', []),
  ...size,
  id: 'frame',
  type: 'frame',
  frame: {
    clipChildren: true,
    gap: 10,
    padding: { top: 10, right: 10, bottom: 10, left: 10 },
    ...frame,
  } as FrameRecord,
})
const row = ['a', 'b', 'c'].map((id) => box(id, 50))

it.each([
  ['start', [10, 70, 130]],
  ['center', [65, 125, 185]],
  ['end', [120, 180, 240]],
  ['space-between', [10, 125, 240]],
  ['space-around', [28.33, 125, 221.67]],
])('lays out a row from its %s', (primary, wanted) => {
  const frame = frameOf({ layout: 'auto-row', alignment: { primary, cross: 'start' } })
  const { children } = computeFrameLayout(frame, row)
  expect([...children.values()].map(({ x }) => Math.round(x * 100) / 100)).toEqual(wanted)
})

it('lets a frame grow with its content, but not with what is hidden', () => {
  const frame = frameOf({ layout: 'auto-row', autoSizeX: true })
  const children = row.map((child) => ({ ...child, parentId: 'frame' }))
  expect(computeFrameSizes([frame, ...children]).get('frame')).toEqual({ w: 190, h: 100 })
  children[2]!.visible = false
  expect(computeFrameSizes([frame, ...children]).get('frame')).toEqual({ w: 130, h: 100 })
  const free = frameOf({ layout: 'free', autoSizeX: true })
  const bounds = computeFrameLayout(free, [box('a', 50, 20, 10), box('b', 40, 20, -20)]).contentBounds
  expect(computeFrameAutoSize(free, bounds).width).toBe(60)
})

it('fills a grid row by row', () => {
  const cells = ['a', 'b', 'c', 'd', 'e'].map((id) => box(id, Math.floor((280 - 20) / 3), 30))
  const { children } = computeFrameLayout(frameOf({ layout: 'auto-grid' }), cells)
  expect(children.get('c')).toEqual({ x: 10 + 2 * 96, y: 10 })
  expect(children.get('d')).toEqual({ x: 10, y: 50 })
})
