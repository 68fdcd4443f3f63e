import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createFill } from '../../fills/createFill.ts'
import type { LayerMask } from '../../layers/mask.ts'
import { previewPorts } from '../../previews/previewPorts.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { cutOutLayer } from '../../previews/layerCutOut.ts'
import { box, openSlides, slideOf } from './storeFixture.ts'

const { getState, setState } = useEditorStore
beforeEach(() => {
  vi.useFakeTimers()
  openSlides([])
  setState({ slidesEnabled: false, currentProjectName: '', manifest: null, activeDesignId: null })
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})
const design = (width: number, height: number) => ({
  id: 'd',
  name: 'Poster',
  dimensions: { width, height },
  layers: [],
  background: { has_flattened_background: false, color: '#112233', enabled: true },
})
const openDesign = (width: number, height: number, layers = [box('a')]) =>
  setState({
    manifest: { formatVersion: '2.0', schema: 'multi_artboard', designs: [design(width, height)] },
    activeDesignId: 'd',
    layers,
  })

it('names a quick export after what is open', () => {
  expect(getState().getQuickExportTarget()).toMatchObject({ baseName: 'export', width: 1920 })
  setState({ currentProjectName: 'Camp' })
  expect(getState().getQuickExportTarget().baseName).toBe('Camp')
  openSlides([slideOf('1', { 'en.widescreen': [] }, { name: 'Easter Sunday!' }, { width: 800, height: 600 })])
  setState({ backgroundColor: '' })
  expect(getState().getQuickExportTarget()).toMatchObject({
    baseName: 'easter_sunday_en_widescreen_main',
    width: 800,
    backgroundColor: '#1e1e1e',
  })
})

it.each([
  ['jpg', true],
  ['png', false],
] as const)('paints the background behind a %s unless it can be clear', async (format, backgroundEnabled) => {
  const render = vi.spyOn(previewPorts, 'render').mockResolvedValue(new Blob())
  openSlides([slideOf('1', { 'en.hd': [box('a')] })])
  await getState().renderQuickExportImage({ format, quality: 95, scale: 2, transparent: true })
  expect(render.mock.calls[0]![0]).toMatchObject({ backgroundEnabled, targetSize: { width: 3840, height: 2160 } })
})

it('cuts a layer out with everything in it', () => {
  const group = box('g', { type: 'group', x: 100, y: 50, name: '' })
  const frame = box('f', { type: 'frame', x: 120, y: 60, width: 200, height: 0, parentId: 'g' })
  const inside = box('i', { x: 7, y: 8, parentId: 'f' })
  const cut = cutOutLayer([group, frame, inside, box('other', { x: 900 })], group)!
  expect(cut).toMatchObject({ name: 'layer', width: 200, height: 100 })
  expect(cut.layers.map(({ id, x, y }) => [id, x, y])).toEqual([
    ['g', -20, -10],
    ['f', 0, 0],
    ['i', 7, 8],
  ])
  expect(cutOutLayer([group], group)).toBeNull()
})

it('cuts nothing off that reaches out of a layer’s box, and takes the outlines of its masks along', () => {
  const stroke = { id: 's', enabled: true, paint: createFill('color'), opacity: 1, width: 10, offset: 0, dash: null }
  const mask = { id: 'm', type: 'shape', visible: true, shapeSource: { layerId: 'outline' } } as LayerMask
  const place = { x: 100, y: 100, width: 200, height: 100 }
  const turned = box('a', { ...place, rotation: 90, masks: [mask] })
  const stroked = box('b', { ...place, shape: { type: 'rect', strokes: [stroke] } })
  const outline = box('outline', { x: 150, y: 100 })
  const cut = cutOutLayer([turned, outline], turned)!
  expect([cut.width, cut.height]).toEqual([100, 200])
  expect(cut.layers[1]).toMatchObject({ id: 'outline', x: 0, visible: false })
  expect(cutOutLayer([stroked], stroked)).toMatchObject({ width: 220, height: 120, layers: [{ x: 10, y: 10 }] })
})

it.each([
  [1080, 1920, 'vertical', '9:16'],
  [1920, 1080, 'hd', '16:9'],
  [1000, 700, 'original', '1000:700'],
])('makes a design of %i × %i the first slide', (width, height, formatId, ratio) => {
  openDesign(width, height)
  getState().enableSlidesSystem()
  const { slides, availableFormats, activeFormatId, layers } = getState()
  expect(Object.keys(slides[0]!.variants)).toEqual([`en.${formatId}.main`])
  expect([slides[0]!.name, activeFormatId, availableFormats[0]!.ratio]).toEqual(['Poster', formatId, ratio])
  expect(layers.map((layer) => layer.id)).toEqual(['a'])
  getState().enableSlidesSystem()
  expect(getState().slides).toBe(slides)
})

it('leaves an empty design as it is, and turns every design with content into a slide', () => {
  openDesign(800, 600, [])
  getState().enableSlidesSystem()
  expect(getState().slidesEnabled).toBe(false)
  const { manifest } = getState()
  setState({
    manifest: { ...manifest!, designs: [...manifest!.designs, { ...design(1, 1), id: 'e', layers: [box('b')] }] },
  })
  getState().migrateDesignsToSlides()
  expect(getState().slides.map((slide) => slide.layers.length)).toEqual([0, 1])
})

it('turns the background of a slide off and on without losing its colour, and takes a picture away for a colour', () => {
  openSlides([slideOf('1', { 'en.hd': [] })])
  getState().updateVariant('1', 'en.hd.main', { backgroundUrl: 'old.jpg' })
  getState().updateDesignBackground('#336699')
  getState().toggleDesignBackgroundEnabled(false)
  expect(getState().getCurrentVariant()!.backgroundColor).toBeUndefined()
  getState().reloadWorkingCopy()
  expect(getState()).toMatchObject({ backgroundEnabled: false, backgroundUrl: null })
  getState().toggleDesignBackgroundEnabled(true)
  expect(getState().getCurrentVariant()!.backgroundColor).toBe('#336699')
})
