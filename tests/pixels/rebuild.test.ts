import { ColorMatrixFilter } from 'pixi.js'
import { afterEach, expect, it, vi } from 'vitest'
import { createShapeLayer, createTextLayer } from '../../src/layers/factories.ts'
import type { Layer } from '../../src/layers/layer.ts'
import type { RenderEngine } from '../../src/renderer/engine/RenderEngine.ts'
import { rendererPorts } from '../../src/renderer/ports.ts'
import { near, readPicture, renderPng, testEngine } from './picture.ts'

const size = { width: 320, height: 180 }
const rect = (id: string, color: string, place: Partial<Layer> = {}): Layer => ({
  ...createShapeLayer(0, 0, 'rect', [], color),
  id,
  width: 40,
  height: 40,
  ...place,
})
const shown = async (engine: RenderEngine) => readPicture(await engine.exportToBlob())
/** How many layers a step builds, and how often it paints. */
async function cost(engine: RenderEngine, step: () => Promise<unknown>) {
  const [builds, paints] = [engine.layerBuildCount, engine.presentsPainted]
  await step()
  return { builds: engine.layerBuildCount - builds, paints: engine.presentsPainted - paints }
}

afterEach(() => vi.restoreAllMocks())

it('builds only the layer that changed, and nothing for one that only moved', async () => {
  const engine = await testEngine()
  const layers = Array.from({ length: 100 }, (_, index) =>
    rect(`r${index}`, '#ff0000', {
      x: (index % 10) * 20,
      y: Math.floor(index / 10) * 16,
      width: 10,
      height: 10,
      zIndex: index,
    }),
  )
  expect(await cost(engine, () => engine.render(layers))).toEqual({ builds: 100, paints: 1 })
  expect(await cost(engine, () => engine.render(layers))).toEqual({ builds: 0, paints: 0 })
  const moved = layers.with(50, { ...layers[50]!, x: 290, rotation: 10, opacity: 0.9 })
  expect(await cost(engine, () => engine.render(moved))).toEqual({ builds: 0, paints: 1 })
  expect((await shown(engine)).at(295, 85)[0]).toBeGreaterThan(200)
  const [green] = rect('', '#00ff00').shape!.fills!
  const recoloured = moved.with(50, { ...moved[50]!, shape: { ...moved[50]!.shape!, fills: [green!] } })
  expect(await cost(engine, () => engine.render(recoloured))).toEqual({ builds: 1, paints: 1 })
  expect((await shown(engine)).at(295, 85)[1]).toBeGreaterThan(200)
})

it('draws a lyric anew whose short hash would be the same', async () => {
  const engine = await testEngine()
  const line = { ...createTextLayer(10, 10, 'Aa'), id: 'lyric' }
  await engine.render([line])
  const other = { ...line, text: { ...line.text!, content: 'BB' } }
  expect(await cost(engine, () => engine.render([other]))).toEqual({ builds: 1, paints: 1 })
})

it('makes one pass of the requests that come while it renders', async () => {
  const engine = await testEngine()
  const request = (color: string) => engine.render([rect('one', color)])
  const { paints } = await cost(engine, () =>
    Promise.all([request('#111111'), request('#222222'), request('#333333'), request('#4080c0')]),
  )
  expect(paints).toBe(2)
  expect((await shown(engine)).at(20, 20)).toEqual([64, 128, 192, 255])
})

it('fits a canvas from the top left, and places, turns and flips about the pivot', async () => {
  const engine = await testEngine()
  await engine.render([rect('tall', '#ff0000', { width: 1080, height: 1920 })], {
    sourceCanvasSize: { width: 1080, height: 1920 },
  })
  const fitted = await shown(engine)
  expect([fitted.at(2, 90)[0], fitted.at(98, 90)[0], fitted.at(104, 90)[0]]).toEqual([255, 255, 0])
  const bar = { width: 80, height: 20, x: 100, y: 100 }
  const turned = await renderPng([rect('bar', '#ffffff', { ...bar, rotation: 90 })], size)
  expect([turned.at(140, 80)[3], turned.at(110, 110)[3]]).toEqual([255, 0])
  const corner = await renderPng(
    [rect('bar', '#ffffff', { ...bar, rotation: 90, pivotOverride: { x: 0, y: 0 } })],
    size,
  )
  expect([corner.at(90, 170)[3], corner.at(140, 110)[3]]).toEqual([255, 0])
  const skewed = await renderPng([rect('bar', '#ffffff', { ...bar, skewX: 90 })], size)
  expect(skewed.share({ x: 0, y: 0, ...size }, (pixel) => pixel[3] > 0)).toBeLessThan(0.1)
})

it('bends a layer through its corners', async () => {
  const box = rect('box', '#ffffff', { x: 100, y: 40, width: 100, height: 100 })
  const picture = await renderPng([{ ...box, distort: { tl: { x: 0.5, y: 0 }, br: { x: 0, y: 0.4 } } }], size)
  expect([picture.at(115, 50)[3], picture.at(160, 50)[3], picture.at(190, 160)[3]]).toEqual([0, 255, 255])
})

it('keeps the colour of half-transparent paint', async () => {
  const picture = await renderPng([rect('veil', '#ff8000', { opacity: 0.5 })], size)
  expect(near(picture.at(20, 20), [255, 128, 0, 128], 3)).toBe(true)
})

it('filters what lies below an adjustment layer, or only the layer under a clipped one', async () => {
  vi.spyOn(rendererPorts.effects, 'adjustment').mockImplementation((name) => {
    expect(name).toBe('invert')
    const filter = new ColorMatrixFilter()
    filter.negative(false)
    return filter
  })
  const adjust = (isClipped: boolean): Layer => ({
    ...rect('adjust', '#000000', { zIndex: 3 }),
    type: 'adjustment',
    adjustment: { kind: 'invert', isClipped },
  })
  const [red, green, blue] = [
    rect('red', '#ff0000', { zIndex: 1 }),
    rect('green', '#00ff00', { zIndex: 2, x: 100 }),
    rect('blue', '#0000ff', { zIndex: 4, x: 200 }),
  ]
  const engine = await testEngine()
  const colors = async (isClipped: boolean) => {
    await engine.render([red, green, adjust(isClipped), blue])
    const picture = await shown(engine)
    return [picture.at(20, 20), picture.at(120, 20), picture.at(220, 20)].map((pixel) => pixel.slice(0, 3).join())
  }
  expect(await colors(false)).toEqual(['0,255,255', '255,0,255', '0,0,255'])
  expect(await colors(true)).toEqual(['255,0,0', '255,0,255', '0,0,255'])
  await engine.render([red, green, blue])
  expect((await shown(engine)).at(120, 20)).toEqual([0, 255, 0, 255])
})

it('leaves out what is hidden, edited or later in the build, and draws a frame with its children', async () => {
  const engine = await testEngine()
  const group: Layer = { ...rect('group', '#000000'), type: 'group', visible: false }
  const frame: Layer = {
    ...rect('frame', '#000000', { x: 200, y: 100, width: 100, height: 60 }),
    type: 'frame',
    frame: { clipChildren: true, layout: 'free', gap: 0, padding: { top: 0, right: 0, bottom: 0, left: 0 } },
  }
  const layers = [
    group,
    rect('hidden', '#ff0000', { parentId: 'group' }),
    rect('edited', '#ff0000', { x: 50 }),
    { ...rect('later', '#ff0000', { x: 100 }), buildStep: 2 },
    rect('now', '#ff0000', { x: 150 }),
    frame,
    rect('inside', '#00ff00', { parentId: 'frame', x: 10, y: 10 }),
  ]
  await engine.render(layers, { editingLayerIds: new Set(['edited']), buildStep: 1 })
  const picture = await shown(engine)
  expect([20, 70, 120, 170].map((x) => picture.at(x, 20)[0])).toEqual([0, 0, 0, 255])
  expect(picture.at(230, 130)).toEqual([0, 255, 0, 255])
  const inside = { ...layers[6]!, x: 40 }
  expect((await cost(engine, () => engine.render(layers.with(6, inside), { buildStep: 1 }))).builds).toBe(2)
})

it('stretches a layer while it is being resized, about its centre, and builds it at the end', async () => {
  const engine = await testEngine()
  const box = rect('box', '#ff0000', { x: 20, y: 20 })
  await engine.render([box])
  const wide = { ...box, width: 80 }
  const drag = { resizingLayerIds: new Set(['box']) }
  expect((await cost(engine, () => engine.render([wide], drag))).builds).toBe(0)
  const picture = await shown(engine)
  expect([picture.at(22, 40)[0], picture.at(98, 40)[0], picture.at(103, 40)[0]]).toEqual([255, 255, 0])
  expect((await cost(engine, () => engine.render([wide]))).builds).toBe(1)
})

it('shows a background picture, and keeps it while the slide changes', async () => {
  const canvas = new OffscreenCanvas(2, 2)
  const pen = canvas.getContext('2d')!
  pen.fillStyle = '#4080c0'
  pen.fillRect(0, 0, 2, 2)
  const backgroundUrl = URL.createObjectURL(await canvas.convertToBlob())
  const engine = await testEngine()
  await engine.render([rect('one', '#ff0000')], { backgroundUrl })
  const [sprite] = engine.scene().mainContainer!.children
  expect((await shown(engine)).at(200, 100)).toEqual([64, 128, 192, 255])
  await engine.render([rect('two', '#00ff00')], { backgroundUrl })
  expect(engine.scene().mainContainer!.children[0]).toBe(sprite)
  URL.revokeObjectURL(backgroundUrl)
  await engine.render([rect('two', '#00ff00')])
  expect((await shown(engine)).at(200, 100)).toEqual([0, 0, 0, 255])
})
