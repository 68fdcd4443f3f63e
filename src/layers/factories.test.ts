import { expect, it } from 'vitest'
import { createShapeLayer, createTextLayer, nextZIndex } from './factories.ts'

it.each([
  [[], 1],
  [[-3, -1], 1],
  [[2, 7, 4], 8],
])('continues the stack %j at %i', (indexes, next) => {
  expect(nextZIndex(indexes.map((zIndex) => ({ zIndex })))).toBe(next)
})

it.each([
  ['rectangle', undefined, { name: 'rectangle shape', shape: { type: 'rect' } }],
  ['rounded-rect', undefined, { shape: { cornerRadius: 20 } }],
  ['hexagon', undefined, { shape: { type: 'hexagon' } }],
  ['line', '#ff0000', { height: 2, shape: { stroke: '#ff0000', strokeWidth: 2, strokeEnabled: true, fills: [] } }],
])('makes a %s', (kind, color, expected) => {
  expect(createShapeLayer(0, 0, kind, [], color)).toMatchObject(expected)
})

it('names a text after its words, whatever form they have', () => {
  expect(createTextLayer(0, 0, '  Amazing   grace\nhow sweet').name).toBe('Amazing grace')
  expect(createTextLayer(0, 0, { literal: { de: 'Herr' } }).name).toBe('Herr')
  expect(createTextLayer(0, 0, '').name).toBe('Text')
})
