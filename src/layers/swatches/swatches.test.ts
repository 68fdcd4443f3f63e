import { expect, it } from 'vitest'
import { createFill } from '../../fills/createFill.ts'
import type { Fill, GradientFill } from '../../fills/fill.ts'
import type { Swatch } from '../../fills/swatchRef.ts'
import type { HeskFile, StoreSlide } from '../../model/records.ts'
import { readShapeFills, readVectorFills, writeVectorFills } from '../fillMirrors.ts'
import type { Layer } from '../layer.ts'
import { moveLayerToTier } from '../layerTree.ts'
import { moveMediaLayerToSlide } from '../../hooks/deck/deckEdits.ts'
import { createLiteralSwatchRewriter } from './consolidateLiterals.ts'
import { followSwatches, propagateColorSwatchChange, rewriteLayerGradientForSwatch } from './propagateSwatch.ts'
import { computeSwatchPanelLists } from './swatchPanelLists.ts'

const ref = (swatchId: string) => ({ swatchId, source: 'project' as const })
const color = (value: string, id?: string) => createFill('color', { color: value, ...(id && { colorRef: ref(id) }) })
const layerOf = (fields: object) => ({ id: 'a', type: 'shape', width: 1, height: 1, zIndex: 0, ...fields }) as Layer
const shape = (...fills: Fill[]) => layerOf({ shape: { type: 'rect', fills } })
const slideOf = (id: string, layers: Layer[], variant = {}) =>
  ({
    id,
    fileId: id,
    primaryLanguage: 'en',
    primaryFormatId: 'hd',
    variants: { 'en.hd.main': { layers, ...variant } },
  }) as unknown as StoreSlide
const swatch = (id: string, value: unknown, more = {}) => ({ id, kind: 'color', name: id, value, ...more }) as Swatch

it('links every way of writing a colour to one swatch, and leaves brands and words alone', () => {
  const { rewriteLayer, nextSwatches, added } = createLiteralSwatchRewriter({
    sw_color_ffffff: swatch('sw_color_ffffff', {}, { kind: 'gradient' }),
  })
  const links = ['#FFF', 'rgb(255, 255, 255)'].map(
    (white) => rewriteLayer(shape(color(white))).shape!.fills![0]!.colorRef,
  )
  expect(links).toEqual([ref('sw_color_ffffff_2'), ref('sw_color_ffffff_2')])
  expect([nextSwatches['sw_color_ffffff_2']!.value, added.color]).toEqual(['#ffffff', 1])
  const untouched = shape(color('red'), createFill('color', { colorRef: { swatchId: 'x', source: 'brand' } }))
  expect(rewriteLayer(untouched)).toBe(untouched)
})

it('links anew what shows another value than its swatch, except a stroke or font whose swatch is missing', () => {
  const { rewriteLayer, detachedSwatchIds } = createLiteralSwatchRewriter({ blue: swatch('blue', '#0000ff') })
  const effects = {
    stroke: '#ff0000',
    strokeColorRef: ref('gone'),
    shadowColor: '#ff0000',
    shadowColorRef: ref('blue'),
  }
  expect(rewriteLayer(layerOf({ effects })).effects).toEqual({ ...effects, shadowColorRef: ref('sw_color_ff0000') })
  expect([...detachedSwatchIds]).toEqual(['blue'])
})

it('takes a new colour to fills, strokes of groups, shadows and backgrounds, and copies nothing else', () => {
  const group = layerOf({
    group: { strokes: [{ paint: color('#000000', 's') }] },
    effects: { shadows: [{ color: '#000000', colorRef: ref('s') }] },
  })
  const background = (backgroundColor: string) => ({ backgroundColor, backgroundColorRef: ref('s') })
  const slides = [
    slideOf('1', [shape(color('#000000', 's')), group]),
    slideOf('2', [], background('#000000')),
    slideOf('3', [shape(color('#000000'))], background('transparent')),
  ]
  const { slides: changed, layersUpdated } = propagateColorSwatchChange(slides, 's', '#ff0000')
  expect([[...changed.keys()], layersUpdated]).toEqual([['1', '2'], 2])
  expect(JSON.stringify([...changed.values()])).not.toContain('#000000')
  expect(followSwatches(slides, [swatch('s', '#ff0000')])[2]).toBe(slides[2])
})

it('keeps the angle of a fill whose gradient swatch changes', () => {
  const gradient: GradientFill = { type: 'linear', angle: 45, colorStops: [] }
  const colorStops = [{ offset: 0, color: '#123456', opacity: 1 }]
  const layer = rewriteLayerGradientForSwatch(shape(createFill('gradient', { gradient, gradientRef: ref('g') })), 'g', {
    type: 'linear',
    angle: 90,
    colorStops,
  })
  expect(layer.shape!.fills![0]!.gradient).toMatchObject({ angle: 45, colorStops })
})

it('lists pinned swatches, those in use in the scope, and plain values once each', () => {
  const all = [
    swatch('used', '#111111'),
    swatch('elsewhere', '#222222'),
    swatch('equal', '#333333'),
    swatch('pinned', '#444444', { pinned: true }),
    swatch('b', '#555555', { roleSlot: 'accent' }),
    swatch('a', '#666666', { roleSlot: 'background' }),
  ]
  const slides = [
    slideOf('1', [shape(color('#999999', 'used'), color('#333'), color('#FFF'), color('#ffffff'))]),
    slideOf('2', [shape(color('#222222', 'elsewhere'))]),
  ]
  const input = {
    swatches: Object.fromEntries(all.map((one) => [one.id, one])),
    slides,
    layers: [],
    activeSlideId: '1',
    activeFileId: '1',
  }
  const { roleSwatches, mainSwatches } = computeSwatchPanelLists({ ...input, scope: 'file' })
  expect([roleSwatches, mainSwatches].map((list) => list.map(({ name }) => name))).toEqual([
    ['a', 'b'],
    ['pinned', 'used', 'equal', '#ffffff'],
  ])
  expect(computeSwatchPanelLists({ ...input, scope: 'project', search: 'ACCENT' }).roleSwatches).toEqual([all[4]])
})

it('reads the single fill of older records, and keeps it in step with the stack', () => {
  const layer = layerOf({ shape: { fill: '#ff0000' }, vector: { fill: '#ff0000' } })
  expect([readShapeFills(layer), readVectorFills(layer)]).toMatchObject([[{ color: '#ff0000' }], []])
  expect(writeVectorFills(layer, [])).toEqual({ fills: [], fillType: 'none' })
  expect(writeVectorFills(layer, [color('#00ff00')])).toMatchObject({ fill: '#00ff00', fillType: 'color' })
})

it('moves a group into the background with its children, and a picture to a slide of its own', () => {
  const layers = [
    layerOf({ id: 'old', tier: 'background', zIndex: 4 }),
    layerOf({ id: 'g', type: 'group' }),
    layerOf({ parentId: 'g' }),
  ]
  expect(moveLayerToTier(layers, 'g', 'background')).toMatchObject([
    {},
    { tier: 'background', zIndex: 5 },
    { tier: 'background', zIndex: 0 },
  ])
  expect(moveLayerToTier(layers, 'g', 'slide')).toBeNull()
  const photo = layerOf({
    id: 'photo',
    type: 'image',
    name: 'Photo',
    fills: [createFill('image', { image: { src: 'a.png' } })],
  })
  const file = { slides: [slideOf('1', [photo, shape()]), slideOf('2', [])] } as unknown as HeskFile
  const { slides } = moveMediaLayerToSlide(file, '1', { newSlideId: 'new' })!
  expect(
    slides.map(({ id, order, variants }) => [id, order, variants['en.hd.main']!.layers.map((one) => one.id)]),
  ).toEqual([
    ['1', 0, ['a']],
    ['new', 1, ['photo']],
    ['2', 2, []],
  ])
  expect(moveMediaLayerToSlide(file, '2', { slideId: '1' })).toBeNull()
})
