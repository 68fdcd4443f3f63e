import { expect, it } from 'vitest'
import { createFill } from '../../../fills/createFill.ts'
import type { Stroke } from '../../../fills/fill.ts'
import { createFrameLayer, createShapeLayer, createTextLayer } from '../../../layers/factories.ts'
import type { Layer, TextRecord } from '../../../layers/layer.ts'
import { applyStyleToRange, buildStructuredText } from '../../../text/structuredText.ts'
import { namingPainter as painter } from '../presentationFixture.ts'
import { ProPresenterImporter } from '../reading/ProPresenterImporter.ts'
import { analyzeLayer, type ExportMode } from './analyzeLayer.ts'
import { convertDesign, type DesignSource } from './convertDesign.ts'
import { exportDesignsToProPresenter } from './designExporter.ts'
import { ProPresenter7Exporter } from './ProPresenter7Exporter.ts'

const dimensions = { width: 1920, height: 1080 }
const shape = (id: string, zIndex: number, more: Partial<Layer> = {}): Layer => ({
  ...createShapeLayer(0, 0, 'rect'),
  id,
  zIndex,
  ...more,
})
function text(id: string, record: Partial<TextRecord> = {}, more: Partial<Layer> = {}): Layer {
  const layer = createTextLayer(10, 20, id)
  return { ...layer, id, zIndex: 9, ...more, text: { ...layer.text!, ...record } }
}
const stroke: Stroke = {
  id: 's',
  enabled: true,
  width: 2,
  opacity: 0.5,
  offset: 0,
  dash: null,
  paint: createFill('color', { color: '#f00' }),
}
const design = (layers: Layer[], more: Partial<DesignSource> = {}): DesignSource => ({
  id: 'a',
  name: 'A',
  dimensions,
  layers,
  ...more,
})
const shadow = { enabled: true }

it.each<[Layer, string[]]>([
  [text('a', { strokes: [stroke], fills: [createFill('color', { scope: 'box' }), createFill('color')] }), []],
  [text('a', { strokes: [stroke, stroke] }), ['Multiple text strokes require baking (PP supports one)']],
  [
    text('a', {
      strokes: [
        { ...stroke, placement: 'behind' },
        { ...stroke, width: 0 },
      ],
    }),
    ['Behind-placed text stroke requires baking'],
  ],
  [
    text('a', {}, { blendMode: 'Overlay', masks: [{} as never], effects: { shadows: [shadow, shadow] } }),
    [
      'Blend mode "Overlay" requires baking',
      'Layer masks require baking',
      'Multiple drop shadows require baking (PP supports one)',
    ],
  ],
  [shape('a', 0), ['Editable-text mode - non-text layer']],
])('tells why layer %# has to be a picture', (layer, reasons) =>
  expect(analyzeLayer(layer, 'editable-text').reasons).toEqual(reasons),
)

it('describes a text as it is seen: through its frame, in its case, with its runs', () => {
  const frame = { ...createFrameLayer({ x: 100, y: 200, ...dimensions, existingLayers: [] }), opacity: 0.5 }
  const structuredText = applyStyleToRange(buildStructuredText('be still'), { start: 3, end: 8 }, { fontWeight: 700 })
  const layer = text(
    'a',
    { content: 'be still', structuredText, textCase: 'upper', fittedFontSize: 20, strokes: [stroke] },
    { parentId: frame.id },
  )
  expect(convertDesign(design([frame, layer]), 'editable-text').texts[0]!.text).toMatchObject({
    x: 110,
    y: 220,
    opacity: 0.5,
    fontSize: 20,
    text: 'BE STILL',
    runs: [{ text: 'BE ' }, { text: 'STILL', bold: true }],
    effects: { stroke: { size: 2, color: '#f00', opacity: 50 } },
  })
})

/** For each slide what ProPresenter gets, from front to back: words, or the layers in a picture. */
async function exported(mode: ExportMode, ...sources: DesignSource[]) {
  const designs = sources.map((source) => convertDesign(source, mode))
  const { blob } = await exportDesignsToProPresenter(designs, { name: 'A/B', format: 'probundle', painter })
  const { slides, assets } = await ProPresenterImporter.import(blob)
  const describe = async ({ text: words, shape: box, opacity }: Layer) =>
    words
      ? `${words.content as string}${opacity ? '' : ' unseen'}`
      : `[${await assets.get(box!.fills![0]!.image!.src!)!.text()}]`
  return Promise.all(
    slides.map(async ({ layers, backgroundColor = [] }) =>
      [await Promise.all(layers.map(describe)), backgroundColor].flat(),
    ),
  )
}
const layers = [
  shape('sky', -1, { tier: 'background' }),
  shape('logo', 1),
  text('words'),
  text('arc', { path: { radius: 50 } }, { zIndex: 5 }),
  text('hidden', {}, { visible: false, opacity: 0 }),
]

it.each<[ExportMode, string[]]>([
  ['non-editable', ['[sky,logo,words,arc]']],
  ['editable-text', ['words', 'arc unseen', '[arc]', '[sky,logo]']],
  ['editable', ['words', 'arc unseen', '[arc]', '[logo]', '[sky]']],
])('in mode %s shows every layer once', async (mode, expected) =>
  expect(await exported(mode, design(layers))).toEqual([expected]),
)

it('keeps the colour behind a slide, but leaves black clear', async () => {
  const white = { background: { color: '#ffffff' } }
  const sources = [
    design([text('a')], white),
    design([shape('logo', 1)], white),
    design([text('b')], { background: { color: '#000' } }),
  ]
  expect(await exported('editable-text', ...sources)).toEqual([['a', '#ffffff'], ['[logo,#ffffff]'], ['b']])
  await expect(exported('editable')).rejects.toThrow('No designs to export')
})

it('carries a picture once, however many slides show it', async () => {
  const designs = ['a', 'b'].map((id) =>
    convertDesign(design([shape('sky', 0), text(id)], { id, name: id }), 'editable-text'),
  )
  const { blob } = await exportDesignsToProPresenter(designs, { name: 'A', format: 'probundle', painter })
  expect((await ProPresenterImporter.import(blob)).assets.size).toBe(1)
})

it('translates slides that are drawn already, one group for each section', async () => {
  const flattenedImage = new Blob(['x'], { type: 'image/jpeg' })
  const slides = ['Verse', 'Chorus', 'Verse'].map((sectionGroup, at) => ({
    id: `${at}`,
    name: '',
    variantKey: 'k',
    canvasSize: dimensions,
    layers: [text('a')],
    flattenedImage,
    sectionGroup,
  }))
  const { filename, blob } = await ProPresenter7Exporter.translate(slides, {
    name: 'Song',
    editability: 'editable-text',
    bundleMedia: true,
    painter,
  })
  const { assets, presentation } = await ProPresenterImporter.import(blob)
  expect([filename, ...assets.keys()]).toEqual(['Song.probundle', 'slide_0.jpg', 'slide_1.jpg', 'slide_2.jpg'])
  expect(presentation!.cueGroups).toHaveLength(2)
})
