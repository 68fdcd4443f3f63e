import { afterAll, expect, test, vi } from 'vitest'
import { createFill } from '../../src/fills/createFill.ts'
import { getEffectParamDefs } from '../../src/fills/effectCatalog.ts'
import type { Fill, GenerativeRecipe, ParamMap } from '../../src/fills/fill.ts'
import { createMotionFillProps } from '../../src/fills/fillMenu.ts'
import { createMotionRecipe, listGenerators } from '../../src/fills/generators/registry.ts'
import type { ManifestParamDef } from '../../src/fills/parameterSchemas.ts'
import { warpManifests } from '../../src/fills/warpManifests.ts'
import { createShapeLayer } from '../../src/layers/factories.ts'
import type { Layer } from '../../src/layers/layer.ts'
import { RenderEngine } from '../../src/renderer/engine/RenderEngine.ts'
import { near, readPicture, type Picture } from './picture.ts'

const slide = { width: 640, height: 360 }
const size = { width: 96, height: 54 }
const whole = { x: 0, y: 0, ...size }
const slow = { timeout: 600_000 }

const box = (fills: Fill[], type = 'rect') =>
  ({ ...createShapeLayer(0, 0, 'rect'), ...slide, shape: { type, fills } }) as Layer
function motion(id: string, params: ParamMap = {}, fields: GenerativeRecipe = {}): Fill {
  const recipe = createMotionRecipe(id)!
  return createFill('video', createMotionFillProps({ ...recipe, params: { ...recipe.params, ...params }, ...fields }))
}
const color = (value: string) => createFill('color', { color: value })
const pattern = motion('paper.waves', { scale: 2.5, proportion: 0.5, softness: 0.4, rotation: 20 })
function row(type: string, params: ParamMap = {}): Fill {
  const fill = createFill(type)
  Object.assign((fill.warp ?? fill.effect)!.params, params)
  return fill
}
const warped = (type: string, params?: ParamMap) =>
  box([pattern, row(type, params)], /heat|gem|metal/.test(type) ? 'ellipse' : 'rect')

let engine = new RenderEngine()
async function useBackEnd(rendererPreference: 'webgl' | 'webgpu') {
  if (engine.isInitialized && engine.rendererKind === rendererPreference) return
  await engine.destroy()
  engine = new RenderEngine()
  await engine.init({ ...size, resolution: 1, rendererPreference })
}
afterAll(() => engine.destroy())

async function draw(layer: Layer, motionTimeMs = 7300, shown = size): Promise<Picture> {
  const options = { ...shown, sourceCanvasSize: slide, mimeType: 'image/png', motionTimeMs, backgroundColor: '#000000' }
  return readPicture(await engine.renderDetachedToBlob([layer], options))
}
function apart(one: Picture, other: Picture, tolerance = 1): number {
  let at = -1
  return one.share(whole, (pixel) => !near(pixel, other.at(++at % size.width, Math.floor(at / size.width)), tolerance))
}

test('every generator and warp shows a picture, the same on WebGPU as on WebGL', slow, async () => {
  const cases = [
    ...listGenerators().map(({ id }) => [id, box([motion(id)])] as const),
    ...Object.keys(warpManifests).map((type) => [type, warped(type)] as const),
  ]
  // In this order: a WebGL renderer made first breaks a WebGPU one in the same page.
  await useBackEnd('webgpu')
  const first: Picture[] = []
  for (const [, layer] of cases) first.push(await draw(layer))
  await useBackEnd('webgl')
  for (const [index, [name, layer]] of cases.entries()) {
    const picture = await draw(layer)
    expect
      .soft(
        picture.share(whole, (pixel) => near(pixel, picture.at(0, 0), 3)),
        name,
      )
      .toBeLessThan(0.999)
    expect.soft(apart(picture, first[index]!, 12), name).toBeLessThan(0.03)
  }
})

/** What other parameters need before they show. */
const showing: Record<string, ParamMap> = {
  'paper.static-radial-gradient': { distortion: 0.6 },
  'paper.spiral': { noise: 0.5 },
  'paper.dot-grid': { size: 14 },
  'paper.dithering fit': { shape: 'wave' },
  'paper.pulsing-border': { thickness: 0.4, pulse: 0.8 },
  'kaleidoscope cell': { mode: 'square' },
  'tunnel room': { shape: 'square' },
  lens: { noise: 30 },
  ...Object.fromEntries(
    ['ink', 'inkContrast', 'softness', 'gridNoise', 'colorC', 'colorM', 'colorY', 'colorK'].map((key) => [
      `dot ${key}`,
      { mode: 1 },
    ]),
  ),
}

/** The parameters that leave the picture as it is when they are changed. */
async function deadParams(name: string, changes: [string, ParamMap[string]][], layerWith: (params: ParamMap) => Layer) {
  const dead: string[] = []
  const plain = await draw(layerWith({ ...showing[name] }))
  for (const [key, value] of changes) {
    const needed = showing[`${name} ${key}`]
    const before = needed ? await draw(layerWith(needed)) : plain
    if (!apart(before, await draw(layerWith({ ...showing[name], ...needed, [key]: value }))))
      dead.push(`${name} ${key}`)
  }
  return dead
}
const inRange = (min: number, max: number, now: number) =>
  min + (max - min) * (now - min < (max - min) / 2 ? 0.83 : 0.17)
const changesOf = (params: readonly ManifestParamDef[], now: ParamMap) =>
  params.map(({ key, options, min, max }): [string, string | number] => [
    key,
    options ? options.findLast(([value]) => value !== now[key])![0] : inRange(min!, max!, now[key] as number),
  ])

test('every parameter of every generator, warp and paper effect changes the picture', slow, async () => {
  await useBackEnd('webgl')
  const dead: string[] = []
  for (const { id, params } of listGenerators())
    dead.push(
      ...(await deadParams(id, changesOf(params, createMotionRecipe(id)!.params), (set) => box([motion(id, set)]))),
    )
  for (const { id, params } of Object.values(warpManifests))
    dead.push(...(await deadParams(id, changesOf(params, row(id).warp!.params), (set) => warped(id, set))))
  for (const type of ['dot', 'lens', 'dither', 'paper-texture']) {
    const changes = getEffectParamDefs(type)!.map((param): [string, ParamMap[string]] => {
      if (param.kind === 'slider') return [param.key, inRange(param.min, param.max, param.default)]
      if (param.kind === 'choice') return [param.key, param.options.find(([value]) => value !== param.default)![0]]
      return [param.key, { toggle: !param.default, angle: 50, color: '#ff0080' }[param.kind]]
    })
    const coarse = (
      { dot: { scale: 10 }, dither: { pxSize: 16, colorSteps: 5 }, 'paper-texture': { crumples: 50 } } as Record<
        string,
        ParamMap
      >
    )[type]
    const colorful = motion(
      'paper.swirl',
      {},
      { colors: ['#000', '#fff', '#0cf', '#f2a', '#fe0'].map((one) => ({ color: one })) },
    )
    dead.push(...(await deadParams(type, changes, (set) => box([colorful, row(type, { ...coarse, ...set })]))))
  }
  expect(dead).toEqual([])
})

test('every shape of a generator shows', slow, async () => {
  await useBackEnd('webgl')
  for (const id of ['paper.grain-gradient', 'paper.dithering', 'paper.warp'])
    for (const [shape] of listGenerators()
      .find((one) => one.id === id)!
      .params.find(({ key }) => key === 'shape')!.options!) {
      const picture = await draw(box([motion(id, { shape })]))
      const flat = picture.share(whole, (pixel) => near(pixel, picture.at(0, 0), 24))
      expect.soft(flat, `${id} ${shape}`).toBeLessThan(0.97)
    }
})

test('the clouds of a dither move and fit as other patterns do', async () => {
  await useBackEnd('webgl')
  const clouds = (params: ParamMap) => draw(box([motion('paper.dithering', { pxSize: 20, ...params })]))
  const [still, moved] = [await clouds({}), await clouds({ offsetX: 0.25 })]
  let at = -1
  const alike = still.share({ ...whole, width: 72 }, (pixel) =>
    near(pixel, moved.at(24 + (++at % 72), Math.floor(at / 72)), 12),
  )
  expect(alike).toBeGreaterThan(0.97)
  expect(apart(still, await clouds({ fit: 'cover' }))).toBe(0)
})

test('our own programs draw what their formulas say', async () => {
  await useBackEnd('webgl')
  const colors = ['#ff0000', '#0000ff', '#00ff00', '#ffffff'].map((one) => ({ color: one }))
  const middleOf = async (...fills: Fill[]) => (await draw(box(fills))).at(48, 27)
  // Without light only the ground is left, half-way from its top to its bottom colour.
  expect(await middleOf(motion('aurora', { width: 0 }, { colors }))).toSatisfy((pixel) => near(pixel, [125, 0, 130], 4))
  expect(await middleOf(motion('glow', { size: 0, streak: 0 }, { colors }))).toSatisfy((pixel) =>
    near(pixel, [125, 0, 130], 4),
  )
  expect(await middleOf(color('#ffffff'), row('tunnel', { wobble: 0, fog: 1 }))).toSatisfy((pixel) =>
    near(pixel, [30, 5, 5], 3),
  )
  const calm = await draw(warped('water', { waves: 0, caustic: 0, highlights: 0 }))
  expect(apart(calm, await draw(box([pattern])), 12)).toBeLessThan(0.02)
  const pane = await draw(box([color('#ffffff'), row('glass', { highlights: 0, shadows: 0 })]))
  expect(pane.share(whole, (pixel) => near(pixel, [255, 255, 255], 3))).toBe(1)
  const folded = await draw(warped('kaleidoscope', { turn: 0, segments: 4 }))
  expect([10, 25, 40].filter((x) => !near(folded.at(x, 12), folded.at(95 - x, 41), 12))).toEqual([])
})

test('a still marker freezes its whole layer, and nothing else stands still', async () => {
  await useBackEnd('webgl')
  const layerWith = (fields: GenerativeRecipe) => box([motion('aurora', {}, fields), motion('rain'), row('water')])
  const [moving, frozen] = [layerWith({}), layerWith({ still: { t: 3 } })]
  expect(apart(await draw(moving, 3000), await draw(moving, 9000))).toBeGreaterThan(0.1)
  expect(apart(await draw(moving, 3000), await draw(frozen, 9000))).toBe(0)
  const repaints = async (layer: Layer) => {
    await engine.render([layer], { sourceCanvasSize: slide })
    await engine.garbage.flush(engine.app!)
    const before = engine.generativeAnimator.getRevision()
    engine.generativeAnimator.tick(engine.generativeAnimator.showTimeSec + 1)
    return engine.generativeAnimator.getRevision() > before
  }
  expect([await repaints(moving), await repaints(frozen), await repaints(box([pattern, row('glass')]))]).toEqual([
    true,
    false,
    false,
  ])
})

test('rain lets a picture through and keeps to its seed; a wild count and an unknown generator do no harm', async () => {
  await useBackEnd('webgl')
  const rainy = (fields: GenerativeRecipe, params = {}) => draw(box([color('#206020'), motion('rain', params, fields)]))
  const first = await rainy({ seed: 5 })
  expect(first.share(whole, ([red, green]) => green > red + 30)).toBeGreaterThan(0.95)
  expect([apart(first, await rainy({ seed: 5 })), apart(first, await rainy({ seed: 6 })) > 0.1]).toEqual([0, true])
  expect(apart(await rainy({}, { count: 1e9 }), await rainy({}, { count: 3000 }))).toBe(0)
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const unknown = box([motion('rain', {}, { generator: 'of-tomorrow', colors: [{ color: '#ff0000' }] })])
  expect([(await draw(unknown)).at(9, 9), (await draw(unknown)).at(9, 9)]).toEqual(Array(2).fill([255, 0, 0, 255]))
  expect(warn.mock.calls.filter(([text]) => String(text).includes('No renderer for generator'))).toHaveLength(1)
  warn.mockRestore()
})

test('a drifting lens moves, and paper effects look alike at every zoom', slow, async () => {
  await useBackEnd('webgl')
  const lens = row('lens')
  lens.effect!.drift = { spread: { amount: 0.6, period: 4 } }
  expect(apart(await draw(box([pattern, lens]), 1000), await draw(box([pattern, lens]), 3000))).toBeGreaterThan(0.05)
  const rows = [
    row('dot', { scale: 8 }),
    row('dot', { mode: 1, scale: 6 }),
    row('lens'),
    row('dither', { pxSize: 20 }),
    row('paper-texture'),
  ]
  for (const effect of rows) {
    const layer = box([motion('mesh', {}, { renderScale: 1 }), effect])
    const [small, large] = [
      await draw(layer, 0, { width: 320, height: 180 }),
      await draw(layer, 0, { width: 1280, height: 720 }),
    ]
    let at = -1
    const alike = small.share({ x: 0, y: 0, width: 320, height: 180 }, (pixel) =>
      near(pixel, large.at((++at % 320) * 4 + 2, Math.floor(at / 320) * 4 + 2), 40),
    )
    expect.soft(alike, effect.type).toBeGreaterThan(0.88)
  }
})

test('in an editor the motion goes on from where it is when its speed is changed', async () => {
  await useBackEnd('webgl')
  engine.setEditorVideoHold(true)
  const fill = motion('paper.swirl')
  const shownWith = async (speed: number) => {
    await engine.render([box([{ ...motion('paper.swirl', {}, { speed }), id: fill.id }])], { sourceCanvasSize: slide })
    engine.generativeAnimator.tick(5000)
    engine.present()
    return readPicture(await engine.exportToBlob())
  }
  expect(apart(await shownWith(1), await shownWith(2.5), 12)).toBeLessThan(0.01)
  engine.setEditorVideoHold(false)
})

test('two hundred changes between slides with generators and warps leave no texture behind', slow, async () => {
  await useBackEnd('webgl')
  const slides = [
    box([motion('aurora')]),
    warped('tunnel'),
    box([motion('snow')]),
    warped('water'),
    box([motion('paper.warp'), motion('embers')]),
  ]
  const countAfter = async (changes: number) => {
    for (let change = 0; change < changes; change++)
      await engine.render([slides[change % slides.length]!], { sourceCanvasSize: slide })
    await engine.render([], { sourceCanvasSize: slide })
    engine.present()
    await expect.poll(() => engine.generativeLive.size).toBe(0)
    return engine.getTextureCacheSize()
  }
  const before = await countAfter(10)
  expect(await countAfter(200)).toBeLessThanOrEqual(before)
})
