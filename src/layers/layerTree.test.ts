import { expect, it } from 'vitest'
import { layersAtStep, revealedLines } from './buildSteps.ts'
import { createShapeLayer, createTextLayer } from './factories.ts'
import type { Layer } from './layer.ts'
import { createLayerTree } from './layerTree.ts'
import { getMaskDependencyKey, RENDER_HASH_IGNORED_KEYS, stableLayerSignature } from './signatures.ts'

const layer = (id: string, zIndex: number, more: Record<string, unknown> = {}): Layer => ({
  ...createShapeLayer(0, 0, 'rect', []),
  id,
  name: id,
  zIndex,
  ...more,
})

it('puts parents before their children, in paint order, and loses nobody to a cycle', () => {
  const list = [
    layer('child', 1, { parentId: 'group' }),
    layer('round', 1, { parentId: 'about' }),
    layer('group', 3),
    layer('about', 2, { parentId: 'round' }),
    layer('bottom', 0),
    layer('named', 0, { parentId: 'Old name' }),
    layer('old', 5, { name: 'Old name', type: 'group' }),
  ]
  expect(createLayerTree(list).parentsFirst.map(({ id }) => id)).toEqual([
    'bottom',
    'group',
    'child',
    'old',
    'named',
    'round',
    'about',
  ])
})

it('shows what a click has brought so far', () => {
  const layers = [layer('now', 0), layer('second', 1, { buildStep: 2 })]
  expect([null, 0, 1, 2].map((step) => layersAtStep(layers, step).length)).toEqual([2, 1, 1, 2])
  const text = createTextLayer(0, 0, 'one\ntwo\nthree')
  const byLine = { ...text, buildStep: 2, text: { ...text.text!, revealBy: 'line' } }
  expect([null, 0, 1, 2, 4].map((step) => revealedLines(byLine, step))).toEqual([null, 0, 0, 1, 3])
  expect(revealedLines(text, 1)).toBeNull()
})

it('signs what shows, whatever order it was written in, with the masks that a layer borrows', () => {
  const sign = (one: Layer) => stableLayerSignature(one, RENDER_HASH_IGNORED_KEYS)
  const one = layer('one', 0)
  const turnedRound = Object.fromEntries(Object.entries(one).toReversed()) as unknown as Layer
  expect(sign({ ...turnedRound, locked: true })).toBe(sign(one))
  expect(sign({ ...one, x: 1 })).not.toBe(sign(one))
  const mask = { id: 'm', type: 'shape', visible: true, shapeSource: { layerId: 'source' } }
  const masked = layer('masked', 1, { masks: [mask] })
  const key = (source: Layer) => getMaskDependencyKey(masked, createLayerTree([masked, source])).join()
  expect(key(layer('source', 0, { width: 5 }))).not.toBe(key(layer('source', 0, { width: 6 })))
})
