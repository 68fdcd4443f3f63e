import { beforeEach, expect, it } from 'vitest'
import { box, openSlides, slideOf } from '../../hooks/editorStore/storeFixture.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { alignSelectedLayers, distributeSelectedLayers } from './align.ts'

const { getState } = useEditorStore
const places = (axis: 'x' | 'y') => getState().layers.map((layer) => layer[axis])
const at = (id: string, x: number, width: number, more = {}) => box(id, { x, y: x, width, height: 100, ...more })

beforeEach(() =>
  openSlides([slideOf('s', { 'en.hd': [at('a', 100, 100), at('b', 250, 50), at('c', 900, 200), at('d', 500, 10)] })]),
)

it.each([
  ['left', 'selection', ['a', 'b', 'c'], 'x', [100, 100, 100, 500]],
  ['center', 'selection', ['a', 'b', 'c'], 'x', [550, 575, 500, 500]],
  ['right', 'artboard', ['a', 'b'], 'x', [1820, 1870, 900, 500]],
  ['right', 'selection', ['a'], 'x', [1820, 250, 900, 500]],
  ['bottom', 'artboard', ['a', 'b'], 'y', [980, 980, 900, 500]],
] as const)('aligns %s to the %s as one step', (edge, target, ids, axis, expected) => {
  getState().setSelectedLayerIds([...ids])
  alignSelectedLayers(edge, target)
  expect(places(axis)).toEqual(expected)
  getState().undo()
  expect(places(axis)).toEqual([100, 250, 900, 500])
})

it('spaces three evenly, and leaves two alone', () => {
  getState().setSelectedLayerIds(['c', 'a'])
  distributeSelectedLayers('horizontal')
  expect(getState().historyIndex).toBe(0)
  getState().setSelectedLayerIds(['c', 'a', 'b'])
  distributeSelectedLayers('horizontal')
  expect(places('x')).toEqual([100, 525, 900, 500])
})

it('takes what a group holds along, and finds a layer by its pivot', () => {
  const inGroup = at('m', 300, 100, { parentId: 'g' })
  const group = box('g', { type: 'group', x: 300, y: 300, width: 100, height: 100 })
  const turned = at('p', 500, 100, { pivotOverride: { x: 50, y: 50 } })
  openSlides([slideOf('s', { 'en.hd': [group, inGroup, turned] })])
  getState().setSelectedLayerIds(['g', 'm', 'p'])
  alignSelectedLayers('left')
  expect(places('x')).toEqual([0, 0, 50])
})
