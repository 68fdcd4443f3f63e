import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { expect, test } from 'vitest'
import { createTextLayer } from '../../layers/factories.ts'
import type { TextRecord } from '../../layers/layer.ts'
import { registerFontBinary } from '../../services/fonts/fontRegistry.ts'
import { flattenGlyphPath, orderContoursByArea } from '../../text/glyphPath.ts'
import { applyStyleToRange, buildStructuredText } from '../../text/structuredText.ts'
import { layoutTextOnCircle } from './circleText.ts'
import { buildTextOutlinePaths, shapeRunOutline } from './outlines.ts'
import { collectTextFontFaces } from './textFaces.ts'

const resolve = createRequire(import.meta.url).resolve
const file = (weight: number) =>
  new Uint8Array(readFileSync(resolve(`@fontsource/inter/files/inter-latin-${weight}-normal.woff`)))
const inter = (await registerFontBinary('outline', file(400), 'Outline', 400, 'normal'))!

const layer = (text: Partial<TextRecord>) => ({
  ...createTextLayer(0, 0),
  width: 400,
  height: 200,
  text: { content: '', fontFamily: 'Outline', fontSize: 40, ...text } as TextRecord,
})
const plain = (_reference: unknown, literal: string) => literal
const outline = (text: Partial<TextRecord>) => buildTextOutlinePaths(layer(text), undefined, plain)
const xs = ({ crds }: { crds: number[] }) => crds.filter((_, index) => index % 2 === 0)

test('runs of one colour share a path, and the outline lies where the text does', () => {
  const structuredText = applyStyleToRange(buildStructuredText('HH HH\nHH'), { start: 0, end: 2 }, { fill: '#ff0000' })
  const result = outline({ content: 'HH HH\nHH', structuredText, align: 'right' })!
  expect(result.runs.map(({ color, styled }) => [color, styled])).toEqual([
    ['#ff0000', true],
    ['#ffffff', false],
  ])
  expect(result.bounds.x + result.bounds.width).toBeGreaterThan(394)
  expect(result.bounds.height).toBeCloseTo(48 + 40 * 0.727, 0)
})

test('blank text has no outlines, a missing font refuses', () => {
  expect(outline({ content: '  ' })).toEqual({ runs: [], bounds: { x: 0, y: 0, width: 400, height: 200 } })
  expect(outline({ content: 'a', fontFamily: 'Nobody' })).toBeNull()
  expect(outline({ content: 'a مرحبا' })).toBeNull()
})

test('a line below the letters becomes a part of their outline', () => {
  const [plainBounds, lined] = [outline({ content: 'HH' })!, outline({ content: 'HH', textDecoration: 'underline' })!]
  expect(lined.bounds.height - plainBounds.bounds.height).toBeCloseTo(40 * (0.12 + 0.06), 0)
  expect(lined.runs).toHaveLength(1)
})

test('letters spread over a wider line, with nothing after the last', () => {
  const spread = xs(shapeRunOutline(inter, 'HHH', 40, 0, 0, 0, 200))
  const natural = xs(shapeRunOutline(inter, 'HHH', 40, 0, 0, 0))
  const sideBearing = Math.min(...natural)
  expect(Math.max(...spread)).toBeCloseTo(200 - sideBearing, 0)
})

test('outer contours come before their holes, and curves become short lines', () => {
  const o = orderContoursByArea(inter.outline(inter.shape('o')[0]!))
  const [outer, hole] = flattenGlyphPath(o, 4)
  const width = (line: typeof outer) =>
    Math.max(...line!.points.map((p) => p.x)) - Math.min(...line!.points.map((p) => p.x))
  expect(outer!.closed).toBe(true)
  expect(width(outer)).toBeGreaterThan(width(hole))
  expect(outer!.points.length).toBeGreaterThan(8)
})

test('text on a circle is centred on its top, both ways round', () => {
  const font = { family: 'Nowhere', size: 20, letterSpacing: 0 }
  const place = (direction: 'cw' | 'ccw') => layoutTextOnCircle('ab de', { radius: 100, direction }, font, 'center')
  const [clockwise, counter] = [place('cw'), place('ccw')]
  expect(clockwise.map((glyph) => glyph.char).join('')).toBe('abde')
  expect(clockwise[0]!.x).toBeCloseTo(-clockwise[3]!.x)
  expect(clockwise[0]!.x).toBeLessThan(0)
  expect(counter[0]!.x).toBeCloseTo(clockwise[3]!.x)
  expect(layoutTextOnCircle('ab', { radius: 0 }, font)).toEqual([])
  const ring = outline({ content: 'HH', align: 'center', path: { radius: 80 } })!
  expect(ring.bounds.x + ring.bounds.width / 2).toBeCloseTo(200, 0)
  expect(ring.bounds.y + ring.bounds.height).toBeCloseTo(22, -1)
})

test('every face of a text is listed once', () => {
  const structuredText = applyStyleToRange(buildStructuredText('hello'), { start: 1, end: 3 }, { fontWeight: 700 })
  expect(collectTextFontFaces(layer({ content: 'hello', structuredText }))).toEqual([
    { family: 'Outline' },
    { family: 'Outline', weight: 700 },
  ])
})
