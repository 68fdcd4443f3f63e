import { expect, it } from 'vitest'
import { roleCategoryOf } from '../../content/pour/roles.ts'
import { legibilityFloor } from '../../content/pour/textFit.ts'
import { unionOfRects, type Rect } from '../../geometry/transform.ts'
import { createShapeLayer, createTextLayer } from '../factories.ts'
import type { Layer } from '../layer.ts'
import type { Size } from '../mask.ts'
import { getProgramDefaultTemplates } from '../templates/builtInThemes.ts'
import { formatChangeOf, listReflowChoices, type ReflowOptions } from './reflowChoices.ts'
import { boxOnCanvas } from './reflowUnits.ts'
import { gravityOffset, reflowLayers } from './reflowLayers.ts'

const wide = { width: 1920, height: 1080 }
const tall = { width: 1080, height: 1920 }
const square = { width: 1080, height: 1080 }
const box = (id: string, x: number, y: number, width: number, height: number, more: Partial<Layer> = {}): Layer => ({
  ...createShapeLayer(0, 0, 'rect'),
  id,
  name: id,
  x,
  y,
  width,
  height,
  ...more,
})
const words = (id: string, ...[x, y, width, height]: [number, number, number, number]): Layer => ({
  ...createTextLayer(0, 0),
  id,
  x,
  y,
  width,
  height,
})
const isInside = (inner: Rect, outer: Rect) =>
  inner.x >= outer.x - 1 &&
  inner.y >= outer.y - 1 &&
  inner.x + inner.width <= outer.x + outer.width + 1 &&
  inner.y + inner.height <= outer.y + outer.height + 1
const on = (canvas: Size): Rect => ({ x: 0, y: 0, ...canvas })
const wholePixels = (layer: Layer) => Object.values(boxOnCanvas(layer)).map((value) => Math.round(value) + 0)

/** A backdrop, a title over its subtitle, a logo in a corner, and words on a bar along the lower edge. */
const design = [
  box('backdrop', 0, 0, 1920, 1080),
  words('title', 360, 160, 1200, 200),
  words('subtitle', 460, 380, 1000, 90),
  box('logo', 1700, 40, 160, 160),
  box('bar', 0, 880, 1920, 200),
  words('credit', 100, 930, 900, 100),
]
const reflowed = (to: Size, options: ReflowOptions) => {
  const layers = reflowLayers(design, wide, to, options)
  expect(layers.map(({ id }) => id)).toEqual(design.map(({ id }) => id))
  return Object.fromEntries(layers.map((layer) => [layer.id, layer])) as Record<string, Layer>
}

it.each([
  ['tall', tall],
  ['square', square],
  ['very wide', { width: 3840, height: 1080 }],
])('reflows a design into a %s canvas: all of it is seen, and what belongs together stays so', (_name, to) => {
  const { backdrop, title, subtitle, logo, bar, credit } = reflowed(to, { type: 'reflow' })
  expect(backdrop).toMatchObject({ x: 0, y: 0, ...to })
  for (const layer of [title, subtitle, logo, credit]) expect(isInside(layer!, on(to))).toBe(true)
  expect(title!.y + title!.height).toBeLessThanOrEqual(subtitle!.y)
  expect(bar!.x + bar!.y + bar!.height).toBeCloseTo(to.height)
  expect(bar!.width).toBe(to.width)
  expect(isInside(credit!, bar!)).toBe(true)
  expect(logo!.width).toBe(logo!.height)
  expect(to.width - logo!.x - logo!.width).toBeLessThan(to.width * 0.06)
})

it('turns artwork with the canvas and leaves words upright', () => {
  const { backdrop, title, logo } = reflowed(tall, {
    type: 'rotate',
    rotateOptions: { direction: 'cw', rotateNonText: true, textMode: 'scale-to-fit' },
  })
  expect(wholePixels(backdrop!)).toEqual([0, 0, 1080, 1920])
  expect(title!.rotation).toBe(0)
  expect(isInside(unionOfRects([title!]), on(tall))).toBe(true)
  // From the upper right to the lower right corner.
  expect(wholePixels(logo!)).toEqual([1080 - 200, 1700, 160, 160])
})

it('crops artwork to where the user wants it, but never words', () => {
  const { logo, title } = reflowed(square, { type: 'crop', cropOptions: { gravity: 'right' } })
  expect(logo).toMatchObject({ x: 1700 - 840, y: 40, width: 160 })
  expect(isInside(title!, on(square))).toBe(true)
  expect(gravityOffset({ width: 1920, height: 1080 }, square, 'bottom-left')).toEqual({ x: 0, y: 0 })
  expect(gravityOffset({ width: 1920, height: 1080 }, square, 'center')).toEqual({ x: -420, y: 0 })
})

it('offers what suits the change of shape', () => {
  const offered = (to: Size) =>
    listReflowChoices(wide, to).map(({ type, recommended }) => type + (recommended ? '!' : ''))
  expect(offered({ width: 3840, height: 2160 })).toEqual(['scale!', 'template'])
  expect(offered(tall)).toEqual(['reflow!', 'scale', 'rotate', 'crop', 'template'])
  expect(offered(square)).toEqual(['reflow!', 'scale', 'crop', 'template'])
  expect(offered({ width: 1440, height: 1080 })).toEqual(['reflow!', 'scale', 'crop', 'template'])
  expect(
    [{ width: 3840, height: 2160 }, { width: 1440, height: 1080 }, tall, square].map((to) => formatChangeOf(wide, to)),
  ).toEqual(['same-shape', 'reflow', 'ask', 'ask'])
})

it('pours a design into a lower third: its texts share the bar, and none lies on another', () => {
  const options = { type: 'template', templateOptions: { templateId: 'lower-third-standard' } } as const
  const [bar, ...layers] = reflowLayers(design, wide, wide, options)
  expect(bar).toMatchObject({ name: 'Lower Third Bar', x: 96, y: 778, locked: true })
  const texts = layers.filter(({ type }) => type === 'text')
  expect(texts.map((text) => isInside(text, bar!))).toEqual([true, true, true])
  texts.slice(1).forEach((text, index) => expect(text.y).toBeCloseTo(texts[index]!.y + texts[index]!.height))
  for (const other of layers.filter(({ type }) => type !== 'text')) expect(other.y + other.height).toBeLessThan(bar!.y)
})

it.each(['lyrics', 'scripture', 'bullets', 'quote', 'announcement'])(
  'wraps the texts of a %s slide anew in a tall canvas, each at a legible size and with its rules',
  (role) => {
    const { layers } = getProgramDefaultTemplates().find(({ designRole }) => designRole === role)!.variants[
      'en.hd.main'
    ]!
    const placed = reflowLayers(layers, wide, tall, { type: 'reflow' })
    const texts = placed.filter(({ text }) => text)
    for (const layer of texts)
      expect(layer.text!.fontSize).toBeGreaterThanOrEqual(legibilityFloor(roleCategoryOf(layer.role), tall.height))
    for (const layer of placed) expect(isInside(layer, on(tall))).toBe(true)
    // Whatever stood above something else still does, and all stand as closely together.
    const parts = [layers, placed].map((list) => list.filter(({ name }) => name !== 'Screen Wash'))
    const isAbove = (list: Layer[]) => list.map((a) => list.map((b) => a.y + a.height < b.y - 8))
    isAbove(parts[0]!).forEach((row, a) =>
      row.forEach((was, b) => expect(!was || parts[1]![a]!.y < parts[1]![b]!.y).toBe(true)),
    )
    expect(unionOfRects(parts[1]!).height - unionOfRects(texts).height).toBeLessThan(130)
  },
)

it('keeps a logo in its corner when the rest is cropped', () => {
  const [logo] = reflowLayers([box('logo', 1700, 860, 160, 160, { role: 'logo' })], wide, tall, { type: 'crop' })
  expect(logo).toMatchObject({ x: 1080 - 90 - 11, y: 1920 - 90 - 11, width: 90 })
})
