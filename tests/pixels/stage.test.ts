import { expect, it } from 'vitest'
import { rotatedLayerBounds, getLayerFrame } from '../../src/editor/canvas/stage.ts'
import { createFrameLayer, createShapeLayer } from '../../src/layers/factories.ts'
import type { Layer } from '../../src/layers/layer.ts'
import { renderPng, testEngine, type Picture } from './picture.ts'

const size = { width: 320, height: 180 }
const box = (fields: Partial<Layer>): Layer => ({
  ...createShapeLayer(0, 0, 'rect', [], '#ffffff'),
  id: 'box',
  x: 60,
  y: 50,
  width: 80,
  height: 40,
  ...fields,
})
const frame = (fields: Partial<Layer>): Layer => ({
  ...createFrameLayer({ x: 40, y: 30, width: 200, height: 100, clipChildren: false, existingLayers: [] }),
  id: 'frame',
  ...fields,
})
const red = createShapeLayer(0, 0, 'rect', [], '#ff0000').shape!
const inRow = { ...frame({}).frame!, layout: 'auto-row', gap: 10 }

/** The upright box around everything white. */
function inkBox(picture: Picture): number[] {
  const [xs, ys]: [number[], number[]] = [[], []]
  for (let y = 0; y < picture.height; y++)
    for (let x = 0; x < picture.width; x++)
      if (picture.at(x, y)[0] > 127) {
        xs.push(x)
        ys.push(y)
      }
  const [left, top] = [Math.min(...xs), Math.min(...ys)]
  return [left, top, Math.max(...xs) + 1 - left, Math.max(...ys) + 1 - top]
}

it.each<[string, Layer[]]>([
  ['turned', [box({ rotation: 30 })]],
  ['turned about its own pivot', [box({ rotation: 50, pivotOverride: { x: 10, y: 30 } })]],
  ['scaled', [box({ scaleX: 1.5, scaleY: 0.5 })]],
  ['mirrored beside its pivot', [box({ flipX: true, x: 150, pivotOverride: { x: 10, y: 0 } })]],
  ['in a turned frame', [frame({ rotation: 20 }), box({ parentId: 'frame', x: 30, y: 20, rotation: 15 })]],
  [
    'second in a row',
    [
      frame({ frame: inRow }),
      box({ id: 'first', parentId: 'frame', visible: true, opacity: 0 }),
      box({ parentId: 'frame', zIndex: 1 }),
    ],
  ],
  ['in a group', [box({ id: 'g', type: 'group', x: 0, y: 0 }), box({ parentId: 'g' })]],
])('handles lie where a layer is drawn that is %s', async (_name, layers) => {
  const drawn = inkBox(await renderPng(layers, size, { backgroundColor: '#000000' }))
  const { x, y, width, height } = rotatedLayerBounds(getLayerFrame(layers.at(-1)!, layers))
  for (const [index, value] of [x, y, width, height].entries()) expect(Math.abs(value - drawn[index]!)).toBeLessThan(2)
})

it('a hit test and the eyedropper read what the slide shows', async () => {
  const engine = await testEngine()
  await engine.render([box({}), box({ id: 'red', x: 100, shape: red })], { backgroundColor: '#102030' })
  const colors = [
    [70, 60],
    [110, 60],
    [10, 10],
  ].map(([x, y]) => engine.colorAtPoint(x!, y!))
  expect(colors).toEqual(['#ffffff', '#ff0000', '#102030'])
  expect([engine.alphaAtPoint('red', 110, 60), engine.alphaAtPoint('red', 98, 60)]).toEqual([255, 0])
  expect(engine.alphaAtPoint('red', 98, 60, 4)).toBe(255)
})
