import { afterEach, expect, it, vi } from 'vitest'
import type { Stroke } from '../../fills/fill.ts'
import { createFill } from '../../fills/createFill.ts'
import { createTextLayer } from '../../layers/factories.ts'
import type { Layer } from '../../layers/layer.ts'
import * as outlines from '../../renderer/text/outlines.ts'
import { toastService } from '../../services/app/toastService.ts'
import { forgetAllCollabDocuments } from '../collabDocument/documentRegistry.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { openDocument } from './documentFixture.ts'
import { box, openSlides, slideOf } from './storeFixture.ts'

vi.mock('../../services/fonts/fontReadiness.ts', () => ({ ensureFontReady: () => Promise.resolve(true) }))

const { getState, setState } = useEditorStore
const layer = (id: string) => getState().layers.find((one) => one.id === id)!
const open = (...layers: Layer[]) =>
  openSlides([slideOf('s', { 'en.hd': layers.map((one, zIndex) => ({ ...one, zIndex: one.zIndex || zIndex })) })])
const names = () => getState().layers.map(({ name, zIndex, visible }) => [name, zIndex, visible])
const stroke = (fields: Partial<Stroke> = {}): Stroke => ({
  id: 'stroke',
  enabled: true,
  paint: createFill('color'),
  opacity: 1,
  width: 4,
  offset: 0,
  dash: null,
  ...fields,
})
/** Outlines as the fonts of a test can't give them: one square for each colour. */
const outlined = (...colors: string[]) =>
  vi.spyOn(outlines, 'buildTextOutlinePaths').mockReturnValue({
    runs: colors.map((color, index) => ({ color, styled: index > 0, pathData: 'M10 5H20V15H10Z' })),
    bounds: { x: 10, y: 5, width: 10, height: 10 },
  })
const text = (strokes: Stroke[] = []): Layer => {
  const made = createTextLayer(100, 100, 'Hi')
  return { ...made, id: 't', name: 'Hi', text: { ...made.text!, strokes } }
}

afterEach(() => {
  forgetAllCollabDocuments()
  vi.restoreAllMocks()
})

it('turns a text into a path in its place, and back in one step', async () => {
  open(text([stroke({ scope: 'box' }), stroke()]))
  getState().pushHistory(true)
  outlined('#ff0000')
  const id = await getState().convertTextLayerToOutlines('t')
  expect(layer(id)).toMatchObject({ type: 'vector', name: 'Hi', x: 110, y: 105, width: 10, height: 10 })
  expect(layer(id).vector).toMatchObject({ pathData: 'M 0 0 L 10 0 L 10 10 L 0 10 Z', originalBounds: { width: 10 } })
  expect(layer(id).vector!.strokes).toHaveLength(1)
  expect(layer('t')).toMatchObject({ visible: false, name: 'Hi (original)' })
  expect(getState().selectedLayerIds).toEqual([id])
  getState().undo()
  expect(names()).toEqual([['Hi', 1, true]])
})

it('outlines the words of the language that is shown', async () => {
  const made = text()
  const content = { literal: { values: { en: 'Hello', de: 'Hallo' } } }
  openSlides([slideOf('s', { 'de.hd': [{ ...made, text: { ...made.text!, content } }] })])
  const build = outlined('#ff0000')
  await getState().convertTextLayerToOutlines('t')
  expect(build.mock.calls[0]![0].text!.content).toBe('Hallo')
})

it('groups the colours of a text, and keeps dashes on each', async () => {
  open(text([stroke()]))
  outlined('#ff0000', '#0000ff')
  const id = await getState().convertTextLayerToOutlines('t')
  expect(layer(id)).toMatchObject({ type: 'group', group: { strokes: [{ width: 4 }] } })
  const children = getState().layers.filter((one) => one.parentId === id)
  expect(children.map(({ name }) => name)).toEqual(['Hi — 1', 'Hi — 2'])
  expect(children[1]!.vector!.fills![0]!.color).toBe('#0000ff')
  expect(children[0]!.vector).not.toHaveProperty('strokes')
  open(text([stroke({ dash: { length: 4, gap: 2 } })]))
  const dashed = await getState().convertTextLayerToOutlines('t')
  expect(layer(dashed).group).toBeUndefined()
  expect(getState().layers.find((one) => one.parentId === dashed)!.vector!.strokes).toHaveLength(1)
})

it('says why nothing was converted', async () => {
  const error = vi.spyOn(toastService, 'error')
  open(text(), box('b'))
  vi.spyOn(outlines, 'buildTextOutlinePaths').mockReturnValue(null)
  expect(await getState().convertTextLayerToOutlines('t')).toBe('')
  expect(error).toHaveBeenLastCalledWith('Convert to Outlines produced no shapes for "Hi".')
  expect(getState().convertShapeLayerToPath('t')).toBe('')
  expect(getState().convertShapeLayerToPath('nobody')).toBe('')
  expect(error).toHaveBeenCalledTimes(2)
})

it('turns a shape into a path, and a trimmed one with a stroke into two', () => {
  open(box('b', { width: 100, height: 100 }), box('c', { width: 100, height: 100, parentId: 'g' }))
  expect(getState().convertShapeLayerToPath('b')).toBe('b')
  expect(layer('b')).toMatchObject({ type: 'vector', vector: { originalBounds: { width: 100 } } })
  expect(layer('b')).not.toHaveProperty('shape')
  const shape = { type: 'circle', trimEnd: 0.25, fills: [createFill('color')], strokes: [stroke()] }
  setState({ layers: getState().layers.map((one) => (one.id === 'c' ? { ...one, opacity: 0.5, shape } : one)) })
  const id = getState().convertShapeLayerToPath('c')
  expect(layer(id)).toMatchObject({ type: 'group', name: 'c', zIndex: 1, parentId: 'g', opacity: 1 })
  expect(layer('c')).toMatchObject({ name: 'c — fill', parentId: id, opacity: 0.5, zIndex: 2 })
  const edge = getState().layers.find((one) => one.name === 'c — stroke')!
  expect(edge).toMatchObject({ parentId: id, zIndex: 3, vector: { fillType: 'none', strokes: [{ width: 4 }] } })
  expect(edge.vector!.pathData).not.toContain('Z')
})

it('puts separated parts above their picture, in its place', () => {
  open(box('photo', { x: 10, width: 80, rotation: 5, zIndex: 5 }))
  expect(getState().insertSeparatedLayerGroup('photo', [])).toBe('')
  const id = getState().insertSeparatedLayerGroup('photo', [
    { name: 'Sky', src: 'sky.png', assetHash: 'h1' },
    { name: 'Hill', src: 'hill.png' },
  ])
  expect(names()).toEqual([
    ['photo (original)', 5, false],
    ['photo — Separated', 6, true],
    ['Sky', 7, true],
    ['Hill', 8, true],
  ])
  expect(getState().layers.filter((one) => one.parentId === id)).toHaveLength(3)
  expect(getState().layers[2]).toMatchObject({ x: 10, width: 80, rotation: 5 })
  expect(getState().layers[2]!.shape!.fills![0]!.image).toMatchObject({ src: 'sky.png', assetHash: 'h1', fit: 'fill' })
})

it.each([true, false])('saves a group as a component, and brings its changes to every slide (live: %s)', (isLive) => {
  const group = box('g', { type: 'group', width: 200, height: 100 })
  openSlides([
    slideOf('s', { 'en.hd': [group, box('a', { parentId: 'g' }), box('plain')] }),
    slideOf('other', { 'en.hd': [] }),
  ])
  openDocument({ isLive })
  setState({ selectedLayerIds: ['plain'] })
  expect(getState().saveSelectionAsComponent()).toBe('')
  setState({ selectedLayerIds: ['g'] })
  const card = getState().saveSelectionAsComponent('Card')
  expect(layer('g').group).toEqual({ componentSwatchId: card })
  const linked = { ...group, id: 'far', group: { componentSwatchId: card } }
  getState().updateVariant('other', 'en.hd.main', { layers: [linked, box('old', { parentId: 'far' })] })
  const copy = getState().insertComponentInstance(card)
  expect(layer(copy)).toMatchObject({ name: 'Card', x: 860, y: 490 })
  setState({ selectedLayerIds: ['g'] })
  getState().updateLayer('a', { name: 'new a' })
  getState().updateComponentFromSelection()
  getState().updateComponentFromSelection()
  expect(getState().swatches[card]!.value).toMatchObject({ version: 3 })
  const inside = (layers: readonly Layer[], id: string) =>
    layers.filter((one) => one.parentId === id).map((one) => one.name)
  expect(inside(getState().layers, copy)).toEqual(['new a'])
  expect(inside(getState().slides[1]!.layers, 'far')).toEqual(['new a'])
  expect(getState().selectedLayerIds).toEqual(['g'])
  getState().undo()
  getState().undo()
  const value = getState().swatches[card]!.value as { version: number; children: Layer[] }
  expect([value.version, value.children[0]!.name]).toEqual([1, 'a'])
  expect(inside(getState().slides[1]!.layers, 'far')).toEqual(['old'])
  expect(inside(getState().layers, copy)).toEqual(['a'])
})
