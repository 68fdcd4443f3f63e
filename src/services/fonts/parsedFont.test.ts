import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { expect, test } from 'vitest'
import { outlineText } from './outlineText.ts'
import { parseFont, type ParsedFont } from './parsedFont.ts'

const resolve = createRequire(import.meta.url).resolve
const file = (name: string) => new Uint8Array(readFileSync(resolve(`@fontsource/${name}.woff`)))
const inter = parseFont(file('inter/files/inter-latin-400-normal'))!
const arimo = parseFont(['latin', 'hebrew', 'greek'].map((part) => file(`arimo/files/arimo-${part}-400-normal`)))!
const width = (font: ParsedFont, text: string) => font.shape(text).reduce((total, glyph) => total + glyph.advance, 0)

test('a font file tells its name, weight and measures', () => {
  expect([inter.family, inter.weight, inter.isItalic, inter.unitsPerEm]).toEqual(['Inter', 400, false, 2048])
  expect(inter.capHeight / inter.unitsPerEm).toBeCloseTo(0.727, 2)
  expect(parseFont(file('inter/files/inter-latin-700-italic'))).toMatchObject({ weight: 700, isItalic: true })
  expect(parseFont(new Uint8Array(200))).toBeNull()
})

test('pairs are kerned, and marks sit on their letters', () => {
  expect(width(inter, 'AV')).toBeLessThan(width(inter, 'A') + width(inter, 'V'))
  expect(width(inter, 'e\u0301')).toBe(width(inter, 'é'))
})

test('the files of one face share its characters, and Hebrew runs to the left', () => {
  expect(arimo.covers('ש'.codePointAt(0)!)).toBe(true)
  expect(arimo.shape('שלום').map((glyph) => glyph.cluster)).toEqual([3, 2, 1, 0])
  expect(arimo.shape('ab שד 12').map((glyph) => glyph.cluster)).toEqual([0, 1, 2, 6, 7, 5, 4, 3])
  expect(arimo.shape('שד ab 12').map((glyph) => glyph.cluster)).toEqual([3, 4, 5, 6, 7, 2, 1, 0])
  expect(arimo.shape('ab שד').every((glyph) => glyph.id > 0)).toBe(true)
})

test('an outline spans about its advance', () => {
  const { path, advance } = outlineText(inter, 'HH')
  const xs = path.crds.filter((_, index) => index % 2 === 0)
  expect(Math.min(...xs)).toBeGreaterThan(0)
  expect(Math.max(...xs)).toBeLessThan(advance)
  expect(Math.max(...xs)).toBeGreaterThan(advance * 0.9)
})
