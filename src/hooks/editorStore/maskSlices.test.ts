import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createFill } from '../../fills/createFill.ts'
import type { Layer } from '../../layers/layer.ts'
import { remapMaskForImageGrowth } from '../../layers/imagePlacement.ts'
import { createMask } from '../../layers/layerMasks.ts'
import type { LayerMask, TextureMaskSource } from '../../layers/mask.ts'
import { notePictureSize } from '../../renderer/canvas2d/pictures.ts'
import { forgetAllCollabDocuments } from '../collabDocument/documentRegistry.ts'
import { serializeCollabDocumentForSaving } from '../collabDocument/slideSync.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { openDocument } from './documentFixture.ts'
import { legacyFillTransform, maskTextureTransform } from './fillMaskEditing.ts'
import { box, openSlides, slideOf } from './storeFixture.ts'

const { getState } = useEditorStore
const layer = (id: string) => getState().layers.find((one) => one.id === id)!
const masks = (id = 'a') => layer(id).masks ?? []
const open = (...layers: Layer[]) => openSlides([slideOf('s', { 'en.hd': layers })])
const stroke = (points: number[]) => ({
  points,
  brushSize: 10,
  brushHardness: 1,
  opacity: 1,
  mode: 'hide' as const,
})

beforeEach(() => vi.useFakeTimers())
afterEach(() => {
  getState().exitMaskEditModeV2()
  forgetAllCollabDocuments()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

it.each([true, false])(
  'masks reach the document that is saved, and leave no trace when deleted (live: %s)',
  (isLive) => {
    open(box('a'), box('b'))
    openDocument({ isLive })
    getState().addShapeMaskV2('a', 'b')
    getState().saveCurrentLayersToVariant()
    expect(JSON.stringify(serializeCollabDocumentForSaving('f'))).toContain('"Shape Mask"')
    expect(layer('b').isMaskSourceFor).toEqual(['a'])
    getState().deleteMaskV2('a', masks()[0]!.id)
    expect([layer('a').masks, layer('b').isMaskSourceFor]).toEqual([undefined, undefined])
  },
)

it('masks are reordered, copied and named', () => {
  open(box('a'))
  const ids = ['A', 'B', ''].map((name) => getState().addMaskV2('a', createMask('gradient', name, {})))
  getState().reorderMasksV2('a', 0, 2)
  expect(masks().map((mask) => mask.id)).toEqual([ids[1], ids[2], ids[0]])
  getState().duplicateMaskV2('a', ids[2]!)
  getState().copyMaskV2('a', ids[0]!)
  getState().pasteMaskV2('a')
  expect(masks().map((mask) => mask.name)).toEqual(['B', '', 'A', 'gradient Copy', 'A (Pasted)'])
})

it('the first stroke fixes the space in which all are recorded', () => {
  open(box('a', { width: 200, height: 100 }))
  const id = getState().ensurePaintMask('a')!
  expect(getState().maskEditingStateV2).toMatchObject({ isEditing: true, layerId: 'a', activeMaskId: id })
  getState().commitMaskStroke('a', id, stroke([10]))
  getState().commitMaskStroke('a', id, stroke([10, 20]))
  getState().updateLayer('a', { width: 400 })
  getState().commitMaskStroke('a', id, stroke([30, 40, 50, 60]))
  expect(masks()[0]!.brushSource).toMatchObject({ originalBounds: { width: 200, height: 100 }, base: 'reveal' })
  expect(masks()[0]!.brushSource!.strokes.map((one) => one.points.length)).toEqual([2, 4])
})

it.each<[string, Partial<LayerMask>[], number | 'new']>([
  ['a gradient takes no paint', [{ type: 'gradient' }], 'new'],
  ['a hidden one is passed over', [{ type: 'brush', visible: false }, { type: 'texture' }], 1],
  ['the active one wins', [{ type: 'brush' }, { type: 'brush' }], 0],
])('the mask that a brush paints into: %s', (_, given, expected) => {
  open(box('a'))
  const ids = given.map((fields) => getState().addMaskV2('a', { ...createMask('brush', '', {}), ...fields }))
  const id = getState().ensurePaintMask('a')
  expect(expected === 'new' ? masks()[given.length]!.id : ids[expected]).toBe(id)
  expect(getState().maskEditingStateV2.activeMaskId).toBe(id)
})

it('a stroke that nothing would draw is refused aloud', () => {
  open(box('a'))
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const id = getState().addMaskV2('a', createMask('gradient', 'g', {}))
  getState().commitMaskStroke('a', id, stroke([1, 1]))
  expect(masks()[0]!.brushSource).toBeUndefined()
  expect(warn.mock.calls[0]![0]).toContain(`commitMaskStroke: mask "${id}" is type "gradient"`)
})

it('a shape becomes the outline of a group', () => {
  open(box('a', { name: 'Star', zIndex: 4 }))
  const id = getState().convertToMaskingGroupV2('a')!
  expect(layer(id)).toMatchObject({ name: 'Star Mask Group', zIndex: 4, masks: [{ shapeSource: { layerId: 'a' } }] })
  expect(layer('a')).toMatchObject({ parentId: id, visible: false, isMaskSourceFor: [id] })
  expect(getState().selectedLayerIds).toEqual([id])
  vi.spyOn(console, 'warn').mockReturnValue()
  expect(getState().convertToMaskingGroupV2(id)).toBeNull()
})

it('pictures of older shapes open where they are drawn', () => {
  const place = (fit: string) =>
    legacyFillTransform({ width: 1000, height: 500 }, { width: 500, height: 500 }, { fit, panX: 100 })
  expect(place('cover')).toMatchObject({ scale: 1, cx: 500, cy: 250 })
  expect(place('contain')).toMatchObject({ scale: 0.5, cx: 250, cy: 250 })
})

const texture: TextureMaskSource = {
  src: 'x',
  fit: 'cover',
  channel: 'luma',
  invert: false,
  levels: { black: 0, white: 255 },
  scale: 2,
  rotation: 15,
  offset: { x: 10, y: 0 },
}
it.each(['cover', 'fill', 'contain', 'tile', 'none'] as const)(
  'a mask picture (%s) that was only looked at stays',
  (fit) => {
    const source = { ...texture, fit, originalBounds: { width: 100, height: 50 } }
    const [area, media] = [
      { width: 200, height: 100 },
      { width: 100, height: 100 },
    ]
    open(box('a', { ...area, masks: [{ ...createMask('texture', '', { textureSource: source }), id: 'm' }] }))
    const transform = maskTextureTransform(source, media, area)
    if (fit === 'cover') expect(transform).toMatchObject({ scale: 4, cx: 110, cy: 50 })
    const { fillMaskEditingState: idle } = getState()
    const editing = { isEditing: true, layerId: 'a', maskId: 'm', transform, mediaDimensions: media }
    useEditorStore.setState({ fillMaskEditingState: { ...idle, ...editing } })
    getState().exitFillMaskEditMode()
    expect(masks()[0]!.textureSource).toEqual(source)
    expect(getState().fillMaskEditingState.isEditing).toBe(false)
  },
)

it('a fill takes the edited placement, but not one that was never known', () => {
  const image = { src: 'x', fit: 'cover', offset: { x: 1, y: 1 }, scale: 2 }
  const shape = { type: 'rect', fills: [{ ...createFill('image'), image }] }
  open(box('a', { shape }))
  const transform = { cx: 1, cy: 2, scale: 3, rotation: 4 }
  const edit = (originalTransform: typeof transform | null) => {
    const editing = { isEditing: true, layerId: 'a', fillIndex: 0, fillId: 'f', transform, originalTransform }
    useEditorStore.setState({ fillMaskEditingState: { ...getState().fillMaskEditingState, ...editing } })
    getState().exitFillMaskEditMode()
    return layer('a').shape!.fills![0]!.image
  }
  expect(edit(null)).toEqual(image)
  expect(edit(transform)).toEqual({ src: 'x', fit: 'cover', transform })
})

const pixels = { src: 'new', assetHash: 'h', naturalWidth: 120, naturalHeight: 100 }
const grow = { left: 10, top: 0, right: 10, bottom: 0 }
const picture = (fields: Partial<Layer>, image = {}) =>
  box('a', {
    width: 100,
    height: 100,
    shape: { type: 'rect', fills: [{ ...createFill('image'), image: { src: 'old', ...image } }] },
    ...fields,
  })

it.each<[string, Layer, Partial<Layer>]>([
  ['its box', picture({}), { x: -10, width: 120, height: 100 }],
  [
    'a turned box, about the same point',
    picture({ rotation: 90 }),
    { x: 50, width: 120, pivotOverride: { x: 60, y: 50 } },
  ],
  [
    'what its crop hides',
    picture({ originalBounds: { width: 100, height: 200 }, cropOrigin: { x: 0, y: 50 } }, { fit: 'fill' }),
    { x: 0, width: 100, originalBounds: { width: 120, height: 200 }, cropOrigin: { x: 10, y: 50 } },
  ],
])('a picture that gained pixels grows %s', (_, before, after) => {
  open(before)
  expect(getState().replaceLayerImagePixels('a', { ...pixels, grow })).toBe(true)
  expect(layer('a')).toMatchObject(after)
  expect(layer('a').shape!.fills![0]!.image).toMatchObject({ src: 'new', assetHash: 'h' })
})

it('a picture that was placed by hand grows within its box, whose masks stay', () => {
  const brushSource = { base: 'reveal' as const, strokes: [], originalBounds: { width: 100, height: 100 } }
  const masks = [{ ...createMask('brush', '', { brushSource }), id: 'm' }]
  const assetRef = { swatchId: 'old', source: 'project' as const }
  open(picture({ masks }, { assetRef, transform: { cx: 50, cy: 50, scale: 1, rotation: 0 } }))
  getState().replaceLayerImagePixels('a', { ...pixels, grow: { ...grow, left: 0 } })
  expect(layer('a')).toMatchObject({ x: 0, width: 100, masks })
  const image = layer('a').shape!.fills![0]!.image!
  expect(image.transform).toMatchObject({ cx: 55, cy: 50 })
  expect(image).not.toHaveProperty('assetRef')
})

it('pixels of another resolution take as much room as the old ones', () => {
  notePictureSize('old', { width: 60, height: 50 })
  open(picture({}, { transform: { cx: 50, cy: 50, scale: 1, rotation: 0 } }))
  getState().replaceLayerImagePixels('a', pixels)
  expect(layer('a').shape!.fills![0]!.image!.transform).toMatchObject({ scaleX: 0.5, scaleY: 0.5 })
})

it('pixels that could not be replaced are not reported as replaced', () => {
  const error = vi.spyOn(console, 'error').mockReturnValue()
  open(picture({ locked: true }), box('plain'))
  const steps = getState().historyIndex
  expect(getState().replaceLayerImagePixels('a', pixels)).toBe(false)
  expect(getState().replaceLayerImagePixels('plain', pixels)).toBe(false)
  expect(getState().historyIndex).toBe(steps)
  expect(error.mock.calls[0]![0]).toContain('has no image-bearing content')
})

it('strokes move with the picture that they were painted on', () => {
  const brushSource = { base: 'reveal' as const, strokes: [{ ...stroke([1, 2, 3, 4]), id: 's', timestamp: 0 }] }
  const mask = { ...createMask('brush', '', { brushSource }), id: 'm' }
  const moved = remapMaskForImageGrowth(mask, 10, 20, { width: 5, height: 6 })
  expect(moved.brushSource).toMatchObject({ strokes: [{ points: [11, 22, 13, 24] }], originalBounds: { width: 5 } })
  expect(mask.brushSource!.strokes[0]!.points[0]).toBe(1)
  // Painted when the layer was half as large.
  const old = { ...mask, brushSource: { ...brushSource, originalBounds: { width: 50, height: 50 } } }
  const grown = remapMaskForImageGrowth(old, 10, 20, { width: 120, height: 120 }, { width: 100, height: 100 })
  expect(grown.brushSource).toMatchObject({
    strokes: [{ points: [6, 12, 8, 14] }],
    originalBounds: { width: 60, height: 60 },
  })
})
