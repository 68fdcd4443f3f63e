import { expect, it } from 'vitest'
import { box } from '../../../hooks/editorStore/storeFixture.ts'
import { createShapeLayer, createTextLayer } from '../../../layers/factories.ts'
import type { Layer } from '../../../layers/layer.ts'
import { swapFillAndStroke } from '../layerPaint.ts'
import { buildStrokesPatch, getLayerStrokes, nextStroke, withEdgeFlipped } from './strokeEdits.ts'

const older = { strokeEnabled: true, stroke: '#ff0000', strokeWidth: 5 }
const added = (layer: Layer): Layer => ({
  ...layer,
  ...buildStrokesPatch(layer, [...getLayerStrokes(layer), nextStroke(layer)]),
})

it.each<[string, Layer]>([
  ['shape', box('a', { type: 'shape', shape: { type: 'rect', ...older } })],
  ['vector', box('a', { type: 'vector', vector: { pathData: 'M0 0L1 1', ...older } })],
  ['text', { ...createTextLayer(0, 0, 'a'), effects: older }],
])('keeps the older stroke of a %s beside a new one, and deletes it for good', (_kind, layer) => {
  expect(getLayerStrokes(added(layer))).toMatchObject([{ width: 5, paint: { color: '#ff0000' } }, { width: 2 }])
  expect(getLayerStrokes({ ...layer, ...buildStrokesPatch(layer, []) })).toEqual([])
})

it.each(['shape', 'group', 'frame'] as const)('sets the second stroke of a %s apart from the first', (type) => {
  expect(added(added(box('a', { type })))[type]!.strokes!.map(({ offset }) => offset)).toEqual([0, 8])
})

it('turns a fill into a stroke and back', () => {
  const swapped = (layer: Layer): Layer => ({ ...layer, ...swapFillAndStroke(layer) })
  const once = swapped(createShapeLayer(0, 0, 'rect', [], '#123456'))
  expect(once.shape).toMatchObject({
    fills: [{ visible: false }],
    strokes: [{ enabled: true, paint: { color: '#123456', visible: true } }],
  })
  expect(swapped(once).shape).toMatchObject({
    fills: [{ visible: false }, { visible: true, color: '#123456' }],
    strokes: [{ enabled: false }],
  })
  expect(swapFillAndStroke(box('a', { type: 'shape', shape: { type: 'rect', fills: [] } }))).toBeNull()
})

it('keeps a record of edges only while one is off', () => {
  const open = withEdgeFlipped(nextStroke(box('a')), 'top')
  expect(open.sides).toEqual({ top: false, right: true, bottom: true, left: true })
  expect(withEdgeFlipped(open, 'top')).not.toHaveProperty('sides')
})
