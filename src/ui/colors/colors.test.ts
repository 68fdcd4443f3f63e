import { expect, it } from 'vitest'
import type { Swatch } from '../../fills/swatchRef.ts'
import { hexToHsl, hslToHex } from './colorModels.ts'
import { colorRefLabel, type ColorRef } from './colorRefLabel.ts'
import { addStop, changeStop } from './gradientStops.ts'

it.each([
  ['#ff0000', [0, 100, 50]],
  ['#336699', [210, 50, 40]],
  ['#cc33aa', [313, 60, 50]],
  ['#808080', [0, 0, 50]],
])('reads %s as hue, saturation and lightness, and back', (hex, hsl) => {
  expect(hexToHsl(hex).map(Math.round)).toEqual(hsl)
  expect(hslToHex(hexToHsl(hex))).toBe(hex)
})

const stops = [
  { offset: 0, color: '#000000', opacity: 1, colorRef: { themeRole: 'accent' } },
  { offset: 0.8, color: '#ff8000', opacity: 0 },
]
it('adds a stop in the colour that the gradient has there', () => {
  expect(addStop(stops, 0.4)).toMatchObject({ index: 1, stops: [{}, { color: '#804000', opacity: 0.5 }, {}] })
  expect(addStop(stops, 1).stops[2]).toEqual({ offset: 1, color: '#ff8000', opacity: 0 })
})
it('keeps hold of a stop that passes another, and of its swatch until it gets a colour by hand', () => {
  expect(changeStop(stops, 0, { offset: 0.9 })).toEqual({ index: 1, stops: [stops[1], { ...stops[0], offset: 0.9 }] })
  expect(changeStop(stops, 0, { color: '#123456' }).stops[0]).toStrictEqual({ offset: 0, color: '#123456', opacity: 1 })
})

const swatch = (name: string, roleSlot?: string) => ({ name, roleSlot }) as Swatch
const state = {
  activeBrandId: 'church',
  swatches: { sky: swatch('Sky'), main: swatch('Main', 'accent-1') },
  brandSnapshots: [
    {
      brandId: 'church',
      brandPath: '',
      swatches: { red: swatch('Red') },
      isOffline: false,
      templates: [],
      templatesPending: false,
    },
  ],
}
it.each<[ColorRef, string | null]>([
  [{ swatchId: 'sky' }, 'Swatch · Sky'],
  [{ swatchId: 'main' }, 'Theme · Accent 1'],
  [{ swatchId: 'gone' }, 'Swatch'],
  [{ swatchId: 'red', source: 'brand' }, 'Brand · Red'],
  [{ swatchId: 'red', source: 'brand', brandId: 'other' }, 'Brand swatch'],
  [{ brandRole: 'colors.onPrimary' }, 'Brand · On primary'],
  [{ literal: '#fff' }, null],
])('says what %o follows', (reference, label) => expect(colorRefLabel(reference, state, String)).toBe(label))
