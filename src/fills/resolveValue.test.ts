import { expect, it } from 'vitest'
import { fillsUseLiveValues, resolveColorRef, resolveValueRef, type ResolverContext } from './resolveValue.ts'

const context: ResolverContext = {
  activeThemeId: 'dusk',
  activeBrandId: 'church',
  activeMode: 'night',
  projectSwatches: {
    ink: { value: '#111111' },
    sky: { value: '#0000ff', modes: { night: '#000033' } },
    hello: { value: { values: { en: 'Hello', de: 'Hallo' } } },
  },
  themeSwatches: { dusk: { a: { value: '#aa0000', roleSlot: 'accent', roleSlots: ['accent', 'text'] } } },
  brandSwatches: { church: { b1: { value: '#00bb00' }, logo: { value: { assetHash: 'h' } } } },
  brandKits: {
    church: {
      colors: { accent: { swatchId: 'b1' }, extras: { warm: { swatchId: 'b1' } } },
      logos: { main: { assetRef: { swatchId: 'logo' } } },
    },
  },
}
const scope = {
  providers: new Map([
    [
      'clock',
      {
        variables: new Map<string, { value: unknown }>([
          ['now.time', { value: '9:30' }],
          ['none', { value: null }],
        ]),
      },
    ],
  ]),
}

it.each<[string, object, unknown]>([
  ['a literal', { literal: '#abc' }, '#abc'],
  ['a swatch', { swatchId: 'ink' }, '#111111'],
  ['a swatch in the active mode', { swatchId: 'sky', source: 'project' }, '#000033'],
  ['a swatch that is gone', { swatchId: 'gone' }, null],
  ['a name that every object has', { swatchId: 'constructor' }, null],
  ['a brand swatch', { swatchId: 'b1', source: 'brand', brandId: 'church' }, '#00bb00'],
  ['a second theme role', { themeRole: 'text' }, '#aa0000'],
  ['a brand role', { brandRole: 'colors.extras.warm' }, '#00bb00'],
  ['a brand logo', { brandRole: 'logos.main' }, { assetHash: 'h' }],
  [
    'words of one slide',
    { swatchId: 'hello', overrides: { values: { de: 'Moin' } } },
    { values: { en: 'Hello', de: 'Moin' } },
  ],
  ['a live value', { binding: { providerId: 'clock', variableId: 'now.time' }, fallback: '-' }, '9:30'],
  ['a live value that nobody publishes', { variable: { providerId: 'x', variableId: 'y' }, fallback: '-' }, '-'],
  ['a sentence', { binding: { template: 'It is {clock.now.time}{clock:none}!' } }, 'It is 9:30!'],
  ['half a sentence', { binding: { template: '{clock.now.time} {clock.date}', fallback: 'soon' } }, 'soon'],
  ['a file of another project', { library: { projectId: 'p', relPath: 'a.png' }, fallback: 'b.png' }, 'b.png'],
])('resolves %s', (_name, reference, expected) => {
  expect(resolveValueRef(reference, context, scope)).toEqual(expected)
})

it('paints the colour beside a reference that gives none', () => {
  expect(resolveColorRef({ swatchId: 'hello' }, '#123456', context)).toBe('#123456')
  expect(resolveColorRef({ swatchId: 'ink' }, '#123456', context)).toBe('#111111')
})

it('tells fills that follow live values from those that follow swatches', () => {
  expect(fillsUseLiveValues([{ colorRef: { swatchId: 'ink' } }])).toBe(false)
  const assetRef = { binding: { providerId: 'orvane', variableId: 'session.qr' } }
  expect(fillsUseLiveValues([{ image: { assetRef } }])).toBe(true)
})
