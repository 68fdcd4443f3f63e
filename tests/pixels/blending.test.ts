import { afterAll, expect, test, vi } from 'vitest'
import { createFill } from '../../src/fills/createFill.ts'
import type { Fill } from '../../src/fills/fill.ts'
import { createShapeLayer, createTextLayer } from '../../src/layers/factories.ts'
import type { Layer } from '../../src/layers/layer.ts'
import { resolveTextBuild } from '../../src/motion/resolveTextBuild.ts'
import { RenderEngine } from '../../src/renderer/engine/RenderEngine.ts'
import { near, readPicture, type Picture } from './picture.ts'

const size = { width: 240, height: 120 }
const whole = { x: 0, y: 0, ...size }
const paint = (color: string, more: Partial<Fill> = {}) => createFill('color', { color, ...more })
const box = (fills: Fill[], more: object = {}, type = 'rect') =>
  ({ ...createShapeLayer(0, 0, 'rect'), ...size, shape: { type, fills }, ...more }) as Layer
const ground = box([paint('#6496c8')], { zIndex: -1 })
const maskOf = (type: string, more: object = {}) => ({
  id: 'm',
  type: 'shape',
  visible: true,
  opacity: 1,
  blendMode: 'normal',
  feather: 0,
  invert: false,
  expand: 0,
  shapeDefinition: { type, ...whole },
  ...more,
})
const groupOf = (more: object, child: object): Layer[] => [
  { id: 'g', type: 'group', name: '', ...whole, visible: true, opacity: 1, zIndex: 1, ...more } as Layer,
  box([paint('#ff0000')], { parentId: 'g', zIndex: 2, ...child }),
]
function words(text: object = {}, more: object = {}): Layer {
  const layer = createTextLayer(0, 0, 'HH')
  return { ...layer, ...size, text: { ...layer.text!, fontSize: 60, fontWeight: 800, ...text }, ...more }
}
const distort = { tl: { x: 0.1, y: 0 }, tr: { x: 0.9, y: 0.1 }, br: { x: 1, y: 1 }, bl: { x: 0, y: 1 } }

let engine = new RenderEngine()
async function useBackEnd(rendererPreference: 'webgl' | 'webgpu') {
  if (engine.isInitialized && engine.rendererKind === rendererPreference) return
  await engine.destroy()
  engine = new RenderEngine()
  await engine.init({ ...size, resolution: 1, rendererPreference })
}
afterAll(() => engine.destroy())
const draw = async (layers: Layer[], options: object = {}): Promise<Picture> =>
  readPicture(
    await engine.renderDetachedToBlob(layers, { ...size, sourceCanvasSize: size, mimeType: 'image/png', ...options }),
  )

const modes =
  `multiply screen overlay darken lighten color-dodge color-burn hard-light soft-light difference exclusion color
  saturation luminosity`.split(/\s+/)

// In this order: a WebGL renderer made first breaks a WebGPU one in the same page.
test.each(['webgpu', 'webgl'] as const)('%s blends as the browser does, and lets go of what has left', async (kind) => {
  await useBackEnd(kind)
  const pen = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })!
  for (const blendMode of modes)
    for (const below of ['#6496c8', '#101820', null]) {
      pen.reset()
      for (const [fillStyle, more] of [
        [below ?? '#0000', {}],
        ['#e0a030', { globalAlpha: 0.4, globalCompositeOperation: blendMode }],
      ] as const)
        Object.assign(pen, { fillStyle, ...more }).fillRect(0, 0, 1, 1)
      const layers = [
        ...(below ? [box([paint(below)], { zIndex: -1 })] : []),
        box([paint('#e0a030')], { blendMode, opacity: 0.4 }),
      ]
      const [got, wanted] = [(await draw(layers)).at(50, 50), [...pen.getImageData(0, 0, 1, 1).data]]
      expect.soft(near(got, wanted, 4), `${blendMode} over ${below}: ${got.join()} for ${wanted.join()}`).toBe(true)
    }
  for (const mode of ['source-over', 'hue', ...modes]) {
    pen.reset()
    Object.assign(pen, { fillStyle: '#6496c8' }).fillRect(0, 0, 1, 1)
    Object.assign(pen, { fillStyle: '#e0a030', globalAlpha: 0.8, globalCompositeOperation: mode }).fillRect(0, 0, 1, 1)
    const overlay = { colorOverlayColor: '#e0a030', colorOverlayOpacity: 0.8, colorOverlayBlendMode: mode }
    const shadow = { id: 's', enabled: true, color: '#00ff00', offsetX: 60, offsetY: 0, blur: 0, opacity: 1 }
    const effects = { colorOverlayEnabled: true, ...overlay, shadows: [shadow] }
    const picture = await draw([box([paint('#6496c8')], { width: 100, effects })])
    const [got, wanted] = [picture.at(50, 50), [...pen.getImageData(0, 0, 1, 1).data]]
    expect.soft(near(got, wanted, 4), `an overlay in ${mode}: ${got.join()} for ${wanted.join()}`).toBe(true)
    expect.soft(picture.at(130, 50), 'its shadow').toEqual([0, 255, 0, 255])
  }
  const gradientOverlayColors = ['#ff0000', '#0000ff'].map((color, index) => ({ color, location: index * 100 }))
  const effects = { gradientOverlayEnabled: true, gradientOverlayAngle: 0, gradientOverlayColors }
  const ramp = await draw([box([paint('#6496c8')], { effects })])
  expect
    .soft([ramp.at(2, 60), ramp.at(237, 60)].map(([red, , blue]) => Math.round((red - blue) / 255)))
    .toEqual([1, -1])
  const warn = vi.spyOn(console, 'warn')
  const slides = [
    box([createFill('gradient')], {}, 'ellipse'),
    words({}, { distort }),
    words({ warp: { kind: 'arc', bend: 40 } }),
    words(),
  ]
  for (let change = 0; change < 50; change++) {
    await engine.render([{ ...slides[change % 4]!, id: `layer ${change}` }], { sourceCanvasSize: size })
    engine.present()
  }
  expect(warn.mock.calls.flat().filter((text) => String(text).includes('[BindGroup]'))).toEqual([])
  warn.mockRestore()
})

const shadows = [{ id: 's', enabled: true, offsetX: 2, offsetY: 2, blur: 2, opacity: 0.01 }]
test.each([
  ['a child of a masked group', groupOf({ masks: [maskOf('ellipse')] }, { blendMode: 'multiply' })],
  ['a child behind a soft mask', groupOf({ masks: [maskOf('ellipse', { feather: 4 })] }, { blendMode: 'multiply' })],
  ['a distorted layer', [box([paint('#ff0000')], { blendMode: 'multiply', distort })]],
  ['a group with a shadow', groupOf({ blendMode: 'multiply', effects: { shadows } }, {})],
])('%s multiplies with the slide, and keeps its colour where there is none', async (_name, layers) => {
  await useBackEnd('webgl')
  await engine.render([ground, ...layers], { sourceCanvasSize: size })
  const pen = new OffscreenCanvas(size.width, size.height).getContext('2d')!
  pen.drawImage(engine.getCanvas()!, 0, 0)
  expect([...pen.getImageData(120, 60, 1, 1).data]).toSatisfy((pixel) => near(pixel, [100, 0, 0, 255], 3))
  expect((await draw(layers)).at(120, 60)).toEqual([255, 0, 0, 255])
})

test.each([
  ['circle', [120, 60]],
  ['triangle', [120, 110]],
  ['star', [120, 60]],
] as const)('a mask can be a %s', async (type, [x, y]) => {
  await useBackEnd('webgl')
  const picture = await draw([box([paint('#ff0000')], { masks: [maskOf(type)] })])
  expect([picture.at(x, y)[3], picture.at(6, 6)[3]]).toEqual([255, 0])
})

test('rows blend by their own mode, also in the darks and along an outline', async () => {
  await useBackEnd('webgl')
  expect((await draw([box([paint('#101010'), createFill('invert', { blendMode: 'soft-light' })])])).at(9, 9)).toSatisfy(
    (pixel) => near(pixel, [48, 48, 48]),
  )
  const edgeOf = async (blendMode: string) =>
    (await draw([box([paint('#808080'), createFill('inner-glow', { blendMode })], { x: 20, width: 100 })])).at(
      22,
      60,
    )[0]
  expect([(await edgeOf('normal')) > 140, (await edgeOf('multiply')) < 128]).toEqual([true, true])
})

const isInk = ([, , , alpha]: number[]) => alpha! > 128
test('rows on centred letters lie over the letters', async () => {
  await useBackEnd('webgl')
  const drawWith = (row?: Fill) => draw([words({ align: 'center', fills: [paint('#ffffff'), ...(row ? [row] : [])] })])
  const shaded = await drawWith(createFill('vignette', { vignette: { amount: 100, size: 90, roundness: 100 } }))
  const lit = (x: number) => shaded.share({ ...whole, x, width: 120 }, (pixel) => isInk(pixel) && pixel[0] > 128)
  expect(lit(0)).toBeGreaterThan(0.005)
  expect(lit(120) / lit(0)).toBeCloseTo(1, 0)
  const once = createFill('repeater')
  Object.assign(once.repeater!, { columns: 1, rows: 1 })
  expect((await drawWith(once)).share(whole, isInk)).toBeCloseTo((await drawWith()).share(whole, isInk), 2)
})

test('a button shows its words once, distorted words follow their build, and a stroke leaves no seam', async () => {
  await useBackEnd('webgl')
  const { text } = words({ content: 'One\nTwo', fontSize: 30, align: 'left' })
  const whiteIn = async (more: object) =>
    (await draw([box([paint('#000000')], { text, ...more })])).share(whole, ([red]) => red > 128)
  expect(await whiteIn({ action: { type: 'vote' } })).toBe(await whiteIn({}))
  const textBuild = resolveTextBuild({ globalDefault: { type: 'fade', durationMs: 1000 } })
  const inkAt = async (motionTimeMs: number) =>
    (await draw([words({}, { distort })], { textBuild, motionTimeMs })).share(whole, isInk)
  expect([await inkAt(0), (await inkAt(5000)) > 0.02]).toEqual([0, true])
  const strokes = [{ id: 's', enabled: true, paint: paint('#000000'), opacity: 1, width: 12, offset: 0, dash: null }]
  const outlined = await draw([words({ content: 'VV', fills: [paint('#000000')], strokes })], {
    backgroundColor: '#ffffff',
  })
  const redAt = (x: number) => outlined.at(x, 40)[0]
  const row = Array.from({ length: 230 }, (_, at) => at + 3)
  expect(row.filter((x) => redAt(x) < 10).length).toBeGreaterThan(60)
  expect(row.filter((x) => redAt(x) > 25 && redAt(x - 3) < 10 && redAt(x + 3) < 10)).toEqual([])
})
