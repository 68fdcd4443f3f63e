import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useEditorStore } from '../../useEditorStore.ts'
import { box, openSlides, slideOf } from '../storeFixture.ts'

const { getState, setState } = useEditorStore
const design = (id: string) => ({
  id,
  name: id,
  dimensions: { width: 800, height: 600 },
  layers: [box(`${id}1`, { type: 'group' }), box(`${id}2`, { parentId: `${id}1` })],
  background: { has_flattened_background: false, color: '#123456', enabled: true },
})
const ids = () => getState().manifest!.designs.map((one) => one.name)
beforeEach(() => {
  vi.useFakeTimers()
  openSlides([])
  const designs = ['a', 'b', 'c'].map(design)
  setState({ slidesEnabled: false, manifest: { formatVersion: '2.0', schema: 'multi_artboard', designs } })
  getState().switchDesign('b')
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

it('keeps the edits of a design that is left, and goes to its neighbour when it is deleted', () => {
  getState().updateLayer('b1', { name: 'newest' })
  getState().switchDesign('a')
  expect(getState()).toMatchObject({ layers: [{ id: 'a1' }, {}], backgroundColor: '#123456', historyIndex: 0 })
  getState().switchDesign('b')
  expect(getState().layers[0]!.name).toBe('newest')
  getState().deleteDesign('b')
  expect([ids(), getState().activeDesignId]).toEqual([['a', 'c'], 'a'])
  getState().deleteDesign('c')
  getState().deleteDesign('a')
  expect(ids()).toEqual(['a'])
})

it('copies a design with layers of its own, whose parents follow', () => {
  getState().duplicateDesign('b')
  expect(ids()).toEqual(['a', 'b', 'b copy', 'c'])
  const [group, child] = getState().layers
  expect([group!.id === 'b1', child!.parentId]).toEqual([false, group!.id])
  getState().updateDesignDimensions(100, 50)
  expect(getState().getModifiedManifest()!.designs[2]).toMatchObject({
    dimensions: { width: 100 },
    layers: [group, child],
  })
})

it('never puts a design on the canvas of a slide', () => {
  openSlides([slideOf('1', { 'en.hd': [box('s')] })])
  getState().switchDesign('a')
  getState().duplicateDesign('a')
  getState().deleteDesign('b')
  expect(getState().layers).toMatchObject([{ id: 's' }])
  getState().updateDesignDimensions(640, 480)
  getState().updateDesignName('Welcome')
  expect(getState().slides[0]).toMatchObject({
    name: 'Welcome',
    variants: { 'en.hd.main': { canvasSize: { width: 640 } } },
  })
  getState().addDesign('Next', 320, 200)
  expect(getState().slides[1]).toMatchObject({ name: 'Next', layers: [] })
})

it('makes slides of snapshots and of words, and templates of slides', () => {
  openSlides([slideOf('1', { 'en.hd': [box('s')] }, { displayDurationMs: 8000 })])
  const transition = { type: 'push-left', durationMs: 500 }
  getState().updateVariant('1', 'en.hd.main', { transition })
  getState().createSnapshotInVariant('Alt')
  getState().updateLayer('s', { name: 'alternative' })
  const look = { backgroundUrl: 'behind.png', autoAdvance: { enabled: true, afterMs: 500 } }
  getState().updateVariant('1', 'en.hd.alt', look)
  getState().createSlideFromSnapshot('alt')
  expect(getState()).toMatchObject({
    slides: [
      {},
      {
        name: '1 - Alt',
        displayDurationMs: 8000,
        variants: { 'en.hd.main': { snapshotId: 'main', transition, ...look } },
      },
    ],
    layers: [{ name: 'alternative' }],
  })
  // Nothing keeps templates here.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const templateId = getState().saveAsTemplate('1', 'Plain', ['quote'])
  const id = getState().createSlideFromSelection('a'.repeat(45), 'quote', templateId)
  const made = getState().slides.find((slide) => slide.id === id)!
  expect(made.name).toBe(`Quote - ${'a'.repeat(30)}...`)
  expect(made.layers.map((layer) => layer.type)).toEqual(['shape', 'text'])
})
