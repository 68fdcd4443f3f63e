import { afterEach, beforeEach, expect, it } from 'vitest'
import { createTextLayer } from '../../layers/factories.ts'
import type { Layer } from '../../layers/layer.ts'
import type { DocumentEdits } from '../../services/collabDocument/documentEdits.ts'
import { setProjectedDocument } from '../collabDocument/editorStoreBridge.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { applyLayerChange, writeLayers, type LayerChange } from './write.ts'

const { getState, setState } = useEditorStore
const layer = (id: string): Layer => ({ ...createTextLayer(0, 0, id), id, zIndex: 0 })
const ids = () => getState().layers.map((one) => one.id)

/** A document that holds one variant as plain records and feeds them back, as the projection does. */
function bindFakeDocument(layers: Layer[]) {
  let held = layers
  const edits: string[] = []
  let depth = 0
  const edit = (change: LayerChange) => {
    edits.push(change.kind)
    held = applyLayerChange(held, change)
  }
  const cdoc = {
    hasVariant: () => true,
    getLayers: () => structuredClone(held),
    updateLayerProps: (_at, id, patch) => edit({ kind: 'patch', id, patch: patch as Partial<Layer> }),
    insertLayer: (_at, added, index) => edit({ kind: 'insert', layer: added, index }),
    removeLayers: (_at, removed) => edit({ kind: 'remove', ids: removed }),
    reorderLayers: (_at, order) => edit({ kind: 'order', ids: order }),
    setVariantLayers: (_at, list) => edit({ kind: 'list', layers: list }),
    transact<T>(work: () => T): T {
      depth++
      const answer = work()
      if (!--depth) setState((state) => ({ layers: structuredClone(held), renderVersion: state.renderVersion + 1 }))
      return answer
    },
  } as Partial<DocumentEdits> as DocumentEdits
  setProjectedDocument({ fileId: 'f', cdoc })
  return edits
}

beforeEach(() =>
  setState({ layers: ['a', 'b', 'c'].map(layer), renderVersion: 0, activeSlideId: 's', activeFileId: 'f', slides: [] }),
)
afterEach(() => setProjectedDocument(null))

const changes: [string, LayerChange, string[]][] = [
  ['insert', { kind: 'insert', layer: layer('x'), index: 1 }, ['a', 'x', 'b', 'c']],
  ['remove', { kind: 'remove', ids: ['a', 'c'] }, ['b']],
  ['order', { kind: 'order', ids: ['c', 'a'] }, ['c', 'a', 'b']],
  ['list', { kind: 'list', layers: [layer('c'), layer('n')] }, ['c', 'n']],
]
for (const bound of [false, true]) {
  it.each(changes)(`%s ends the same with a document bound: ${bound}`, (_name, change, expected) => {
    if (bound) bindFakeDocument(getState().layers)
    writeLayers(setState, getState, change, { selectedLayerIds: ['b'] })
    expect(ids()).toEqual(expected)
    expect(getState()).toMatchObject({ renderVersion: 1, isDirty: true, selectedLayerIds: ['b'] })
  })
}

it('writes only what differs into the document', () => {
  const edits = bindFakeDocument(getState().layers)
  const [a, b, c] = getState().layers as [Layer, Layer, Layer]
  writeLayers(setState, getState, { kind: 'list', layers: [a, { ...b, x: 5 }, c] })
  expect(edits).toEqual(['patch'])
})
