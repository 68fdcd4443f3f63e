import { expect, test } from 'vitest'
import { createShapeLayer } from '../layers/factories.ts'
import type { Layer } from '../layers/layer.ts'
import { computeLayerCanvasBounds, invertMatrix, multiplyMatrices } from './canvasPlace.ts'
import type { Matrix } from './transform.ts'

const box = (id: string, fields: Partial<Layer>): Layer => ({
  ...createShapeLayer(0, 0, 'rect'),
  id,
  zIndex: 0,
  ...fields,
})
const holder = { x: 100, y: 100, width: 200, height: 200 }
const child = box('c', { parentId: 'p', x: 10, y: 10, width: 100, height: 50 })

test.each<[string, Partial<Layer>, object]>([
  ['a frame places what it holds', { type: 'frame' }, { left: 110, top: 110, right: 210, bottom: 160 }],
  ['and turns it', { type: 'frame', rotation: 90 }, { left: 240, top: 110, right: 290, bottom: 210, width: 50 }],
  ['a group places nothing', { type: 'group' }, { left: 10, top: 10, width: 100, height: 50 }],
])('%s', (_, fields, bounds) => {
  expect(computeLayerCanvasBounds(child, [box('p', { ...holder, ...fields }), child])).toMatchObject(bounds)
})

test('a matrix and its inverse cancel out', () => {
  const matrix: Matrix = [2, 1, -1, 3, 50, 60]
  multiplyMatrices(invertMatrix(matrix)!, matrix).forEach((value, at) =>
    expect(value).toBeCloseTo([1, 0, 0, 1, 0, 0][at]!),
  )
  expect(invertMatrix([0, 0, 0, 1, 5, 5])).toBeNull()
})
