import { expect, test } from 'vitest'
import { isPlainDrawing, svgToVectorLayers } from '../../src/exports/svg/importSvg.ts'
import { differingShare, drawSvg, renderPng } from './picture.ts'

const svg = (content: string, more = '') => `<svg xmlns="http://www.w3.org/2000/svg" ${more}>${content}</svg>`
const place = (text: string) => svgToVectorLayers(text, 500, 300)[0]!

test('a drawing shrinks to its place and never grows', () => {
  const wide = place(svg('<rect x="50" y="20" width="800" height="400" fill="#ff0000"/>'))
  expect(wide).toMatchObject({ type: 'vector', x: 300, y: 200, width: 400, height: 200, zIndex: 1 })
  expect(wide.vector).toMatchObject({ originalBounds: { width: 800, height: 400 }, fill: '#ff0000', fillType: 'color' })
  expect(place(svg('<circle cx="9" cy="9" r="5"/>'))).toMatchObject({ width: 10, height: 10 })
})

test('several outlines travel together, each with its own paint', () => {
  const box = (x: number) => `<rect x="${x}" width="300" height="800" stroke="#00ff00" stroke-width="4" fill="none"/>`
  const { vector } = place(svg(box(0) + box(500)))
  const parts = (vector!['compoundPaths'] as string[]).map((part) => JSON.parse(part) as { strokeWidth: number })
  expect([vector!.strokeWidth, vector!.fillType, ...parts.map((part) => part.strokeWidth)]).toEqual([2, 'none', 4, 4])
  const faded =
    '<linearGradient id="a"><stop stop-color="red"/><stop offset="1"/></linearGradient><rect width="9" height="9" fill="url(#a)"/>'
  expect(place(svg(faded)).vector).toMatchObject({ fill: '#cccccc', fillType: 'color' })
})

test.each([
  ['nonsense', 'Failed to parse SVG'],
  [svg('<text>Hello</text>'), 'No vector paths found in SVG'],
  [svg('<path d="M0 5 L90 5" stroke="red"/>'), 'SVG has no valid content bounds'],
])('%s is refused', (text, message) => {
  expect(() => place(text)).toThrow(message)
})

test('a drawing runs and fetches nothing', async () => {
  const seen: string[] = []
  Object.assign(globalThis, { tellSvgTest: (what: string) => seen.push(what) })
  const image = '<image href="/no-such-picture.png" onerror="tellSvgTest(\'image\')" width="9" height="9"/>'
  place(
    svg(`<script>tellSvgTest('script')</script>${image}<rect width="9" height="9"/>`, `onload="tellSvgTest('load')"`),
  )
  await new Promise((resolve) => setTimeout(resolve, 300))
  expect(seen).toEqual([])
  expect(performance.getEntriesByType('resource').some(({ name }) => name.includes('no-such-picture'))).toBe(false)
})

const star = 'M50 5 L80 95 L5 35 L95 35 L20 95 Z'
test.each([
  ['overlapping outlines', 0, `<path d="${star}" fill="#d02040"/><path d="M0 0 V60 H60 V0 Z" fill="#d02040"/>`],
  [
    'an outline with a hole',
    7.5,
    `<style>.a{fill:#2040d0;fill-rule:evenodd}</style><g transform="scale(1.5)"><path class="a" d="${star}"/></g>`,
  ],
  [
    'a square that lies over what is switched off',
    30,
    `<g style="display:none"><rect width="99" height="99"/></g><rect x="30" y="30" width="50" height="50" fill="#d02040"/>`,
  ],
  ['a ring', 10, '<circle cx="50" cy="50" r="40" fill="none" stroke="#108040" stroke-width="8"/>'],
])('a plain drawing looks as before: %s', async (_name, corner, content) => {
  const size = { width: 160, height: 160 }
  const text = svg(content, 'width="160" height="160"')
  expect(isPlainDrawing(text)).toBe(true)
  const [layer] = svgToVectorLayers(text, 0, 0)
  const shown = await renderPng([{ ...layer!, x: corner, y: corner }], size)
  expect(differingShare(shown, await drawSvg(text, size))).toBeLessThan(0.01)
})

test('drawings that one paint or one outline would change stay pictures', () => {
  const box = (paint: string) => `<rect width="9" height="9" fill="${paint}"/>`
  const texts = [
    box('red') + box('blue'),
    `${box('red')}<text>Hello</text>`,
    `<g opacity="0.5">${box('red')}</g>`,
    box('hsl(120, 100%, 25%)'),
    `<g color="red">${box('currentColor')}</g>`,
    `<path d="${star}" fill="#ff0" stroke="#c00"/>`,
  ]
  expect(texts.filter((text) => isPlainDrawing(svg(text)))).toEqual([])
  expect(isPlainDrawing(svg(box('currentColor')))).toBe(true)
})
