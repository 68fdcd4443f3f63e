import { expect, it } from 'vitest'
import { createShapeLayer } from '../layers/factories.ts'
import type { Layer } from '../layers/layer.ts'
import { resizeRectByHandle, scaleRectsByHandle, skewByHandle } from './handles.ts'
import {
  applyMatrix,
  decomposeMatrix,
  getLayerMatrix,
  getRotatedBounds,
  layerBox,
  rebaseLayerBox,
} from './transform.ts'

const rect = { x: 100, y: 100, width: 100, height: 50 }
const rounded = (value: object) =>
  JSON.parse(
    JSON.stringify(value, (_key, item: unknown) =>
      typeof item === 'number' ? Math.round(item * 1000) / 1000 + 0 : item,
    ),
  ) as unknown

it('turns bounds about the centre or a pivot of its own', () => {
  expect(rounded(getRotatedBounds(rect, 90))).toEqual({ x: 125, y: 75, width: 50, height: 100 })
  expect(rounded(getRotatedBounds(rect, 180, { x: 0, y: 0 }))).toEqual({ x: 0, y: 50, width: 100, height: 50 })
})

it.each([
  ['nw', 500, 500, { x: 190, y: 140, width: 10, height: 10 }],
  ['ne', 20, -10, { x: 100, y: 90, width: 120, height: 60 }],
  ['s', 20, 10, { x: 100, y: 100, width: 100, height: 60 }],
  ['w', -20, 9, { x: 80, y: 100, width: 120, height: 50 }],
] as const)('resizes by %s and keeps the opposite edge', (handle, dx, dy, expected) => {
  expect(resizeRectByHandle(rect, handle, dx, dy)).toEqual(expected)
})

it('skews up to a limit', () => {
  expect(skewByHandle('s', 25, 0, rect, 0, 0).skewX).toBeCloseTo(45)
  expect(skewByHandle('n', 1e6, 0, rect, 0, 0).skewX).toBe(-80)
})

it('scales a selection from the edge that is held', () => {
  const [item] = scaleRectsByHandle(rect, [{ id: 'a', rect: { x: 150, y: 100, width: 50, height: 50 } }], 'e', 100, 0)
  expect(item).toEqual({ id: 'a', rect: { x: 200, y: 100, width: 100, height: 50 } })
})

it.each([
  [[-1, 0, 0, 1, 0, 0], { scaleX: -1, scaleY: 1, rotation: 0 }],
  [[0, 2, -2, 0, 5, 6], { scaleX: 2, scaleY: 2, rotation: 90, translateX: 5, translateY: 6 }],
  [[], { scaleX: 1, scaleY: 1, rotation: 0 }],
])('takes %j apart', (matrix, expected) => {
  expect(rounded(decomposeMatrix(matrix))).toMatchObject(expected)
})

it.each([{}, { rotation: 30 }, { flipX: true, rotation: 45 }, { rotation: 20, pivotOverride: { x: 10, y: 5 } }])(
  'content stays where it is on the canvas when its box is cut: %j',
  (fields: Partial<Layer>) => {
    const layer: Layer = { ...createShapeLayer(40, 60, 'rect'), width: 200, height: 100, ...fields }
    const cut = { ...layer, ...rebaseLayerBox(layer, 30, 20, 50, 40) } as Layer
    const before = applyMatrix(getLayerMatrix(layer), { x: 30, y: 20 })
    expect(rounded(applyMatrix(getLayerMatrix(cut), { x: 0, y: 0 }))).toEqual(rounded(before))
    if (!fields.rotation) expect(layerBox(cut)).toEqual({ x: 70, y: 80, width: 50, height: 40 })
  },
)
