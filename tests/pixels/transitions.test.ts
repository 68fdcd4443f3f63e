import { Sprite, Texture } from 'pixi.js'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createShapeLayer } from '../../src/layers/factories.ts'
import type { Fill } from '../../src/fills/fill.ts'
import type { Layer } from '../../src/layers/layer.ts'
import type { SlideRenderState } from '../../src/layers/renderState.ts'
import { createTransitionGate } from '../../src/presenting/output/transitionGate.ts'
import type { RenderEngine } from '../../src/renderer/engine/RenderEngine.ts'
import { rendererPorts } from '../../src/renderer/ports.ts'
import { near, readPicture, testEngine } from './picture.ts'

const size = { width: 320, height: 180 }
const box = (id: string, color: string, place: Partial<Layer> = {}): Layer => ({
  ...createShapeLayer(0, 0, 'rect', [], color),
  ...size,
  id,
  ...place,
})
const rest = { alpha: 1, scale: 1, dx: 0, dy: 0 }
let engine: RenderEngine
const show = (layers: Layer[], backgroundColor = 'transparent') =>
  engine.render(layers, { sourceCanvasSize: size, backgroundColor })
const shown = async () => readPicture(await engine.exportToBlob())
const freeze = (options = {}) => engine.setTransitionOverlay(engine.captureFrameSnapshot(), options)

beforeEach(async () => {
  engine = await testEngine()
  engine.setTransitionOverlay(null)
  engine.setSlideMotion(null)
})
afterEach(() => vi.restoreAllMocks())

it('mixes two slides without a dip in brightness or coverage', async () => {
  await show([box('a', '#ff0000')], '#ff0000')
  freeze()
  expect((await shown()).at(50, 50)).toEqual([255, 0, 0, 255])
  await show([box('b', '#0000ff', { width: 160 })], '#00ff00')
  const sums = [
    [0, [255, 0, 0, 255], [255, 0, 0, 255]],
    [0.5, [128, 0, 128, 255], [128, 128, 0, 255]],
    [1, [0, 0, 255, 255], [0, 255, 0, 255]],
  ] as const
  for (const [part, left, right] of sums) {
    engine.setTransitionMix({ incoming: part, outgoing: 1 - part })
    const picture = await shown()
    expect([near(picture.at(50, 50), left, 3), near(picture.at(250, 50), right, 3)]).toEqual([true, true])
  }
  engine.setTransitionMix(null)
  engine.setTransitionOverlay(null)
  expect((await shown()).at(50, 50)).toEqual([0, 0, 255, 255])
})

it('cuts to the next slide when something on the old one has died', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const motion = { preset: 'dissolve', durationMs: 400 }
  const state = (slideKey: string) => ({ ...size, slideKey, layers: [], motion }) as unknown as SlideRenderState
  const gate = createTransitionGate({ current: engine })
  await show([box('a', '#ff0000')])
  gate.onBeforeRender(state('red'))()
  const texture = Texture.from(new OffscreenCanvas(8, 8) as unknown as HTMLCanvasElement, true)
  engine.scene().mainContainer!.addChild(new Sprite({ texture, label: 'dead' }))
  texture.destroy(true)
  const commit = gate.onBeforeRender(state('blue'))
  await show([box('b', '#0000ff')])
  commit()
  expect((await shown()).at(50, 50)).toEqual([0, 0, 255, 255])
  gate.stop()
})

it('begins a change during a running one with exactly what the room sees', async () => {
  await show([box('a', '#ff0000')])
  freeze()
  await show([box('b', '#0000ff')])
  engine.setTransitionMix({ incoming: 0.6, outgoing: 0.4 })
  const before = (await shown()).at(50, 50)
  const frame = engine.captureFrameSnapshot()
  engine.setTransitionMix(null)
  engine.setTransitionOverlay(frame)
  expect(near((await shown()).at(50, 50), before, 2)).toBe(true)
  await show([box('c', '#00ff00')])
  engine.setTransitionMix({ incoming: 0, outgoing: 1 })
  expect(near((await shown()).at(50, 50), before, 2)).toBe(true)
})

it('pushes both slides by the same distance, however small the surface', async () => {
  const large = { width: 640, height: 360 }
  const render = (layers: Layer[]) => engine.render(layers, { sourceCanvasSize: large, backgroundColor: 'transparent' })
  await render([box('a', '#ff0000', large)])
  freeze()
  await render([box('b', '#0000ff', large)])
  engine.setTransitionOverlayState({ ...rest, dx: -320 })
  engine.setSlideMotion({ ...rest, dx: 320 })
  const picture = await shown()
  expect([picture.at(80, 90), picture.at(155, 90), picture.at(165, 90), picture.at(240, 90)]).toEqual([
    [255, 0, 0, 255],
    [255, 0, 0, 255],
    [0, 0, 255, 255],
    [0, 0, 255, 255],
  ])
})

it('leaves layers out of the picture for a moment only', async () => {
  await show([box('a', '#ff0000'), box('video', '#00ff00', { zIndex: 1 })])
  const frame = engine.captureFrameSnapshot(new Set(['video']))
  expect((await shown()).at(50, 50)).toEqual([0, 255, 0, 255])
  engine.setTransitionOverlay(frame, { below: true })
  await show([])
  expect((await shown()).at(50, 50)).toEqual([255, 0, 0, 255])
  engine.setTransitionOverlayState({ ...rest, dim: 0.5 })
  expect(near((await shown()).at(50, 50), [128, 0, 0, 255])).toBe(true)
})

it('clears an overlay that nobody moves any more', async () => {
  await show([box('a', '#ff0000')])
  freeze()
  await show([box('b', '#0000ff')])
  engine.setTransitionMix({ incoming: 0, outgoing: 1 })
  engine.setSlideMotion({ ...rest, dx: 500 })
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Not before: a busy machine draws the next slide for longer than that.
  expect(engine.setTransitionOverlayTtl(20)).toBe(true)
  await new Promise((resolve) => setTimeout(resolve, 30))
  engine.present()
  expect(warn).toHaveBeenCalledOnce()
  expect((await shown()).at(50, 50)).toEqual([0, 0, 255, 255])
})

it('cuts while mixes are suspended, and mixes again afterwards', async () => {
  const record = vi.spyOn(rendererPorts.health, 'record')
  await show([box('a', '#ff0000')])
  freeze()
  await show([box('b', '#0000ff')])
  Object.assign(engine.recovery, { mixSuppressedUntil: performance.now() + 60_000, mixSuppressionPending: true })
  engine.setTransitionMix({ incoming: 0, outgoing: 1 })
  expect((await shown()).at(50, 50)).toEqual([0, 0, 255, 255])
  engine.recovery.mixSuppressedUntil = 0
  freeze()
  await show([box('c', '#00ff00')])
  engine.setTransitionMix({ incoming: 0, outgoing: 1 })
  expect((await shown()).at(50, 50)).toEqual([0, 0, 255, 255])
  expect(record.mock.calls.filter(([event]) => event === 'transition.mixRestored')).toHaveLength(1)
})

/** Its colour stands in for the picture of a video that this page can't load. */
const clip = (id: string, place: Partial<Layer> = {}): Layer => {
  const layer = box(id, '#ffffff', place)
  const video = { id: `${id}-fill`, type: 'video', visible: true, opacity: 1, video: { src: 'blob:clip' } } as Fill
  return { ...layer, shape: { ...layer.shape!, fills: [...layer.shape!.fills!, video] } }
}

it('carries a playing video live between what lay below and above it', async () => {
  const pinned: string[][] = []
  vi.spyOn(rendererPorts.video, 'isFillPlaying').mockReturnValue(true)
  vi.spyOn(rendererPorts.video, 'setPinnedFills').mockImplementation((_, ids) => void pinned.push([...ids]))
  const top = box('top', '#ffffff', { width: 100, zIndex: 2 })
  await show([box('below', '#333333'), clip('clip', { width: 200, zIndex: 1 }), top])
  const next = [box('next', '#0000ff')]
  const { node } = engine.scene().displayCache.get('clip')!
  const carried = engine.liveCarryLayerIds(next)
  expect([...carried]).toEqual(['clip'])
  engine.beginLiveCarry(carried)
  freeze()
  engine.setTransitionMix({ incoming: 0, outgoing: 1 })
  await show(next)
  expect(pinned.at(-1)).toEqual(['clip-fill'])
  node.tint = '#00ff00'
  const picture = await shown()
  expect([picture.at(50, 90), picture.at(150, 90), picture.at(250, 90)]).toEqual([
    [255, 255, 255, 255],
    [0, 255, 0, 255],
    [51, 51, 51, 255],
  ])
  engine.setTransitionOverlay(null)
  expect(pinned.at(-1)).toEqual([])
  expect((await shown()).at(150, 90)).toEqual([0, 0, 255, 255])
})

it('keeps the old slide whole when a change with a carried layer becomes a cut', async () => {
  await show([box('a', '#ff0000'), box('b', '#00ff00', { width: 100, zIndex: 1 })])
  engine.beginLiveCarry(new Set(['b', 'missing']))
  engine.setTransitionOverlay(null)
  expect((await shown()).at(50, 50)).toEqual([0, 255, 0, 255])
  engine.beginLiveCarry(new Set(['missing']))
  expect(engine.scene().transition.transitionCarry).toBeNull()
})

it('is never dark, and never jumps, when slides are clicked during a change', async () => {
  const time = { now: 0 }
  const gate = createTransitionGate({ current: engine }, undefined, { now: () => time.now })
  const colors = { a: '#ff0000', b: '#00ff00', c: '#0000ff' }
  const click = async (key: keyof typeof colors, motion: object) => {
    const layers = [box(key, colors[key])]
    const state = { slideKey: key, layers, ...size, motion } as unknown as SlideRenderState
    const commit = gate.onBeforeRender(state)
    await engine.render(layers, { sourceCanvasSize: size, onBeforeFirstPaint: commit })
  }
  const film: number[][] = []
  const record = async (frames: number) => {
    for (let frame = 0; frame < frames; frame++) {
      gate.motionTick((time.now += 50))
      film.push((await shown()).at(160, 90))
    }
  }
  const dissolve = { preset: 'dissolve', durationMs: 500 }
  await click('a', dissolve)
  await record(1)
  await click('b', dissolve)
  await record(6)
  await click('c', dissolve)
  await record(4)
  await click('a', dissolve)
  await record(11)
  expect(film.at(-1)).toEqual([255, 0, 0, 255])
  for (const [index, [red, green, blue, alpha]] of film.entries()) {
    expect([index, red! + green! + blue! >= 250, alpha]).toEqual([index, true, 255])
    const step = film[index - 1]?.map((value, part) => Math.abs(value - film[index]![part]!)) ?? [0]
    expect([index, Math.max(...step) < 40]).toEqual([index, true])
  }
  gate.stop()
})

it('fades to black, whatever a slide leaves free, and from there to the next slide', async () => {
  const time = { now: 0 }
  const gate = createTransitionGate({ current: engine }, undefined, { now: () => time.now })
  const click = async (layers: Layer[]) => {
    const motion = { preset: 'fade-black', durationMs: 400 }
    const state = { slideKey: layers[0]!.id, layers, ...size, motion } as unknown as SlideRenderState
    const commit = gate.onBeforeRender(state)
    await engine.render(layers, { sourceCanvasSize: size, backgroundColor: 'transparent', onBeforeFirstPaint: commit })
  }
  await click([box('a', '#ff0000')])
  await click([box('b', '#0000ff', { width: 160 })])
  const film = [
    [0, [255, 0, 0, 255], [255, 0, 0, 255]],
    [100, [128, 0, 0, 255], [128, 0, 0, 255]],
    [100, [0, 0, 0, 255], [0, 0, 0, 255]],
    [100, [0, 0, 128, 255], [0, 0, 0, 128]],
    [100, [0, 0, 255, 255], [0, 0, 0, 0]],
  ] as const
  for (const [ms, left, right] of film) {
    gate.motionTick((time.now += ms))
    const picture = await shown()
    const seen = [picture.at(50, 50), picture.at(250, 50)] as const
    expect([seen, near(seen[0], left, 3) && near(seen[1], right, 3)]).toEqual([seen, true])
  }
  gate.stop()
})

it('holds no more textures after 500 transitions than after 10', async () => {
  const change = async (index: number) => {
    engine.beginLiveCarry(new Set([`b${index - 1}`]))
    freeze()
    await show([box(`a${index}`, '#ff0000'), box(`b${index}`, '#00ff00', { zIndex: 1 }), box(`c${index}`, '#fff')])
    engine.setTransitionMix({ incoming: 0.5, outgoing: 0.5 })
    engine.present()
    if (index % 3) engine.setTransitionOverlay(null)
  }
  for (let index = 0; index < 10; index++) await change(index)
  const textures = engine.getTextureCacheSize()
  for (let index = 10; index < 500; index++) await change(index)
  expect(engine.getTextureCacheSize()).toBeLessThanOrEqual(textures + 2)
})
