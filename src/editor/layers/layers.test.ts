import { expect, it } from 'vitest'
import { box, openSlides, slideOf } from '../../hooks/editorStore/storeFixture.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Layer } from '../../layers/layer.ts'
import { buildLayerTree, listRows } from './layerRows.ts'
import { moveLayersToNewSlide } from './moveToNewSlide.ts'
import { handleLayerReorder, type DropPosition } from './reorderLayers.ts'

const { getState, setState } = useEditorStore
const open = (layers: Layer[]) => openSlides([slideOf('s', { 'en.hd': layers })])
const group = (id: string, fields: Partial<Layer> = {}) => box(id, { type: 'group', ...fields })
const shown = () => listRows(buildLayerTree(getState().layers), new Set()).map(({ layer, depth }) => layer.id + depth)

it('lists what lies in front first, and loses no layer from sight', () => {
  const layers = [
    box('back', { zIndex: 0 }),
    box('paper', { zIndex: -1000, tier: 'background' }),
    group('g', { name: 'Chorus', zIndex: 5 }),
    box('named', { parentId: 'Chorus', zIndex: 1 }),
    box('inner', { parentId: 'g', zIndex: 2 }),
    box('orphan', { parentId: 'gone', zIndex: 3 }),
    group('x', { parentId: 'y', zIndex: -5 }),
    group('y', { parentId: 'x', zIndex: -6 }),
  ]
  open(layers)
  expect(shown()).toEqual(['g0', 'inner1', 'named1', 'orphan0', 'back0', 'x0', 'y1'])
})

const [a, b, c] = [box('a', { zIndex: 5 }), box('b', { zIndex: 3 }), box('c', { zIndex: 1 })]
it.each<[string, string, DropPosition, string, Record<string, number>]>([
  ['between two', 'c', 'above', 'b', { c: 4 }],
  ['above all', 'c', 'above', 'a', { c: 6 }],
  ['below all', 'a', 'below', 'c', { a: 0 }],
  ['onto itself', 'a', 'above', 'a', {}],
])('drops a layer %s without renumbering others', (_case, dragged, position, target, depths) => {
  open([a, b, c])
  handleLayerReorder(dragged, target, position)
  const before = { a: 5, b: 3, c: 1 }
  expect(Object.fromEntries(getState().layers.map(({ id, zIndex }) => [id, zIndex]))).toEqual({ ...before, ...depths })
})

it('moves a selection in its order, also between layers of one depth', () => {
  open([box('d', { zIndex: 2 }), box('e', { zIndex: 2 }), a, b])
  setState({ selectedLayerIds: ['b', 'a'] })
  const [front, back] = shown()
    .map((row) => row[0]!)
    .slice(2)
  handleLayerReorder('a', back!, 'above')
  expect(shown()).toEqual([`${front}0`, 'a0', 'b0', `${back}0`])
  getState().undo()
  expect(shown().slice(0, 2)).toEqual(['a0', 'b0'])
})

it('takes layers into groups, members with their group, and no group into itself', () => {
  open([group('g', { zIndex: 3 }), box('m', { parentId: 'g' }), group('h', { zIndex: 9 }), a])
  setState({ selectedLayerIds: ['g', 'm', 'a'] })
  handleLayerReorder('a', 'h', 'into')
  expect(getState().layers.map(({ parentId }) => parentId)).toEqual(['h', 'g', undefined, 'h'])
  setState({ selectedLayerIds: [] })
  const before = getState().layers
  for (const position of ['into', 'above'] as const) handleLayerReorder('h', 'm', position)
  expect(getState().layers).toEqual(before)
})

it('moves a group with what it holds to a new slide, and takes that back at once', () => {
  open([group('g'), box('m', { parentId: 'g', name: 'member' }), a])
  setState({ selectedLayerIds: ['g'] })
  moveLayersToNewSlide()
  const { slides, layers, activeSlideId, selectedLayerIds } = getState()
  expect(slides.map(({ name }) => name)).toEqual(['s', 'Slide 2'])
  expect(activeSlideId).toBe(slides[1]!.id)
  expect(selectedLayerIds).toEqual([])
  expect(layers.map(({ name }) => name)).toEqual(['g', 'member'])
  expect(layers[1]!.parentId).toBe(layers[0]!.id)
  expect(Object.values(slides[0]!.variants)[0]!.layers.map(({ id }) => id)).toEqual(['a'])
  getState().undo()
  expect(getState().slides).toHaveLength(1)
  expect(getState().layers.map(({ id }) => id)).toEqual(['g', 'm', 'a'])
})
