import { WebGLRenderer } from 'pixi.js'
import { afterEach, beforeAll, expect, it, vi } from 'vitest'
import { createImageLayer, createShapeLayer, createTextLayer } from '../../src/layers/factories.ts'
import type { Layer } from '../../src/layers/layer.ts'
import type { SlideRenderState } from '../../src/layers/renderState.ts'
import { cutTransition } from '../../src/motion/resolved.ts'
import { rendererPorts } from '../../src/renderer/ports.ts'
import { before, frame, pause, startOutput } from './output.ts'
import type { Rgba } from './picture.ts'

const size = { width: 640, height: 360 }
const dissolve = { preset: 'dissolve', durationMs: 400 }
const words = (text: string): Layer => ({ ...createTextLayer(20, 200, text), id: text, width: 600, zIndex: 2 })
const slide = (key: string, color: string, more: Partial<SlideRenderState> = {}): SlideRenderState => ({
  layers: [{ ...createShapeLayer(0, 0, 'rect', [], color), width: 640, height: 180, id: key }, words(key)],
  backgroundColor: '#404040',
  backgroundEnabled: true,
  backgroundUrl: null,
  ...size,
  slideKey: key,
  motion: dissolve,
  backgroundMotion: dissolve,
  ...more,
})
let textures = 0

beforeAll(() => {
  const count = (by: number) => (values: unknown[]) => {
    textures += by
    return values
  }
  before(WebGL2RenderingContext.prototype, 'createTexture', count(1))
  before(WebGL2RenderingContext.prototype, 'deleteTexture', count(-1))
})
afterEach(() => vi.restoreAllMocks())

it('dissolves from slide to slide without a dark frame, and loses none of the time to new texts', async () => {
  const { states, at } = await startOutput(slide('one', '#ff0000'))
  expect(at(300, 90)).toEqual([255, 0, 0, 255])
  expect(at(630, 350)).toEqual([64, 64, 64, 255])
  const film: Rgba[] = []
  const record = async (isOver: () => boolean) => {
    do {
      await frame()
      film.push(at(300, 90))
      expect(at(630, 350)).toEqual([64, 64, 64, 255])
    } while (!isOver())
  }
  states.set(slide('two', '#00ff00'))
  const clickedAt = performance.now()
  await record(() => performance.now() > clickedAt + 200)
  // Long, so that a busy machine shows some of it too.
  states.set(slide('three', '#0000ff', { motion: { ...dissolve, durationMs: 1500 } }))
  await record(() => film.at(-1)![2] === 255)
  for (const [red, green, blue] of film) expect(red + green + blue).toBeGreaterThan(245)
  expect(film.find(([, , blue]) => blue > 0)![2]).toBeLessThan(128)
})

it('asks for no frames while nothing changes, and shows the next slide all the same', async () => {
  const { states, at } = await startOutput(slide('one', '#ff0000'))
  const ask = vi.spyOn(globalThis, 'requestAnimationFrame')
  // A busy machine needs a while to come to rest.
  const rests = async () => {
    ask.mockClear()
    await pause(600)
    expect(ask.mock.calls.length).toBeLessThanOrEqual(1)
  }
  await vi.waitFor(rests)
  ask.mockClear()
  const paint = vi.spyOn(WebGL2RenderingContext.prototype, 'drawElements')
  await pause(1500)
  expect(ask.mock.calls.length).toBeLessThanOrEqual(2)
  expect(paint).not.toHaveBeenCalled()
  states.set(slide('two', '#00ff00', { motion: { preset: 'cut', durationMs: 0 } }))
  await vi.waitFor(() => expect(at(300, 90)).toEqual([0, 255, 0, 255]))
})

it('moves a layer that has a motion of its own, for as long as it is up', async () => {
  const bar: Layer = { ...createShapeLayer(220, 160, 'rect', [], '#ffffff'), id: 'bar', width: 200, height: 40 }
  const { states, at } = await startOutput(slide('one', '#ff0000', { layers: [bar] }))
  expect(at(230, 180)).toEqual([255, 255, 255, 255])
  states.set(slide('two', '#ff0000', { layers: [{ ...bar, motion: { preset: 'spin', speed: 4 } }] }))
  // A quarter of a turn later it stands upright.
  await vi.waitFor(() => expect([at(230, 180)[0], at(320, 100)[0]]).toEqual([64, 255]), 10_000)
  // It has no edge to hide: its size stays.
  const other = await startOutput(slide('one', '#ff0000', { layers: [{ ...bar, motion: { preset: 'drift' } }] }))
  expect([other.at(320, 180), other.at(180, 180)]).toEqual([
    [255, 255, 255, 255],
    [64, 64, 64, 255],
  ])
})

it('covers the change to another slide size, and comes back after a lost graphics device', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { element, states, at } = await startOutput(slide('one', '#ff0000'))
  states.set(slide('tall', '#00ff00', { width: 360, height: 640 }))
  expect(at(300, 90)).toEqual([255, 0, 0, 255])
  await vi.waitFor(() => expect(at(180, 90)).toEqual([0, 255, 0, 255]))
  const canvas = element.querySelector('canvas')!
  expect([canvas.width, canvas.height]).toEqual([360, 640])
  canvas.getContext('webgl2')!.getExtension('WEBGL_lose_context')!.loseContext()
  await vi.waitFor(() => {
    expect(element.querySelectorAll('canvas')).toHaveLength(1)
    expect(element.querySelector('canvas')).not.toBe(canvas)
    expect(at(180, 90)).toEqual([0, 255, 0, 255])
  }, 5000)
})

it('builds the next slide out of sight, and shows another one all the same', async () => {
  const { states, renderer, at } = await startOutput(slide('one', '#ff0000'))
  const [two, three] = [slide('two', '#00ff00'), slide('three', '#0000ff')]
  await renderer.prewarm(two)
  await pause(100)
  expect(at(300, 90)).toEqual([255, 0, 0, 255])
  states.set(two)
  await renderer.prewarm(two)
  await vi.waitFor(() => expect(at(300, 90)).toEqual([0, 255, 0, 255]), { timeout: 5000 })
  await renderer.prewarm(slide('never', '#ffffff'))
  states.set(three)
  await vi.waitFor(() => expect(at(300, 90)).toEqual([0, 0, 255, 255]), { timeout: 5000 })
})

it('builds the next slide while one that was passed by still waits for its picture', async () => {
  const { renderer } = await startOutput(slide('one', '#ff0000'))
  const record = vi.spyOn(rendererPorts.health, 'record')
  const load = vi.spyOn(globalThis, 'fetch').mockReturnValue(new Promise(() => {}))
  const picture = { ...createImageLayer('https://slow.example/never.png', size, size), id: 'picture' }
  void renderer.prewarm(slide('passed', '#00ff00', { layers: [picture] }))
  await vi.waitFor(() => expect(load).toHaveBeenCalled(), { timeout: 5000 })
  await renderer.prewarm(slide('next', '#0000ff'))
  expect(record).toHaveBeenCalledWith('prerender.staged', expect.objectContaining({ key: 'next', layers: 2 }))
})

it('holds no more textures after sixty slides than after ten', async () => {
  let shown: () => void = () => {}
  const options = { resolution: 1 / 4, onShown: () => shown() }
  const { states, renderer } = await startOutput(slide('first', '#ff0000'), options)
  const change = async (index: number) => {
    const isShown = new Promise<void>((resolve) => (shown = resolve))
    const next = slide(`slide ${index}`, '#00ff00', { motion: { preset: 'dissolve', durationMs: 20 } })
    if (index % 2) await renderer.prewarm(next)
    states.set(next)
    await isShown
  }
  for (let index = 0; index < 10; index++) await change(index)
  const before = textures
  for (let index = 10; index < 60; index++) await change(index)
  expect(textures - before).toBeLessThan(12)
})

it('draws no more pixels than it shows, also after a resize, and paints a cut once', async () => {
  const cut = (backgroundColor: string): SlideRenderState => ({
    layers: [],
    width: 640,
    height: 360,
    backgroundColor,
    backgroundEnabled: true,
    backgroundUrl: null,
    slideKey: backgroundColor,
    motion: cutTransition,
    backgroundMotion: cutTransition,
  })
  const { element, states, at } = await startOutput(cut('#ff0000'))
  for (const [shown, drawn] of [
    [320, 320],
    [200, 200],
    [900, 640],
    // Its height is no whole number of pixels.
    [333, 333],
  ] as const) {
    element.style.cssText = `position:relative;width:${shown}px;height:${shown}px`
    await expect
      .poll(() => [element.querySelector('canvas')!.width, at(drawn - 2, 20)])
      .toEqual([drawn, [255, 0, 0, 255]])
  }
  const paints = vi.spyOn(WebGLRenderer.prototype, 'render')
  // A busy machine may still paint for the last size.
  await vi.waitFor(async () => {
    paints.mockClear()
    await pause(500)
    expect(paints).not.toHaveBeenCalled()
  })
  states.set(cut('#0000ff'))
  await expect.poll(() => at(20, 20)).toEqual([0, 0, 255, 255])
  await pause(500)
  expect(paints).toHaveBeenCalledOnce()
  paints.mockRestore()
})

it('dissolves to another background under a slide that cuts', async () => {
  const over = (key: string, color: string): SlideRenderState => {
    const background = {
      ...createShapeLayer(0, 0, 'rect', [], color),
      ...size,
      tier: 'background',
      zIndex: -1,
    } as Layer
    const cut = slide(key, color, { motion: cutTransition, backgroundMotion: { ...dissolve, durationMs: 2000 } })
    return { ...cut, layers: [background, ...cut.layers] }
  }
  const { states, at } = await startOutput(over('one', '#ff0000'))
  expect(at(630, 350)).toEqual([255, 0, 0, 255])
  states.set(over('two', '#0000ff'))
  while (at(300, 90)[2] < 255) await frame()
  expect(at(630, 350)[0]).toBeGreaterThan(128)
  while (at(630, 350)[2] < 255) {
    const [red, , blue] = at(630, 350)
    expect(red + blue).toBeGreaterThan(245)
    await frame()
  }
})
