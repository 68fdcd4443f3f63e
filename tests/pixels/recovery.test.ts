import { Sprite, Texture, TexturePool } from 'pixi.js'
import { afterEach, expect, it, vi } from 'vitest'
import { createShapeLayer } from '../../src/layers/factories.ts'
import type { Layer } from '../../src/layers/layer.ts'
import { handleGpuError } from '../../src/renderer/engine/recovery.ts'
import { destroySharedEngine, getSharedEngine, hasLiveRenderEngines } from '../../src/renderer/engine/registry.ts'
import type { RenderEngine } from '../../src/renderer/engine/RenderEngine.ts'
import { trimIdlePooledTextures } from '../../src/renderer/gpu/patches.ts'
import { rendererPorts } from '../../src/renderer/ports.ts'
import { readPicture, testEngine } from './picture.ts'

const size = { width: 320, height: 180 }
const start = { ...size, resolution: 1, rendererPreference: 'webgl' as const }
const red: Layer = { ...createShapeLayer(0, 0, 'rect', [], '#ff0000'), ...size }
const middle = async (engine: RenderEngine) => (await readPicture(await engine.exportToBlob())).at(160, 90)
const loseContext = (engine: RenderEngine) => {
  const lost = new Promise<string>((resolve) => void engine.onDeviceLost(resolve))
  const gl = engine.getCanvas()!.getContext('webgl2')!
  gl.getExtension('WEBGL_lose_context')!.loseContext()
  return lost
}

afterEach(() => vi.restoreAllMocks())

it('paints on after something on stage has died under it', async () => {
  const engine = await testEngine()
  await engine.render([red])
  const texture = Texture.from(new OffscreenCanvas(8, 8) as unknown as HTMLCanvasElement, true)
  engine.scene().mainContainer!.addChild(new Sprite({ texture, label: 'dead' }))
  texture.destroy(true)
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const painted = [engine.present(), engine.present()]
  expect(painted.at(-1)).toBe(true)
  if (!painted[0]) expect(warn.mock.lastCall?.[0]).toContain('[dead]')
  await engine.render([red])
  expect(await middle(engine)).toEqual([255, 0, 0, 255])
})

it('hands out no dead texture again, and frees those that nobody asks for', async () => {
  const engine = await testEngine()
  await engine.render([red, { ...red, id: 'blended', blendMode: 'overlay' }])
  engine.present()
  const warn = vi.spyOn(console, 'warn')
  const request = { width: 777, height: 333 }
  const dead = TexturePool.getOptimalTexture(request)
  dead.destroy(true)
  TexturePool.returnTexture(dead)
  const alive = TexturePool.getOptimalTexture(request)
  expect(alive.source.destroyed).toBe(false)
  TexturePool.returnTexture(alive)
  const pool = TexturePool as unknown as Parameters<typeof trimIdlePooledTextures>[0]
  expect(trimIdlePooledTextures(pool, performance.now(), 1000)).toBe(0)
  expect(trimIdlePooledTextures(pool, performance.now() + 2000, 1000)).toBeGreaterThan(0)
  expect(alive.destroyed).toBe(true)
  expect(warn.mock.calls.flat().join()).not.toContain('[BindGroup]')
})

it('suspends transition mixes once for a run of the same GPU error', async () => {
  const engine = await testEngine()
  const record = vi.spyOn(rendererPorts.health, 'record')
  const message = 'Destroyed texture [Texture "rt-subscene-hold:default"] used in a submit.'
  handleGpuError(engine, engine.app!, 'some other trouble')
  expect(engine.scene().transition.mixSuppressionPending).toBe(false)
  handleGpuError(engine, engine.app!, message)
  handleGpuError(engine, engine.app!, message)
  expect(record.mock.calls.filter(([event]) => event === 'transition.mixDegradedToCut')).toHaveLength(1)
  expect(engine.scene().transition.mixSuppressedUntil).toBeGreaterThan(performance.now() + 29_000)
})

it('changes its resolution with the picture, on a new surface', async () => {
  const engine = await testEngine()
  await engine.render([red])
  const before = engine.getCanvas()
  expect(await engine.setRenderResolution(1.005)).toBe(before)
  const after = await engine.setRenderResolution(2)
  expect(after).not.toBe(before)
  expect([after!.width, after!.height]).toEqual([640, 360])
  await engine.render([red])
  expect(engine.present()).toBe(true)
  expect(await middle(engine)).toEqual([255, 0, 0, 255])
  await engine.setRenderResolution(1)
})

it('comes back with the picture after a lost context', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const engine = await testEngine()
  await engine.render([red])
  expect(await loseContext(engine)).toBe('webglcontextlost')
  expect(engine.present()).toBe(false)
  await engine.init(start)
  await engine.render([red])
  expect(engine.present()).toBe(true)
  expect(await middle(engine)).toEqual([255, 0, 0, 255])
})

it('gives no empty picture for a slide that was drawn while the context was lost', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const engine = await testEngine()
  vi.spyOn(rendererPorts.liveOutput, 'whenIdle').mockImplementation(async () => {
    void loseContext(engine)
    return { waitedMs: 0, gaveUp: false }
  })
  const still = engine.renderDetachedToBlob([red], { ...size, sourceCanvasSize: size })
  await expect(still).rejects.toThrow('the graphics device was lost')
})

it('lends one shared engine, and another once that one is lost or ended', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const first = getSharedEngine()
  await first.init(start)
  expect(getSharedEngine()).toBe(first)
  await loseContext(first)
  const second = getSharedEngine()
  expect(second).not.toBe(first)
  await second.init(start)
  await second.render([red])
  expect(await middle(second)).toEqual([255, 0, 0, 255])
  const options = { ...size, sourceCanvasSize: size }
  const still = second.renderDetachedToBlob([red], options)
  const refused = expect(still).rejects.toThrow('engine destroyed while acquiring the render lock')
  await destroySharedEngine()
  await refused
  await expect(second.renderDetachedToBlob([red], options)).rejects.toThrow('engine not initialized')
  expect(hasLiveRenderEngines()).toBe(false)
  expect(getSharedEngine()).not.toBe(second)
  await destroySharedEngine()
})
