import { expect, it } from 'vitest'
import { splitPaletteColors } from './paletteColors.ts'
import { applyParamDrift, buildTransformParamDefs } from './parameterSchemas.ts'

const red = [1, 0, 0, 1]
const green = [0, 1, 0, 1]
const blue = [0, 0, 1, 1]
const presets = [{ palette: ['#f00', '#00ff00', '0000ff'] }]

it.each([
  ['surplus colours are dropped', ['#f00', '#0f0', '#00f'], { fixed: ['A'], list: { max: 1 } }, [red], [green]],
  [
    'a short list is filled up in a circle',
    ['#00f', '#f00'],
    { fixed: ['A'], list: { min: 3 } },
    [blue],
    [red, blue, red],
  ],
  ['no colours: the preset', [], { fixed: ['A'], list: {} }, [red], [green, blue]],
  ['no list', ['#f00', '#0f0'], { fixed: ['A'] }, [red], []],
])('%s', (_name, colors, palette, fixed, list) => {
  expect(splitPaletteColors(colors, { palette, presets })).toEqual({ fixed, list })
})

it('drift swings a number about its value and comes back after its period', () => {
  const params = { size: 10, name: 'x' }
  const drift = { size: { amount: 0.5, period: 4 }, name: { amount: 1, period: 1 } }
  expect([0, 1, 2, 3, 4].map((time) => Math.round(applyParamDrift(params, drift, time).size))).toEqual([
    10, 15, 10, 5, 10,
  ])
  expect(applyParamDrift(params, drift, 1).name).toBe('x')
  expect(applyParamDrift(params, {}, 1)).toBe(params)
})

it('offers the fit only where a picture has one', () => {
  expect(buildTransformParamDefs({}).map(({ key }) => key)).toEqual(['scale', 'rotation', 'offsetX', 'offsetY'])
  expect(buildTransformParamDefs({ fit: true }).at(-1)).toMatchObject({ key: 'fit', default: 'contain' })
})
