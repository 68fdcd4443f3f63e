import { expect, it } from 'vitest'
import { buildThemeFromBrand, stageStyle } from '../../layers/templates/builtInThemes.ts'
import { applyBrandToSlides, deriveThemeStyle } from './themeStyle.ts'

const style = { ...stageStyle, background: '#010203', text: '#fefdfc', accent: '#123456', fontTitle: 'Lora' }
const built = buildThemeFromBrand({}, style, { name: 'Mine', roles: ['title', 'lyrics'], formatIds: ['hd'] })
const slides = built.slides.filter(({ tier, designRole }) => !tier && ['title', 'lyrics'].includes(designRole!))
const swatches = Object.fromEntries(built.swatches.map((swatch) => [swatch.id, swatch]))
const before = { brand: {}, swatches }

it.each([
  ['its swatches', [], swatches, style],
  ['its templates', slides, {}, { background: style.background, text: style.text, fontTitle: 'Lora' }],
  ['nothing', [], {}, stageStyle],
])('reads the style of a theme from %s', (_name, templates, table, expected) =>
  expect(deriveThemeStyle(templates, table)).toMatchObject(expected),
)

it('leaves the templates alone while nothing is changed', () => {
  const result = applyBrandToSlides(slides, { brand: {}, style }, before)
  expect(result.slides.every((slide, at) => slide === slides[at])).toBe(true)
  expect(result.swatches).toEqual([])
})

it('leaves no old colour or font in the templates', () => {
  const next = { ...style, background: '#aaaaaa', accent: '#bbbbbb', fontTitle: 'Anton' }
  const result = applyBrandToSlides(slides, { brand: {}, style: next }, before)
  expect(JSON.stringify(result.slides)).not.toMatch(/#010203|#123456|Lora/)
  expect(result.swatches.map(({ value }) => value)).toEqual(['#aaaaaa', '#bbbbbb', { family: 'Anton' }])
})

it('aligns every text, and puts only lyrics in capitals', () => {
  const brand = { defaultAlign: 'right', lyricsUppercase: true, transition: { type: 'dissolve' } }
  for (const { designRole, variants } of applyBrandToSlides(slides, { brand, style }, before).slides) {
    const { layers, transition } = Object.values(variants)[0]!
    const texts = layers.filter(({ text }) => text)
    expect(transition).toEqual({ type: 'dissolve', duration: 500 })
    expect(texts.map(({ text }) => text!.align)).toEqual(texts.map(() => 'right'))
    const main = texts.find(({ role }) => role === (designRole === 'lyrics' ? 'body' : 'heading'))!
    expect(main.text!.textCase === 'upper').toBe(designRole === 'lyrics')
  }
})
