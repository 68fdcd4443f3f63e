import { expect, test } from 'vitest'
import { buildLayerSvgDocument } from '../../src/exports/svg/layerSvg.ts'
import { createFill } from '../../src/fills/createFill.ts'
import type { Fill, Stroke } from '../../src/fills/fill.ts'
import { createShapeLayer, createTextLayer } from '../../src/layers/factories.ts'
import type { Layer, ShapeRecord, VectorRecord } from '../../src/layers/layer.ts'
import { differingShare, drawSvg, renderPng, testEngine } from './picture.ts'

const size = { width: 320, height: 180 }
const place = { x: 90, y: 40, width: 140, height: 90 }
const shape = (record: Partial<ShapeRecord>, fields: Partial<Layer> = {}): Layer => {
  const made = createShapeLayer(0, 0, record.type ?? 'rect', [], '#d02040')
  return { ...made, ...place, ...fields, shape: { ...made.shape!, ...record } }
}
const vector = (record: Partial<VectorRecord>, fields: Partial<Layer> = {}): Layer => ({
  ...shape({}, fields),
  type: 'vector',
  shape: undefined,
  vector: {
    pathData: 'M10 0 L70 0 L50 45 L10 45 Z',
    originalBounds: { width: 70, height: 45 },
    fills: [createFill('color', { color: '#2080d0' })],
    ...record,
  },
})
const stroke = (fields: Partial<Stroke> = {}): Stroke => ({
  id: 'stroke',
  enabled: true,
  paint: createFill('color', { color: '#10a040' }),
  opacity: 1,
  width: 6,
  offset: 0,
  dash: null,
  join: 'miter',
  ...fields,
})
const ramp = (fields: object = {}): Fill =>
  createFill('gradient', {
    gradient: {
      enabled: true,
      type: 'linear',
      angle: 30,
      colorStops: [
        { offset: 0, color: '#ff0000', opacity: 1 },
        { offset: 1, color: '#0000ff', opacity: 0.5 },
      ],
      ...fields,
    },
  })
const text = (record: object = {}): Layer => {
  const made = createTextLayer(60, 50, 'Amen')
  return { ...made, width: 220, height: 80, text: { ...made.text!, fontFamily: 'Arial', fontSize: 56, ...record } }
}
const shadow = {
  shadows: [{ id: 's', enabled: true, color: '#000000', blur: 6, offsetX: 12, offsetY: 12, opacity: 1 }],
}
const group: Layer = {
  ...shape({}),
  id: 'group',
  type: 'group',
  shape: undefined,
  rotation: 20,
  opacity: 0.3,
  blendMode: 'multiply',
}
const inGroup = { parentId: 'group' }

async function write(layers: Layer[]): Promise<string> {
  const engine = await testEngine()
  return buildLayerSvgDocument(layers[0]!, layers, size, {
    rasterize: (drawn, canvas) =>
      engine.renderDetachedToBlob(drawn, { ...canvas, sourceCanvasSize: canvas, mimeType: 'image/png' }),
    resolveColor: (_reference, literal) => literal,
  })
}
const cases: [name: string, pictures: number, layers: Layer[]][] = [
  ['a turned box with a gradient', 0, [shape({ cornerRadius: 20, fills: [ramp()] }, { rotation: 25 })]],
  ['a disc with a radial gradient', 0, [shape({ type: 'circle', fills: [ramp({ type: 'radial' })] })]],
  [
    'strokes around a star',
    0,
    [shape({ type: 'star', strokes: [stroke(), stroke({ placement: 'behind', width: 12 })] })],
  ],
  ['a vector in another shape', 0, [vector({ fills: [ramp()] }, { width: 120, height: 110, flipX: true })]],
  ['a plain stroke around a vector', 0, [vector({ strokes: [stroke({ width: 4 })] })]],
  ['a stroke away from a vector', 0, [vector({ strokes: [stroke({ offset: 4, width: 3 })] })]],
  ['a line', 0, [vector({ pathData: 'M0 0 L70 45', fills: [], fillType: 'none', strokes: [stroke({ width: 4 })] })]],
  ['letters with a stroke', 0, [text({ strokes: [stroke({ width: 3 })] })]],
  ['letters in a gradient', 1, [text({ fills: [ramp()] })]],
  ['a shadow', 1, [shape({}, { effects: shadow })]],
  [
    'a group',
    1,
    [
      group,
      shape({}, { ...inGroup, id: 'hidden', visible: false }),
      vector({}, { ...inGroup, id: 'shown', x: 20 }),
      { ...shape({}, { ...inGroup, id: 'frame', x: 180, y: 60 }), type: 'frame', shape: undefined, fills: [ramp()] },
    ],
  ],
]
test.each(cases)('%s looks in an SVG file as on the canvas', async (_name, pictures, layers) => {
  const svg = await write(layers)
  const [file, canvas] = [await drawSvg(svg, size), await renderPng(layers, size)]
  expect(canvas.share({ x: 0, y: 0, ...size }, ([, , , alpha]) => alpha > 0)).toBeGreaterThan(0.01)
  expect(differingShare(file, canvas)).toBeLessThan(0.004)
  expect(svg.split('<image').length - 1).toBe(pictures)
})
