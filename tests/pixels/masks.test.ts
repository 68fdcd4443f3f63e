import { expect, test, vi } from 'vitest'
import { createFill } from '../../src/fills/createFill.ts'
import { createFrameLayer, createShapeLayer } from '../../src/layers/factories.ts'
import type { Layer } from '../../src/layers/layer.ts'
import { createMask } from '../../src/layers/layerMasks.ts'
import type { LayerMask, MaskStroke, TextureMaskSource } from '../../src/layers/mask.ts'
import { near, readPicture, renderPng, testEngine, type Picture } from './picture.ts'

const size = { width: 320, height: 180 }
const box = (id: string, fields: Partial<Layer> = {}, color = '#ff0000'): Layer => ({
  ...createShapeLayer(0, 0, 'rect'),
  id,
  name: id,
  zIndex: 0,
  x: 0,
  y: 0,
  ...size,
  shape: { type: 'rect', fills: [{ ...createFill('color'), color }] },
  ...fields,
})
const mask = (type: LayerMask['type'], fields: Partial<LayerMask>): LayerMask => ({
  ...createMask(type, type, {}),
  id: `${type}-mask`,
  ...fields,
})
const draw = (...layers: Layer[]) => renderPng(layers, size, { backgroundColor: '#000000' })
const red = (picture: Picture, x: number, y: number) => picture.at(x, y)[0]
const stroke = (points: number[], fields: Partial<MaskStroke> = {}): MaskStroke => ({
  id: 's',
  timestamp: 0,
  points,
  brushSize: 40,
  brushHardness: 1,
  opacity: 1,
  mode: 'hide',
  ...fields,
})
const brush = (strokes: MaskStroke[], base: 'reveal' | 'hide' = 'reveal') => ({ strokes, base, originalBounds: size })

/** Left half black, right half white; 32 by 18, its upper half see-through. */
const halves = (() => {
  const canvas = Object.assign(document.createElement('canvas'), { width: 32, height: 18 })
  const pen = canvas.getContext('2d')!
  pen.fillRect(0, 9, 16, 9)
  pen.fillStyle = '#ffffff'
  pen.fillRect(16, 9, 16, 9)
  return canvas.toDataURL()
})()
const texture = (fields: Partial<TextureMaskSource> = {}): TextureMaskSource => ({
  src: halves,
  fit: 'cover',
  channel: 'luma',
  invert: false,
  levels: { black: 0, white: 255 },
  scale: 1,
  rotation: 0,
  offset: { x: 0, y: 0 },
  ...fields,
})

const left = [60, 140] as const
const right = [260, 140] as const
const top = [60, 40] as const
test.each<[string, LayerMask, [readonly [number, number], number][]]>([
  [
    'brush strokes hide',
    mask('brush', { brushSource: brush([stroke([20, 140, 90, 140])]) }),
    [
      [left, 0],
      [right, 255],
    ],
  ],
  [
    'strokes bring back what starts hidden',
    mask('brush', { brushSource: brush([stroke([60, 140], { mode: 'reveal', opacity: 0.5 })], 'hide') }),
    [
      [left, 128],
      [right, 0],
    ],
  ],
  [
    'strokes follow the size of the layer',
    mask('brush', {
      brushSource: { ...brush([stroke([30, 70], { brushSize: 10 })]), originalBounds: { width: 160, height: 90 } },
    }),
    [
      [left, 0],
      [right, 255],
      [[60, 120], 255],
    ],
  ],
  [
    'a gradient fades',
    mask('gradient', {
      gradientSource: { type: 'linear', start: { x: 0, y: 0 }, end: { x: 320, y: 0 }, startValue: 0, endValue: 1 },
    }),
    [
      [[160, 90], 128],
      [[310, 90], 247],
    ],
  ],
  [
    'the brightness of a picture',
    mask('texture', { textureSource: texture() }),
    [
      [left, 0],
      [right, 255],
      [top, 255],
    ],
  ],
  [
    'how opaque a picture is',
    mask('texture', { textureSource: texture({ channel: 'alpha' }) }),
    [
      [left, 255],
      [top, 0],
    ],
  ],
  [
    'an inverted picture',
    mask('texture', { textureSource: texture({ invert: true }) }),
    [
      [left, 255],
      [right, 0],
    ],
  ],
  [
    'twice inverted, and half as strong',
    mask('texture', { invert: true, opacity: 0.5, textureSource: texture({ invert: true }) }),
    [
      [left, 128],
      [right, 255],
    ],
  ],
  [
    'around a picture that does not fill the layer',
    mask('texture', { textureSource: texture({ fit: 'none', defaultColor: 0 }) }),
    [
      [[24, 14], 255],
      [[8, 14], 0],
      [right, 0],
    ],
  ],
  [
    'a shape of its own',
    mask('shape', { shapeDefinition: { type: 'ellipse', x: 0, y: 0, width: 320, height: 180 } }),
    [
      [[160, 90], 255],
      [[5, 5], 0],
    ],
  ],
  [
    'a shape grown by 20 pixels',
    mask('shape', { expand: 20, shapeDefinition: { type: 'rect', x: 100, y: 40, width: 100, height: 100 } }),
    [
      [[83, 90], 255],
      [[77, 90], 0],
      [[217, 90], 255],
      [[223, 90], 0],
    ],
  ],
  [
    'a soft edge, but not at the sides of the layer',
    mask('shape', { feather: 10, shapeDefinition: { type: 'rect', x: 0, y: 0, width: 160, height: 180 } }),
    [
      [[160, 90], 128],
      [[1, 90], 255],
      [[120, 90], 255],
    ],
  ],
  [
    'a tone that makes grey white',
    mask('gradient', {
      tone: { black: 0, white: 100, gamma: 1 },
      gradientSource: { type: 'linear', start: { x: 0, y: 0 }, end: { x: 320, y: 0 }, startValue: 0, endValue: 1 },
    }),
    [
      [[160, 90], 255],
      [[63, 90], 128],
    ],
  ],
])('%s', async (_, one, expected) => {
  const picture = await draw(box('a', { masks: [one] }))
  const isClose = (value: number, wanted: number) => Math.abs(value - wanted) <= 6
  const found = expected.map(([[x, y], wanted]) => (isClose(red(picture, x, y), wanted) ? wanted : red(picture, x, y)))
  expect(found).toEqual(expected.map(([, wanted]) => wanted))
})

test('masks combine in their order, and hidden ones count for nothing', async () => {
  const at = (x: number, fields = {}) =>
    mask('shape', { shapeDefinition: { type: 'rect', x, y: 0, width: 160, height: 180 }, ...fields })
  const both = await draw(box('a', { masks: [at(0), at(80)] }))
  expect([40, 120, 200].map((x) => red(both, x, 90))).toEqual([0, 255, 0])
  const either = await draw(box('a', { masks: [at(0), at(80, { blendMode: 'screen' }), at(300, { visible: false })] }))
  expect([40, 200, 280].map((x) => red(either, x, 90))).toEqual([255, 255, 0])
})

test('an outline stays where its layer lies, whatever turns the layer that it masks', async () => {
  const source = box('star', { visible: false, x: 200, y: 20, width: 40, height: 140, rotation: 90 })
  const masks = [mask('shape', { shapeSource: { layerId: 'star', useStroke: false } })]
  const picture = await draw(source, box('a', { masks, rotation: 180 }))
  // A bar of 40 by 140, lying on its side about (220, 90).
  expect(
    [
      [220, 90],
      [160, 90],
      [280, 90],
      [220, 120],
      [100, 90],
    ].map(([x, y]) => red(picture, x!, y!)),
  ).toEqual([255, 255, 255, 0, 0])
})

test('a group is masked as a whole, a frame with its children, from its own corner', async () => {
  const outline = { type: 'rect' as const, x: 100, y: 0, width: 50, height: 180 }
  const group: Layer = {
    ...box('g'),
    type: 'group',
    shape: undefined,
    masks: [mask('shape', { shapeDefinition: outline })],
  }
  const inGroup = await draw(group, box('a', { parentId: 'g' }))
  expect([90, 110, 160].map((x) => red(inGroup, x, 90))).toEqual([0, 255, 0])
  const frame = createFrameLayer({ x: 80, y: 0, width: 200, height: 180, existingLayers: [] })
  const masked = { ...frame, fills: [], masks: [mask('shape', { shapeDefinition: outline })] }
  const inFrame = await draw(masked, box('a', { parentId: frame.id, width: 200 }))
  expect([90, 110, 160].map((x) => red(inFrame, x, 90))).toEqual([0, 255, 0])
})

test('a masking group in a frame shows what lies behind its shape', async () => {
  const frame = { ...createFrameLayer({ x: 80, y: 40, width: 200, height: 100, existingLayers: [] }), id: 'frame' }
  const source = box('source', { parentId: 'g', x: 20, y: 10, width: 50, height: 50, visible: false })
  const masks = [mask('shape', { shapeSource: { layerId: 'source', useStroke: false } })]
  const group: Layer = { ...box('g', { parentId: 'frame', masks }), type: 'group', shape: undefined }
  const picture = await draw(frame, group, source, box('a', { parentId: 'g' }))
  expect([90, 110, 140, 160, 200].map((x) => red(picture, x, 70))).toEqual([0, 255, 255, 0, 0])
})

test('the masks of a frame take the place of those of its children', async () => {
  const half = (x: number) => mask('shape', { shapeDefinition: { type: 'rect', x, y: 0, width: 160, height: 180 } })
  const frame = { ...createFrameLayer({ x: 0, y: 0, ...size, existingLayers: [] }), fills: [], masks: [half(0)] }
  const picture = await draw(frame, box('a', { parentId: frame.id, masks: [half(80)] }))
  expect([40, 120, 200].map((x) => red(picture, x, 90))).toEqual([255, 255, 0])
})

test('a masked layer that moves on stage leaves the outline where it was', async () => {
  const engine = await testEngine()
  const outline = { type: 'rect' as const, x: 100, y: 0, width: 100, height: 180 }
  const layer = box('moves', { masks: [mask('shape', { shapeDefinition: outline })] })
  await engine.render([layer], { backgroundColor: '#000000' })
  await engine.render([{ ...layer, x: 50 }], { backgroundColor: '#000000' })
  const picture = await readPicture(await engine.exportToBlob('image/png'))
  expect([90, 110, 190, 210].map((x) => red(picture, x, 90))).toEqual([0, 255, 255, 0])
})

test.each(['multiply', 'overlay', 'difference'])(
  'a masked layer still blends (%s), and leaves the rest alone',
  async (blendMode) => {
    const outline = { type: 'rect' as const, x: 0, y: 0, width: 160, height: 180 }
    const above = box('a', { blendMode, masks: [mask('shape', { shapeDefinition: outline })], zIndex: 1 }, '#ffff00')
    const [picture, plain] = [
      await draw(box('below', {}, '#4080c0'), above),
      await draw(box('below', {}, '#4080c0'), { ...above, masks: [] }),
    ]
    expect(near(picture.at(80, 90), plain.at(80, 90), 3)).toBe(true)
    expect(near(plain.at(80, 90), [255, 255, 0, 255], 20)).toBe(false)
    expect(near(picture.at(240, 90), [64, 128, 192, 255], 3)).toBe(true)
    const alone = await renderPng([above], size, { backgroundEnabled: false })
    expect(alone.at(240, 90)[3]).toBe(0)
  },
)

test('a mask whose picture is missing hides nothing', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const masks = [mask('texture', { textureSource: texture({ src: 'data:image/png;base64,AAAA' }) })]
  expect(red(await draw(box('a', { masks })), 160, 90)).toBe(255)
})

test('a stroke in progress shows at once, and can be taken back', async () => {
  const engine = await testEngine()
  const layer = box('a', { masks: [mask('brush', { brushSource: brush([]) })] })
  await engine.render([layer], { backgroundColor: '#000000' })
  const shown = async () => red(await readPicture(await engine.exportToBlob('image/png')), 60, 90)
  expect(await shown()).toBe(255)
  const half = stroke([60, 90], { opacity: 0.5 })
  // Again with every move of the pointer: it must not add up.
  for (let move = 0; move < 3; move++) expect(engine.previewMaskStroke('a', half, size)).toBe(true)
  expect(Math.abs((await shown()) - 128)).toBeLessThan(3)
  engine.previewMaskStroke('a', stroke([]), size)
  expect(await shown()).toBe(255)
  expect(engine.previewMaskStroke('other', half, size)).toBe(false)
})

test('a mask whose picture comes late holds up no slide, and shows nothing that it hides', async () => {
  let arrive = () => {}
  const late = new Promise<void>((resolve) => (arrive = resolve))
  vi.spyOn(HTMLImageElement.prototype, 'decode').mockReturnValueOnce(late)
  const engine = await testEngine()
  const masks = [mask('texture', { textureSource: texture({ src: `${halves}#late` }) })]
  const at = async (x: number) => red(await readPicture(await engine.exportToBlob('image/png')), x, 130)
  await engine.render([box('a', { masks })], { backgroundColor: '#000000' })
  expect([await at(80), await at(240)]).toEqual([0, 0])
  arrive()
  await vi.waitFor(async () => expect([await at(80), await at(240)]).toEqual([0, 255]), 5000)
})
