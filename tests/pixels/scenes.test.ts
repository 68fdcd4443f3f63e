import { afterEach, expect, it, vi } from 'vitest'
import { createShapeLayer, createTextLayer } from '../../src/layers/factories.ts'
import type { Layer } from '../../src/layers/layer.ts'
import type { RenderEngine } from '../../src/renderer/engine/RenderEngine.ts'
import { withRenderLock } from '../../src/renderer/gpu/renderLock.ts'
import { rendererPorts } from '../../src/renderer/ports.ts'
import { ensureFontReady } from '../../src/services/fonts/fontReadiness.ts'
import { readPicture, renderPng, testEngine } from './picture.ts'

const size = { width: 320, height: 180 }
const slide = (id: string, color: string, place: Partial<Layer> = {}): Layer[] => [
  { ...createShapeLayer(0, 0, 'rect', [], color), ...size, id, ...place },
  { ...createTextLayer(20, 20, id), id: `${id}-text`, zIndex: 5 },
]
const pixel = async (engine: RenderEngine, x = 300, y = 170) =>
  (await readPicture(await engine.exportToBlob())).at(x, y)

afterEach(() => vi.restoreAllMocks())

it('takes a prepared slide on stage without building it again', async () => {
  // A font that arrives in between has every text built anew.
  await ensureFontReady('Arial', 400, 'normal')
  const engine = await testEngine()
  const next = slide('next', '#00ff00')
  await engine.render(slide('now', '#ff0000'), { sourceCanvasSize: size })
  expect(await engine.prewarmScene('next', next, { sourceCanvasSize: size })).toBe(true)
  expect(await engine.prewarmScene('next', next, { sourceCanvasSize: size })).toBe(true)
  expect(await pixel(engine)).toEqual([255, 0, 0, 255])
  const builds = engine.layerBuildCount
  await engine.render(next, { sourceCanvasSize: size })
  expect(engine.layerBuildCount).toBe(builds)
  expect(await pixel(engine)).toEqual([0, 255, 0, 255])
})

it('ends with the newest slide, also when that comes between two passes', async () => {
  const engine = await testEngine()
  const [first, second] = ['#ff0000', '#00ff00'].map((color) => engine.render(slide(color, color)))
  await first
  await Promise.all([engine.render(slide('newest', '#0000ff')), second])
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect(await pixel(engine)).toEqual([0, 0, 255, 255])
})

it('drops a prepared slide when a theme changes', async () => {
  const engine = await testEngine()
  const record = vi.spyOn(rendererPorts.health, 'record')
  const next = slide('themed', '#0000ff')
  expect(await engine.prewarmScene('themed', next, { sourceCanvasSize: size })).toBe(true)
  const builds = engine.layerBuildCount
  engine.resolverCtx = { activeThemeId: 'dark', themeSwatches: { dark: { ink: { value: '#fff' } } } }
  await engine.render(next, { sourceCanvasSize: size })
  expect(record).toHaveBeenCalledWith('prerender.stale', { key: 'themed' })
  expect(engine.layerBuildCount).toBe(builds + 2)
  engine.resolverCtx = {}
})

it('paints the colour that a swatch has now, on the canvas and in stills', async () => {
  const engine = await testEngine()
  const [layer] = slide('linked', '#ff0000')
  const colorRef = { swatchId: 'ink', source: 'project' as const }
  const fills = layer!.shape!.fills!.map((fill) => ({ ...fill, colorRef }))
  const linked = [{ ...layer!, shape: { ...layer!.shape!, fills } }]
  const drawn: unknown[] = []
  for (const value of [null, '#00ff00', '#0000ff']) {
    engine.resolverCtx = value ? { projectSwatches: { ink: { value } } } : {}
    await engine.render(linked, { sourceCanvasSize: size })
    const still = await renderPng(linked, size, { resolverCtx: engine.resolverCtx })
    drawn.push([await pixel(engine), still.at(300, 170)])
  }
  const builds = engine.layerBuildCount
  engine.resolverCtx = { projectSwatches: { ink: { value: '#0000ff' }, other: { value: '#ffffff' } } }
  await engine.render(linked, { sourceCanvasSize: size })
  expect(engine.layerBuildCount).toBe(builds)
  engine.resolverCtx = {}
  const [red, green, blue] = [0, 1, 2].map((channel) =>
    [0, 1, 2, 3].map((at) => (at === channel || at === 3 ? 255 : 0)),
  )
  expect(drawn).toEqual([red, green, blue].map((color) => [color, color]))
})

it('goes on painting live while an export holds the page, and leaves no trace of it', async () => {
  const engine = await testEngine()
  await engine.render(slide('live', '#ff0000'))
  engine.setSlideMotion({ alpha: 1, scale: 1, dx: 100, dy: 0 })
  const options = { ...size, sourceCanvasSize: size, mimeType: 'image/png' }
  const still = engine.renderDetachedToBlob(slide('still', '#0000ff'), options)
  engine.setSlideMotion({ alpha: 1, scale: 1, dx: 50, dy: 0 })
  expect(engine.present()).toBe(true)
  expect((await readPicture(await still)).at(10, 170)).toEqual([0, 0, 255, 255])
  expect(await pixel(engine, 40, 170)).not.toEqual([255, 0, 0, 255])
  expect(await pixel(engine, 60, 170)).toEqual([255, 0, 0, 255])
  engine.setSlideMotion(null)
  expect(await pixel(engine, 10, 170)).toEqual([255, 0, 0, 255])
})

it('stacks scenes by their order, and never shows a half-built one', async () => {
  const engine = await testEngine()
  await engine.render(slide('middle', '#ff0000', { width: 100 }), { backgroundColor: 'transparent' })
  engine.createScene('overlay', { order: 1 })
  engine.createScene('background', { order: -1, localBackdrop: true })
  await engine.render(slide('top', '#00ff00', { width: 50 }), { scene: 'overlay' })
  await engine.render([], { scene: 'background', backgroundColor: '#0000ff' })
  const colors = async () => {
    const picture = await readPicture(await engine.exportToBlob())
    return [25, 75, 300].map((x) => picture.at(x, 170).slice(0, 3).join())
  }
  expect(await colors()).toEqual(['0,255,0', '255,0,0', '0,0,255'])
  const pass = engine.render(slide('changed', '#ffffff'), { scene: 'overlay' })
  expect(engine.present()).toBe(true)
  expect(await colors()).toEqual(['0,255,0', '255,0,0', '0,0,255'])
  await pass
  expect(await colors()).toEqual(['255,255,255', '255,255,255', '255,255,255'])
  await engine.destroyScene('overlay')
  await engine.render(slide('gone', '#123456'), { scene: 'overlay' })
  expect(await colors()).toEqual(['255,0,0', '255,0,0', '0,0,255'])
  await expect(engine.destroyScene('default')).rejects.toThrow('torn down by destroy()')
  await engine.destroyScene('background')
})

it('releases whoever waits for a scene that ends', async () => {
  const engine = await testEngine()
  engine.createScene('short')
  const first = withRenderLock('test', () => new Promise((resolve) => setTimeout(resolve, 20)))
  const requests = [1, 2].map((step) => engine.render(slide(`s${step}`, '#ffffff'), { scene: 'short' }))
  await Promise.all([first, engine.destroyScene('short'), ...requests])
  expect(engine.scenes.size).toBe(1)
})

it('holds no more textures after 1,000 slide changes than after 20', async () => {
  const engine = await testEngine()
  const change = (index: number) => engine.render(slide(`slide ${index}`, '#336699'), { sourceCanvasSize: size })
  for (let index = 0; index < 20; index++) await change(index)
  const [textures, nodes] = [engine.getTextureCacheSize(), engine.getSceneChildCount()]
  for (let index = 20; index < 1000; index++) await change(index)
  expect(engine.getTextureCacheSize()).toBeLessThanOrEqual(textures + 2)
  expect(engine.getSceneChildCount()).toBe(nodes)
  expect(engine.garbage.size).toBeLessThanOrEqual(4)
})
