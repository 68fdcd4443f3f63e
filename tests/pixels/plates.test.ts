import { afterEach, expect, it, vi } from 'vitest'
import { createTextLayer } from '../../src/layers/factories.ts'
import type { Layer } from '../../src/layers/layer.ts'
import { resolveTextBuild } from '../../src/motion/resolveTextBuild.ts'
import { styledUnitStats } from '../../src/renderer/builds/plates/bakeLog.ts'
import { setStyledUnitBuilds } from '../../src/renderer/builds/styledUnitSwitch.ts'
import { RenderEngine } from '../../src/renderer/engine/RenderEngine.ts'
import { readPicture, type Picture } from './picture.ts'

const size = { width: 320, height: 180 }
const rest = { alpha: 1, dx: 0, dy: 0, scale: 1, rotation: 0 }
const effects = {
  strokeEnabled: true,
  stroke: '#ff0000',
  strokeWidth: 3,
  strokeOpacity: 0.5,
  shadows: [{ id: 's', enabled: true, color: '#00ff00', offsetX: 8, offsetY: 8, blur: 4, opacity: 1 }],
}
function words(id: string, content = 'MMM MMM'): Layer {
  const layer = createTextLayer(20, 40, content)
  return { ...layer, id, name: id, width: 280, height: 80, effects, text: { ...layer.text!, fontSize: 40 } }
}

let engine: RenderEngine
async function start(rendererPreference: 'webgl' | 'webgpu'): Promise<void> {
  engine = new RenderEngine()
  await engine.init({ ...size, resolution: 1, rendererPreference, surface: rendererPreference })
  setStyledUnitBuilds(true)
  // A font that arrives later makes a prepared slide worthless.
  await engine.renderDetachedToBlob([words('fonts')], { ...size, ...options })
}
const options = { sourceCanvasSize: size, backgroundColor: '#000000' }
const shown = async () => readPicture(await engine.exportToBlob())
const lit = (picture: Picture, x: number, width: number) =>
  picture.share({ x, y: 30, width, height: 70 }, (pixel) => pixel[0] + pixel[1] > 100)

function difference(one: Picture, other: Picture): number {
  let most = 0
  for (let y = 0; y < size.height; y++)
    for (let x = 0; x < size.width; x++) {
      const [a, b] = [one.at(x, y), other.at(x, y)]
      most = Math.max(most, ...a.map((value, part) => Math.abs(value - b[part]!)))
    }
  return most
}

afterEach(async () => {
  setStyledUnitBuilds(false)
  await engine.destroy()
})

// In this order: a WebGL renderer made first breaks a WebGPU one in the same page.
it.each(['webgpu', 'webgl'] as const)('cuts the next slide between frames, on %s', async (backend) => {
  const warn = vi.spyOn(console, 'warn')
  await start(backend)
  expect(engine.rendererKind).toBe(backend)
  engine.setTextBuildRequest({ granularity: 'char', blurPx: 3 })
  await engine.render([], options)
  const next = [words('next')]
  expect(await engine.prewarmScene('next', next, options)).toBe(true)
  const builds = engine.layerBuildCount
  await engine.render(next, options)
  expect(engine.layerBuildCount).toBe(builds)
  await vi.waitFor(() => expect(engine.getTextBuildTargets('next')?.count).toBe(6), 10_000)
  expect(warn.mock.calls.flat().join()).not.toContain('styled-units')
  const bake = styledUnitStats.bakes.at(-1)!
  expect(bake).toMatchObject({ layer: 'next', units: 6, rows: 3, cacheHit: false, backend })
  expect(bake.slices).toBeGreaterThan(5)
  const before = await shown()
  engine.setTextBuildSettle('next', 0)
  expect(difference(before, await shown())).toBeLessThan(4)
  for (const index of [0, 1, 2]) engine.setTextBuildTransform('next', index, { ...rest, alpha: 0 })
  const half = await shown()
  expect([lit(half, 20, 100), lit(half, 170, 130) > 0.2]).toEqual([0, true])
  // Its blur may still be baking.
  await vi.waitFor(async () => {
    for (const index of [3, 4, 5]) engine.setTextBuildTransform('next', index, { ...rest, blur: 3 })
    const soft = await shown()
    expect([difference(half, soft) > 40, lit(soft, 170, 130) > 0.2]).toEqual([true, true])
  }, 10_000)
  await engine.render([], options)
  await engine.render(next, options)
  expect(styledUnitStats.bakes.at(-1)!.cacheHit).toBe(true)
})

it('stops cutting the text of a slide that was passed by, and cuts it when that slide is next again', async () => {
  await start('webgl')
  engine.setTextBuildRequest({ granularity: 'char' })
  const cut = () =>
    styledUnitStats.bakes.map(({ layer }) => layer).filter((name) => ['passed', 'wanted'].includes(name))
  const prepare = (name: string) => engine.prewarmScene(name, [words(name, `${name} by`)], options)
  await engine.render([], options)
  await prepare('passed')
  engine.discardStagedScene()
  await engine.render([words('another')], options)
  await prepare('wanted')
  await vi.waitFor(() => expect(cut()).toContain('wanted'), 10_000)
  expect(cut()).toEqual(['wanted'])
  await prepare('passed')
  await vi.waitFor(() => expect(cut()).toEqual(['wanted', 'passed']), 10_000)
})

it('cuts the text of an export once for all of its frames', async () => {
  await start('webgl')
  const textBuild = resolveTextBuild({
    globalDefault: { type: 'rise-word', params: { staggerMs: 400, durationMs: 400 } },
  })
  const layers = [words('exported')]
  const at = async (motionTimeMs: number) => {
    const job = { ...size, ...options, mimeType: 'image/png', textBuild, motionTimeMs }
    const picture = await readPicture(await engine.renderDetachedToBlob(layers, job))
    return [lit(picture, 20, 120) > 0.2, lit(picture, 170, 130) > 0.2]
  }
  expect([await at(0), await at(400), await at(900)]).toEqual([
    [false, false],
    [true, false],
    [true, true],
  ])
  const bakes = styledUnitStats.bakes.filter(({ layer }) => layer === 'exported')
  expect(bakes.map(({ cacheHit, units }) => [cacheHit, units])).toEqual([
    [false, 2],
    [true, 2],
    [true, 2],
  ])
})
