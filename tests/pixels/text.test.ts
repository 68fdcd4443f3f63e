import { afterEach, expect, test, vi } from 'vitest'
import { createFill } from '../../src/fills/createFill.ts'
import type { Fill } from '../../src/fills/fill.ts'
import { createTextLayer } from '../../src/layers/factories.ts'
import type { Layer, TextRecord } from '../../src/layers/layer.ts'
import { rendererPorts } from '../../src/renderer/ports.ts'
import { revealedBottom } from '../../src/renderer/text/paragraphReveal.ts'
import { layoutTextLayer } from '../../src/renderer/text/layoutTextLayer.ts'
import { isPageFontAvailable } from '../../src/services/fonts/canvasFont.ts'
import { registerEmbeddedFontFace } from '../../src/services/fonts/fontReadiness.ts'
import { fontGeneration } from '../../src/services/fonts/fontRegistry.ts'
import { googleFontSettings } from '../../src/services/fonts/googleFonts.ts'
import { applyStyleToRange, buildStructuredText } from '../../src/text/structuredText.ts'
import interWoff2 from '@fontsource/inter/files/inter-latin-700-normal.woff2?url'
import { near, readPicture, renderPng, testEngine, type Picture, type Rgba } from './picture.ts'

googleFontSettings.isEnabled = false
afterEach(() => vi.restoreAllMocks())
const size = { width: 320, height: 180 }
const layer = (text: Partial<TextRecord>, fields: Partial<Layer> = {}): Layer => {
  const made = createTextLayer(0, 0, '')
  return { ...made, ...size, ...fields, text: { ...made.text!, fontSize: 40, ...text } }
}
const draw = (...layers: Layer[]) => renderPng(layers, size, { backgroundColor: '#000000' })
const fill = (type: string, fields: Partial<Fill>): Fill => ({ ...createFill(type), ...fields })

type Test = (pixel: Rgba) => boolean
const lit: Test = ([red, green, blue]) => red + green + blue > 380
const color =
  (...wanted: number[]): Test =>
  (pixel) =>
    near(pixel, wanted, 60)

/** The smallest box around all pixels that pass. */
function inkBox(picture: Picture, passes: Test = lit) {
  let [left, top, right, bottom] = [Infinity, Infinity, -1, -1]
  for (let y = 0; y < picture.height; y++)
    for (let x = 0; x < picture.width; x++) {
      if (!passes(picture.at(x, y))) continue
      ;[left, top, right, bottom] = [Math.min(left, x), Math.min(top, y), Math.max(right, x), Math.max(bottom, y)]
    }
  return { left, top, right, bottom }
}

test('letters stand where the layout says, on every side of the box', async () => {
  const text = layer({ content: 'HHH\nHH', align: 'right', verticalAlign: 'bottom' })
  const ink = inkBox(await draw(text))
  const layout = layoutTextLayer(text)
  expect(Math.abs(ink.right - 317)).toBeLessThan(4)
  expect(Math.abs(ink.bottom - 179)).toBeLessThan(3)
  expect(Math.abs(ink.right - ink.left - layout.inkWidth)).toBeLessThan(10)
  const middle = inkBox(await draw(layer({ content: 'HHH', align: 'center', verticalAlign: 'middle' })))
  expect(Math.abs(middle.left + middle.right - 320)).toBeLessThan(3)
  expect(Math.abs(middle.top + middle.bottom - 180)).toBeLessThan(3)
})

test('a coloured word keeps its neighbours in their places', async () => {
  const content = 'HH II HH'
  const structuredText = applyStyleToRange(buildStructuredText(content), { start: 3, end: 5 }, { fill: '#ff0000' })
  const [plain, styled] = [await draw(layer({ content })), await draw(layer({ content, structuredText }))]
  const red = inkBox(styled, color(255, 0, 0))
  expect(inkBox(styled)).toEqual(inkBox(plain))
  expect(red.left).toBeGreaterThan(60)
  expect(red.right).toBeLessThan(110)
})

test('Hebrew and Latin share a line in their own fonts and directions', async () => {
  const content = 'שלום AB'
  const structuredText = applyStyleToRange(buildStructuredText(content), { start: 5, end: 7 }, { fill: '#ff0000' })
  const picture = await draw(layer({ content, structuredText }))
  expect(inkBox(picture, color(255, 0, 0)).right).toBeLessThan(inkBox(picture).left + 2)
  expect(isPageFontAvailable('Arial')).toBe(true)
})

test('a gradient runs over the letters, and the box behind them has its own fill', async () => {
  const gradient = {
    type: 'linear' as const,
    colorStops: [
      { offset: 0, color: '#ff0000', opacity: 1 },
      { offset: 1, color: '#0000ff', opacity: 1 },
    ],
  }
  const fills = [fill('color', { color: '#00ff00', scope: 'lines' }), fill('gradient', { gradient })]
  const picture = await draw(layer({ content: 'HHHHH', fills, backgroundCornerRadius: 0 }))
  const [red, blue, green] = [color(255, 0, 0), color(0, 0, 255), color(0, 255, 0)].map((one) => inkBox(picture, one))
  expect(red!.right).toBeLessThan(blue!.left)
  expect(Math.abs(green!.right - layoutTextLayer(layer({ content: 'HHHHH' })).inkWidth)).toBeLessThan(3)
  expect(picture.at(300, 20)).toEqual([0, 0, 0, 255])
})

test('strokes stand beside the letters, stacked outwards, and a shadow falls behind', async () => {
  const stroke = (paint: string, fields = {}) => ({
    id: paint,
    enabled: true,
    opacity: 1,
    width: 4,
    offset: 0,
    dash: null,
    paint: fill('color', { color: paint }),
    ...fields,
  })
  const text = {
    content: 'I',
    fontSize: 80,
    align: 'center',
    strokes: [stroke('#ff0000'), stroke('#0000ff')],
    strokeStacking: 'outward',
  }
  const shadows = [{ id: 's', enabled: true, color: '#00ff00', blur: 0, opacity: 1, offsetX: 60, offsetY: 0 }]
  const picture = await draw(layer(text, { effects: { shadows } }))
  const [white, red, blue, green] = [color(255, 255, 255), color(255, 0, 0), color(0, 0, 255), color(0, 255, 0)].map(
    (one) => inkBox(picture, one),
  )
  expect(white!.left - red!.left).toBeGreaterThanOrEqual(3)
  expect(red!.left - blue!.left).toBeGreaterThanOrEqual(3)
  expect(Math.abs(green!.left - white!.left - 60)).toBeLessThan(3)
})

test('text runs along a circle, and chords stand above their words', async () => {
  const ring = inkBox(
    await draw(layer({ content: 'HHHHHHHHHHHHHHHHHH', fontSize: 20, align: 'center', path: { radius: 60 } })),
  )
  expect(Math.abs(ring.left + ring.right - 320)).toBeLessThan(8)
  expect(ring.bottom - ring.top).toBeGreaterThan(110)
  const songLines = [{ lyrics: 'HHHH', chords: [{ id: 'c', chord: 'G', position: 2 }] }]
  const chordDisplay = { show: true, fills: [fill('color', { color: '#ff0000' })] }
  const picture = await draw(layer({ content: 'HHHH', songLines, chordDisplay }))
  const [chord, words] = [inkBox(picture, color(255, 0, 0)), inkBox(picture, color(255, 255, 255))]
  expect(chord.bottom).toBeLessThan(words.top)
  expect(Math.abs(chord.left - (words.left + words.right) / 2)).toBeLessThan(8)
})

test('a line that a click has not shown yet stays hidden', async () => {
  const lines = { content: 'HH\nHH\nHH', revealBy: 'line' }
  const text = layer(lines)
  const layout = layoutTextLayer(text)
  const boxes = layout.lines.map((_, index) => ({ x: 0, y: index * 48, width: 50, height: 48 }))
  expect([1, 2, 3].map((step) => revealedBottom(text, layout, boxes, 0, step))).toEqual([48, 96, null])
})

test('a font that arrives late is drawn, and text is measured anew', async () => {
  const text = layer({ content: 'HHHH', fontFamily: 'Latecomer' })
  const before = inkBox(await draw(text))
  const generation = fontGeneration()
  const bytes = new Uint8Array(await (await fetch(interWoff2)).arrayBuffer())
  await registerEmbeddedFontFace('Latecomer', 400, 'normal', bytes)
  expect(fontGeneration()).toBeGreaterThan(generation)
  const after = inkBox(await draw(text))
  expect(after.right - after.left).toBeGreaterThan(before.right - before.left + 3)
  expect(Math.abs(after.right - after.left - layoutTextLayer(text).inkWidth)).toBeLessThan(10)
})

test('a slide on screen takes a late font without being asked for again', async () => {
  const engine = await testEngine()
  const text = layer({ content: 'HHHH', fontFamily: 'On Stage' })
  const onStage = async () => inkBox(await readPicture(await engine.exportToBlob()))
  await engine.render([text], { backgroundColor: '#000000' })
  const before = await onStage()
  const bytes = new Uint8Array(await (await fetch(interWoff2)).arrayBuffer())
  await registerEmbeddedFontFace('On Stage', 400, 'normal', bytes)
  await expect.poll(async () => (await onStage()).right).toBeGreaterThan(before.right + 3)
})

test('draws letters at a scale that their picture is no whole multiple of', async () => {
  const words = ['Noah', 'Jonah', 'Daniel', 'Elijah', 'Ruth', 'Naomi', 'Micah', 'Maya']
  const layers = words.map((content, row) => layer({ content, fontSize: 40 + row, fontWeight: 700 }, { y: row * 90 }))
  const picture = await renderPng(
    layers,
    { width: 420, height: 280 },
    { sourceCanvasSize: { width: 1080, height: 720 }, backgroundColor: '#000000' },
  )
  expect(words.filter((_, row) => !picture.share({ x: 0, y: row * 35, width: 100, height: 30 }, lit))).toEqual([])
})

test('a live value is fitted to its box whenever its length changes, and a clock keeps its size', async () => {
  const bytes = new Uint8Array(await (await fetch(interWoff2)).arrayBuffer())
  await registerEmbeddedFontFace('Narrow Ones', 400, 'normal', bytes)
  const content = { binding: { providerId: 'timer', variableId: 'left' } }
  const looks = { fontFamily: 'Narrow Ones', textFit: 'scale-down', wrap: 'none' as const }
  const box = layer({ content, ...looks }, { width: 100 })
  const shows = async (value: string, given = box) => {
    vi.spyOn(rendererPorts.values, 'resolve').mockReturnValue(value)
    const { right, bottom, top } = inkBox(await draw(given))
    return { right, height: bottom - top }
  }
  const short = await shows('0:08')
  const long = await shows('1000:08')
  expect(short).toEqual(await shows('0:08', layer({ content, ...looks, textFit: 'fit-box' })))
  expect(long.right).toBeLessThan(101)
  expect(long.height).toBeLessThan(short.height - 4)
  expect((await shows('1111:10')).height).toBe(long.height)
  // Fitted with other words when the slide was made.
  expect(await shows('0:08', layer({ ...box.text, fittedFontSize: 12 }, { width: 100 }))).toEqual(short)
})
