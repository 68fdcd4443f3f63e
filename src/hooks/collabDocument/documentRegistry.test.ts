import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import * as Y from 'yjs'
import type { Layer } from '../../layers/layer.ts'
import { CollabDocument } from '../../services/collabDocument/CollabDocument.ts'
import { buildFileManifest } from '../../model/fileBuilders.ts'
import type { StoreSlide } from '../../model/records.ts'
import { createMainVariant } from '../../model/slides.ts'
import { withVariantLayers } from '../../model/variantLayers.ts'
import { writeLayers } from '../editorStore/write.ts'
import { useEditorStore } from '../useEditorStore.ts'
import {
  activateCollabProjection,
  deactivateCollabProjection,
  forgetAllCollabDocuments,
  getActiveHistory,
  getCollabDocument,
  holdCollabDocument,
  refreshCollabProjection,
  registerCollabDocument,
} from './documentRegistry.ts'
import { switchLiveCollab } from './liveCollabSwitch.ts'
import {
  refreshStoreSlidesFromCollabDocument,
  serializeCollabDocumentForSaving,
  syncSlidesToCollabDocument,
} from './slideSync.ts'

const { getState, setState } = useEditorStore
const size = { width: 1920, height: 1080 }
const key = 'en.hd.main'
const layer = (id: string, more: object = {}) =>
  ({ id, type: 'text', name: id, x: 0, y: 0, width: 1, height: 1, zIndex: 0, ...more }) as unknown as Layer
const slide = (id: string, order: number, ...layers: Layer[]): StoreSlide => ({
  id,
  name: id,
  order,
  fileId: 'f',
  fileType: 'presentation',
  createdAt: 1,
  primaryLanguage: 'en',
  primaryFormatId: 'hd',
  layers,
  variants: { [key]: createMainVariant('en', 'hd', layers, size) },
})
const manifest = () =>
  buildFileManifest({
    id: 'f',
    name: 'F',
    languages: ['en'],
    formats: ['hd'],
    defaultSize: size,
    slides: getState().slides,
    stripRuntime: false,
  })
const change = (id: string, patch: Partial<Layer>) => writeLayers(setState, getState, { kind: 'patch', id, patch })
/** What another editor did arrives as one change. */
function asPeer(edit: (cdoc: CollabDocument) => void): void {
  const own = getCollabDocument('f')!.doc
  const peer = CollabDocument.fromDoc(new Y.Doc())
  Y.applyUpdate(peer.doc, Y.encodeStateAsUpdate(own))
  edit(peer)
  Y.applyUpdate(own, Y.encodeStateAsUpdate(peer.doc), 'peer')
}
const layersInFile = (index = 0) => serializeCollabDocumentForSaving('f')!.slides[index]!.variants[key]!.layers

const setActiveSlide = vi.fn(() => Promise.resolve())

beforeEach(() => {
  const slides = [slide('s', 0, layer('a'), layer('b')), slide('t', 1, layer('c'))]
  setState({
    slides,
    activeFileId: 'f',
    activeSlideId: 's',
    activeFormatId: 'hd',
    layers: slides[0]!.layers,
    renderVersion: 0,
    setActiveSlide,
    // The slice's own: folds the working layers into the active slide.
    saveCurrentLayersToVariant: () =>
      setState((state) => ({
        slides: state.slides.map((one) =>
          one.id === state.activeSlideId ? withVariantLayers(one, key, state.layers) : one,
        ),
      })),
  })
  registerCollabDocument('f', manifest())
  activateCollabProjection('f')
})
afterEach(() => {
  forgetAllCollabDocuments()
  switchLiveCollab(true)
})

it("brings a peer's edit into the store in one step and redraws only that layer", () => {
  const [a, b] = getState().layers
  asPeer((peer) => peer.updateLayerProps({ slideId: 's', variantKey: key }, 'a', { text: { content: 'x' } as never }))
  expect(getState()).toMatchObject({ renderVersion: 1, layers: [{ text: { content: 'x' } }, b] })
  expect(getState().layers[1]).toBe(b)
  expect(getState().layers[0]).not.toBe(a)
  activateCollabProjection('unknown')
  refreshCollabProjection()
  expect(getState().renderVersion).toBe(2)
})

it('undoes what the user did and not what others did', () => {
  change('a', { x: 5 })
  asPeer((peer) => peer.updateLayerProps({ slideId: 's', variantKey: key }, 'b', { x: 7 }))
  expect(getActiveHistory()!.undo()).toBe(true)
  expect(getState().layers.map(({ x }) => x)).toEqual([0, 7])
  expect(getActiveHistory()!.undo()).toBe(false)
})

it('mirrors edits of slides without touching newer layers of the document', () => {
  change('a', { x: 5 })
  const before = getState().slides
  const after = [{ ...before[1]!, order: 0 }, { ...before[0]!, name: 'renamed' }, slide('new', 2)]
  syncSlidesToCollabDocument('f', after, before, ['s', 'new'])
  const { slides } = getCollabDocument('f')!.serialize()
  const inOrder = slides.toSorted((a, b) => a.order - b.order).map(({ id, name }) => [id, name])
  expect(inOrder).toEqual([
    ['t', 't'],
    ['s', 'renamed'],
    ['new', 'new'],
  ])
  expect(slides.find(({ id }) => id === 's')!.variants[key]!.layers[0]!.x).toBe(5)
  syncSlidesToCollabDocument('f', after.slice(1), after, ['t'])
  expect(getCollabDocument('f')!.getSlideIds()).not.toContain('t')
})

it("takes others' slides into the store, and leaves it alone when nothing changed", () => {
  const { slides } = getState()
  refreshStoreSlidesFromCollabDocument('f')
  expect(getState().slides).toBe(slides)
  asPeer((peer) => {
    peer.updateSlideMeta('t', { notes: 'hello' })
    peer.removeSlides(['s'])
  })
  refreshStoreSlidesFromCollabDocument('f')
  expect(getState().slides).toMatchObject([{ id: 't', notes: 'hello', fileType: 'presentation', createdAt: 1 }])
  expect(setActiveSlide).toHaveBeenCalledWith('t')
  asPeer((peer) => peer.removeSlides(['t']))
  refreshStoreSlidesFromCollabDocument('f')
  expect(getState()).toMatchObject({ slides: [], activeSlideId: null, layers: [] })
})

it('saves the last edits with live collaboration switched off, on, and off again', () => {
  change('a', { x: 1 })
  expect(layersInFile()[0]!.x).toBe(1)
  switchLiveCollab(false)
  change('a', { x: 2 })
  getState().saveCurrentLayersToVariant()
  expect(getCollabDocument('f')!.getLayers({ slideId: 's', variantKey: key })[0]!.x).toBe(1)
  expect(layersInFile()[0]!.x).toBe(2)
  change('a', { x: 3 })
  switchLiveCollab(true)
  expect([getState().layers[0]!.x, layersInFile()[0]!.x]).toEqual([3, 3])
  change('a', { x: 4 })
  expect(layersInFile()[0]!.x).toBe(4)
})

it('keeps a shared document registered, and the layers of a variant that it lacks', () => {
  const shared = getCollabDocument('f')
  const release = holdCollabDocument('f')
  expect(registerCollabDocument('f', manifest())).toBe(shared)
  release()
  expect(registerCollabDocument('f', manifest())).not.toBe(shared)
  expect(getActiveHistory()).toBeNull()
  setState({ activeFormatId: 'square' })
  activateCollabProjection('f')
  refreshCollabProjection()
  expect(getState().layers).toHaveLength(2)
  deactivateCollabProjection()
})
