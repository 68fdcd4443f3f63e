import { expect, it } from 'vitest'
import { formatPrintSize, getCanvasFormat, type CanvasFormat } from '../model/canvasFormats.ts'
import { scaleFor } from './dialogs/useFormatChoices.ts'
import { capoAlternatives, toggleVersion } from './pdf/pdfOptions.ts'

it.each([
  ['a4', {}, '210 × 297 mm · 300 DPI'],
  ['half-letter', {}, '5.5 × 8.5 in · 300 DPI'],
  ['postcard', { print: { dpi: 300 } }, '1800 × 1200 px · 300 DPI'],
  ['hd', { print: { dpi: 300, unit: 'in' } }, null],
])('tells how large %s is on paper', (id, more, text) => {
  expect(formatPrintSize({ ...getCanvasFormat(id)!, ...more } as CanvasFormat)).toBe(text)
})

it('counts a resolution by the shorter side', () => {
  expect(scaleFor('4k', { width: 1080, height: 1920 })).toBe(2)
  expect(scaleFor('720p', { width: 1920, height: 1080 }) * 1920).toBe(1280)
})

it('offers easier keys for guitars, and keeps the order in which they were chosen', () => {
  expect(capoAlternatives('Bb')).toEqual([
    { playKey: 'A', capoFret: 1 },
    { playKey: 'G', capoFret: 3 },
    { playKey: 'E', capoFret: 6 },
  ])
  expect(capoAlternatives('F#m')[0]).toEqual({ playKey: 'Em', capoFret: 2 })
  expect(capoAlternatives('?')).toEqual([])
  const [own, a, g] = [
    { playKey: 'Bb', capoFret: 0 },
    { playKey: 'A', capoFret: 1 },
    { playKey: 'G', capoFret: 3 },
  ]
  expect([g, a, a].reduce(toggleVersion, [own])).toEqual([own, g])
})
