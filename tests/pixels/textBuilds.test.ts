import { afterEach, beforeEach, expect, it } from 'vitest'
import { createShapeLayer, createTextLayer } from '../../src/layers/factories.ts'
import type { Layer } from '../../src/layers/layer.ts'
import { resolveTextBuild, textBuildRequestFor } from '../../src/motion/resolveTextBuild.ts'
import { setStyledUnitBuilds } from '../../src/renderer/builds/styledUnitSwitch.ts'
import type { RenderEngine } from '../../src/renderer/engine/RenderEngine.ts'
import { ensureFontReady } from '../../src/services/fonts/fontReadiness.ts'
import { readPicture, renderPng, testEngine, type Picture } from './picture.ts'

const size = { width: 320, height: 180 }
const words = (id: string, more: Partial<Layer> = {}): Layer => {
  const layer = createTextLayer(20, 40, 'MMMM MMMM')
  return { ...layer, id, width: 280, height: 80, ...more, text: { ...layer.text!, fontSize: 40, ...more.text } }
}
const box = (id: string, color: string, more: Partial<Layer> = {}): Layer => ({
  ...createShapeLayer(0, 0, 'rect', [], color),
  ...size,
  id,
  ...more,
})
const rest = { alpha: 1, dx: 0, dy: 0, scale: 1, rotation: 0 }
const build = (type: string, params = {}) => resolveTextBuild({ globalDefault: { type, params } })
const lit = (picture: Picture, x: number, width: number, y = 30, height = 60) =>
  picture.share({ x, y, width, height }, (pixel) => pixel[0] > 128)
let engine: RenderEngine
const shown = async () => readPicture(await engine.exportToBlob())
const show = (layers: Layer[]) => engine.render(layers, { sourceCanvasSize: size, backgroundColor: '#000000' })

beforeEach(async () => {
  engine = await testEngine()
  // Else the first would draw its words before their font has come.
  await ensureFontReady(words('any').text!.fontFamily)
  engine.setTransitionOverlay(null)
  engine.clearRetiredText()
})
afterEach(() => setStyledUnitBuilds(false))

function difference(one: Picture, other: Picture): number {
  let most = 0
  for (let y = 0; y < size.height; y++)
    for (let x = 0; x < size.width; x++) {
      const [a, b] = [one.at(x, y), other.at(x, y)]
      most = Math.max(most, ...a.map((value, part) => Math.abs(value - b[part]!)))
    }
  return most
}

const gradient = {
  type: 'linear',
  angle: 0,
  colorStops: [
    { offset: 0, color: '#ff0000', opacity: 1 },
    { offset: 1, color: '#0000ff', opacity: 1 },
  ],
}
it.each<[string, Partial<Layer>, string]>([
  ['plain text', {}, 'char'],
  [
    'a gradient',
    { text: { fills: [{ id: 'g', type: 'gradient', visible: true, opacity: 1, gradient }] } as never },
    'word',
  ],
  [
    'strokes and shadows',
    {
      effects: {
        strokeEnabled: true,
        stroke: '#ff0000',
        strokeWidth: 3,
        shadows: [{ id: 's', enabled: true, color: '#00ff00', offsetX: 6, offsetY: 6, blur: 0, opacity: 1 }],
      },
    },
    'word',
  ],
])('draws %s in pieces as it looks at rest', async (_name, more, granularity) => {
  setStyledUnitBuilds(true)
  engine.setTextBuildRequest({ granularity })
  const layer = words(`pieces ${_name}`, more)
  await show([layer])
  const before = await shown()
  expect(engine.getTextBuildTargets(layer.id)?.count).toBe(granularity === 'char' ? 8 : 2)
  expect(engine.setTextBuildSettle(layer.id, 0)).toBe(true)
  expect(lit(await shown(), 20, 280)).toBeGreaterThan(0.05)
  expect(difference(before, await shown())).toBeLessThan(48)
  engine.setTextBuildSettle(layer.id, 0.5)
  expect(difference(before, await shown())).toBeLessThan(48)
})

it('moves one word alone, also when the text is drawn anew meanwhile', async () => {
  engine.setTextBuildRequest({ granularity: 'word' })
  await show([words('moved')])
  engine.setTextBuildSettle('moved', 0)
  expect(engine.setTextBuildTransform('moved', 0, { ...rest, alpha: 0 })).toBe(true)
  expect(engine.setTextBuildTransform('moved', 2, rest)).toBe(false)
  const half = async () => {
    const picture = await shown()
    return [lit(picture, 20, 130) > 0.05, lit(picture, 180, 120) > 0.05]
  }
  expect(await half()).toEqual([false, true])
  const { epoch } = engine.getTextBuildTargets('moved')!
  engine.invalidateRenderCache()
  await show([words('moved')])
  expect(engine.getTextBuildTargets('moved')!.epoch).toBeGreaterThan(epoch)
  expect(await half()).toEqual([false, true])
  engine.resetTextBuildTransforms('moved')
  engine.setTextBuildSettle('moved', 1)
  expect(await half()).toEqual([true, true])
})

it('shows an export as its build has it at that moment', async () => {
  const textBuild = build('rise-word', { staggerMs: 400, durationMs: 400 })
  const at = async (motionTimeMs: number) => {
    const picture = await renderPng([words('exported')], size, { textBuild, motionTimeMs, backgroundColor: '#000000' })
    return [lit(picture, 20, 130) > 0.05, lit(picture, 180, 120) > 0.05]
  }
  expect([await at(0), await at(400), await at(900)]).toEqual([
    [false, false],
    [true, false],
    [true, true],
  ])
})

it('blurs and smears pieces on their way, and draws them sharp at rest', async () => {
  engine.setTextBuildRequest({ granularity: 'word', blurPx: 12, motionBlur: true })
  await show([words('soft')])
  const sharp = await shown()
  engine.setTextBuildSettle('soft', 0)
  const grey = (picture: Picture) =>
    picture.share({ x: 20, y: 30, width: 130, height: 60 }, ([red]) => red > 15 && red < 110)
  const ink = (picture: Picture) => {
    let sum = 0
    for (let y = 0; y < size.height; y++) for (let x = 0; x < 160; x++) sum += picture.at(x, y)[0]
    return sum
  }
  engine.setTextBuildTransform('soft', 0, { ...rest, blur: 8 })
  const blurred = await shown()
  expect(grey(blurred)).toBeGreaterThan(grey(sharp) * 2)
  expect(ink(blurred) / ink(sharp)).toBeCloseTo(1, 0)
  const samples = [0, 8, 16, 24].map((dx) => ({ ...rest, dx }))
  engine.setTextBuildTransform('soft', 0, { ...rest, dx: 24 }, undefined, samples)
  const smeared = await shown()
  expect(grey(smeared)).toBeGreaterThan(grey(sharp) * 2)
  expect(ink(smeared) / ink(sharp)).toBeCloseTo(1, 0)
  engine.setTextBuildTransform('soft', 0, rest)
  expect(difference(sharp, await shown())).toBeLessThan(48)
})

it('lets a masked text rise out of an invisible line', async () => {
  engine.setTextBuildRequest({ granularity: 'line', mask: 'line' })
  await show([words('masked')])
  engine.setTextBuildSettle('masked', 0)
  engine.setTextBuildTransform('masked', 0, { ...rest, dy: 80 })
  expect(lit(await shown(), 0, 320, 0, 180)).toBe(0)
})

it('plays leaving text above the next slide, below what lay above it', async () => {
  const out = { 'out.c.granularity': 'block', 'out.c.alpha.from': 0, 'out.durationMs': 500 }
  const bandBuild = build('fade', out)
  engine.setTextBuildRequest(textBuildRequestFor(bandBuild))
  const layers = [
    box('ground', '#202020'),
    words('leaving', { zIndex: 1 }),
    box('cover', '#ff0000', { width: 100, zIndex: 2 }),
  ]
  await show(layers)
  const retired = engine.retireTextBuildLayers({ bandBuild, layers })!
  expect(retired.retired.map(({ layerId }) => layerId)).toEqual(['leaving'])
  engine.setTransitionOverlay(engine.captureFrameSnapshot())
  engine.setTransitionMix({ incoming: 0, outgoing: 1 })
  await show([box('next', '#0000ff')])
  const picture = await shown()
  expect(picture.at(50, 60)).toEqual([255, 0, 0, 255])
  expect(lit(picture, 180, 120)).toBeGreaterThan(0.05)
  engine.setTransitionMix({ incoming: 1, outgoing: 0 })
  expect((await shown()).at(50, 150)).toEqual([0, 0, 255, 255])
  expect(lit(await shown(), 180, 120)).toBeGreaterThan(0.05)
  expect(engine.setTextBuildTransform(retired.retired[0]!.key, 0, { ...rest, alpha: 0 })).toBe(true)
  expect(lit(await shown(), 180, 120)).toBe(0)
  engine.endRetiredText(retired.generation)
  expect(engine.setTextBuildTransform(retired.retired[0]!.key, 0, rest)).toBe(false)
  engine.setTransitionOverlay(null)
})

it('keeps text in the slide that could not leave alone without changing places', async () => {
  const bandBuild = build('fade', { 'out.c.granularity': 'block', 'out.c.alpha.from': 0 })
  engine.setTextBuildRequest(textBuildRequestFor(bandBuild))
  const retire = async (...above: Layer[]) => {
    const layers = [words(`stays ${above.length} ${above[0]?.id}`), ...above]
    await show(layers)
    const retired = engine.retireTextBuildLayers({ bandBuild, layers })
    engine.clearRetiredText()
    return retired?.retired.length ?? 0
  }
  expect(await retire(box('blends', '#808080', { blendMode: 'multiply', zIndex: 2 }))).toBe(0)
  expect(await retire(box('plain', '#808080', { zIndex: 2 }), words('top', { zIndex: 3 }))).toBe(1)
  expect(await retire(words('next', { zIndex: 3 }))).toBe(2)
})
