import { afterEach, expect, test, vi } from 'vitest'
import { createFill } from '../../src/fills/createFill.ts'
import type { Fill } from '../../src/fills/fill.ts'
import { createShapeLayer } from '../../src/layers/factories.ts'
import type { Layer } from '../../src/layers/layer.ts'
import { lacksEffects } from '../../src/renderer/effects/connectEffects.ts'
import { near, renderPng, testEngine } from './picture.ts'

const size = { width: 160, height: 120 }
const backgroundColor = '#000000'
const paint = createFill('color', { color: '#c86432' })
const box = (fields: Partial<Layer> = {}, fills: Fill[] = [paint]): Layer => ({
  ...createShapeLayer(40, 30, 'rect'),
  width: 80,
  height: 60,
  shape: { type: 'rect', fills },
  ...fields,
})
const draw = (...layers: Layer[]) => renderPng(layers, size, { backgroundColor })
const adjusted = (id: string, values: object) => box({ fx: { filters: { [id]: { enabled: true, ...values } } } })
const innerShadow = { id: 's', enabled: true, inner: true, offsetX: 8, offsetY: 8, blur: 2, opacity: 1 }

afterEach(() => void vi.restoreAllMocks())

test('a slide without effects does not load them', async () => {
  await draw(box())
  expect([lacksEffects([box()]), lacksEffects([adjusted('gaussianBlur', { amount: 4 })])]).toEqual([false, true])
})

test.each<[string, Partial<Fill>, number[]]>([
  ['invert', {}, [55, 155, 205]],
  ['invert', { opacity: 0.5 }, [128, 128, 128]],
  ['invert', { blendMode: 'darken' }, [55, 100, 50]],
  ['brightness-contrast', {}, [200, 100, 50]],
  ['brightness-contrast', { brightnessContrast: { brightness: 20 } }, [251, 151, 101]],
  ['hue-saturation', { hueSaturation: { hue: 120 } }, [50, 200, 100]],
  ['hue-saturation', { hueSaturation: { saturation: -100 } }, [125, 125, 125]],
  ['levels', { levels: { composite: { inputBlack: 50, inputWhite: 200 } } }, [255, 85, 0]],
  ['curves', { curves: { red: [{ input: 0, output: 10 }] } }, [10, 100, 50]],
  ['gradient-map', { gradientMap: { stops: [{ position: 0, color: '#0000ff' }] } }, [0, 0, 255]],
  ['posterize', { posterize: { levels: 2 } }, [255, 0, 0]],
  ['threshold', { threshold: { level: 100 } }, [255, 255, 255]],
])('a row of %s with %j', async (type, fields, color) => {
  const pixel = (await draw(box({}, [paint, createFill(type, fields)]))).at(80, 60)
  expect(near(pixel, [...color, 255]), String(pixel)).toBe(true)
})

test.each(['crt', 'old-film'])('a still of %s has its grain', async (type) => {
  const picture = await draw(box({}, [paint, createFill(type)]))
  const row = Array.from({ length: 40 }, (_, x) => picture.at(60 + x, 60)[0])
  expect(Math.max(...row.slice(1).map((red, x) => Math.abs(red - row[x]!)))).toBeGreaterThan(10)
})

test('an adjustment layer changes what lies below it', async () => {
  const invert: Layer = { ...box(), type: 'adjustment', zIndex: 5, adjustment: { kind: 'invert' } }
  expect(near((await draw(box({ zIndex: 0 }), invert)).at(80, 60), [55, 155, 205, 255])).toBe(true)
})

test('a filter that cannot be made leaves its layer as it is', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect((await draw(adjusted('curves', { composite: 7 }))).at(80, 60)).toEqual([200, 100, 50, 255])
  expect(warn).toHaveBeenCalled()
})

test('styles draw on their own side of the contour', async () => {
  const red = async (effects: Layer['effects'], ...places: [number, number][]) => {
    const picture = await draw(box({ effects }))
    return places.map(([x, y]) => Math.sign(picture.at(x, y)[0] - (x < 40 ? 0 : 200)))
  }
  const places: [number, number][] = [
    [37, 60],
    [41, 60],
    [80, 60],
    [118, 60],
  ]
  expect(await red({ outerGlowEnabled: true }, ...places)).toEqual([1, 0, 0, 0])
  expect(await red({ innerGlowEnabled: true }, ...places)).toEqual([0, 1, 0, 1])
  expect(await red({ shadows: [innerShadow] }, ...places)).toEqual([0, -1, 0, 0])
  expect(await red({ bevelEnabled: true, bevelAngle: 180 }, ...places)).toEqual([0, 1, 0, -1])
})

test('a glow keeps its size on the slide when the slide is shown at half its size', async () => {
  const glowing = (factor: number) =>
    box({
      x: 40 * factor,
      y: 30 * factor,
      width: 80 * factor,
      height: 60 * factor,
      effects: { outerGlowEnabled: true, outerGlowSize: 12 * factor },
    })
  const whole = await draw(glowing(1))
  const half = await renderPng([glowing(2)], size, { backgroundColor, sourceCanvasSize: { width: 320, height: 240 } })
  expect(whole.at(34, 60)[0]).toBeGreaterThan(20)
  expect(near(half.at(34, 60), whole.at(34, 60), 6)).toBe(true)
})

test('a group is adjusted as a whole, and does not cut off the glow of what it holds', async () => {
  const child = box({ parentId: 'g', effects: { outerGlowEnabled: true, outerGlowSize: 16 } })
  const fx = { filters: { colorAdjust: { enabled: true, saturation: -100 } } }
  const picture = await draw({ ...box({ id: 'g', fx }, []), type: 'group' }, child)
  expect(near(picture.at(80, 60), [125, 125, 125, 255])).toBe(true)
  expect(picture.at(34, 60)[0]).toBeGreaterThan(40)
})

test('a blurred photo that fills the slide stays solid to its corners', async () => {
  const canvas = Object.assign(document.createElement('canvas'), size)
  Object.assign(canvas.getContext('2d')!, { fillStyle: '#ffffff' }).fillRect(0, 0, size.width, size.height)
  const photo = createFill('image', { image: { src: canvas.toDataURL(), fit: 'cover' } })
  const { fx } = adjusted('gaussianBlur', { amount: 12 })
  const picture = await draw(box({ x: 0, y: 0, ...size, fx }, [photo]))
  expect([picture.at(0, 0)[0], picture.at(159, 119)[0]]).toEqual([255, 255])
})

test('a moving effect keeps the clock running only while it is shown', async () => {
  const engine = await testEngine()
  const { effectClock } = engine
  const isRunning = () => {
    const before = effectClock.getRevision()
    effectClock.tick(effectClock.time + 1)
    return effectClock.getRevision() > before
  }
  await engine.render([box({}, [paint, createFill('old-film')])])
  expect(isRunning()).toBe(true)
  await engine.render([box()])
  expect(isRunning()).toBe(false)
})
