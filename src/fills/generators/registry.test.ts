import { expect, test } from 'vitest'
import { createFill } from '../createFill.ts'
import { getEssentialEffectsByGroup, mergeEffectParams } from '../effectCatalog.ts'
import { countMotionFills, createLiveInputFillProps, createMotionFillProps } from '../fillMenu.ts'
import { stackStillTime, stripStillFrames } from '../motionFills.ts'
import { warpManifests } from '../warpManifests.ts'
import { createMotionRecipe, listGenerators } from './registry.ts'

test('every preset and default names a parameter of its manifest, and lies in its range', () => {
  const faults = [...listGenerators(), ...Object.values(warpManifests)].flatMap(({ id, params, presets }) =>
    [
      ...params.map(({ key, default: value }) => [key, value] as const),
      ...presets.flatMap((one) => Object.entries(one.params)),
    ]
      .filter(([key, value]) => {
        const param = params.find((one) => one.key === key)
        if (param?.options) return !param.options.some(([option]) => option === value)
        return !param || typeof value !== 'number' || value < param.min! || value > param.max!
      })
      .map(([key]) => `${id} ${key}`),
  )
  expect(faults).toEqual([])
})

test('a recipe is the defaults under the named preset, or under none when the name is unknown', () => {
  expect(createMotionRecipe('nothing')).toBeUndefined()
  expect(createMotionRecipe('rain')).toEqual({
    generator: 'rain',
    version: 1,
    seed: 1,
    speed: 1,
    colors: [],
    renderScale: 1,
    params: { count: 1100, fall: 1.6, length: 1, wind: 0.25, opacity: 0.45 },
  })
  expect(createMotionRecipe('paper.warp', 'Kelp')).toMatchObject({
    colors: { length: 3 },
    params: { shape: 'stripes', pace: 20, rotation: 50 },
  })
  expect(createMotionRecipe('paper.waves', 'No such')).toMatchObject({ colors: [], params: { scale: 0.6 } })
})

test('only Motion fills count as such, and a shown marker freezes its stack until it is stripped', () => {
  const still = createFill('video', createMotionFillProps({ generator: 'rain', still: { t: 3 } }))
  const others = [createFill('video'), createFill('video', createLiveInputFillProps()), createFill('water')]
  expect(countMotionFills([still, ...others])).toBe(1)
  expect([[...others, still], [{ ...still, visible: false }], [stripStillFrames(still)]].map(stackStillTime)).toEqual([
    3,
    undefined,
    undefined,
  ])
})

test('a halftone of an older file keeps its look, a new one takes the catalogue’s', () => {
  expect(mergeEffectParams('dot', { grayscale: false })).toMatchObject({
    inverted: true,
    colorBack: '#000000',
    scale: 100,
  })
  expect(mergeEffectParams('dot')).toMatchObject({ style: 0, angle: 5 })
  expect(mergeEffectParams('dot', createFill('dot').effect!.params)).toMatchObject({ style: 1, scale: 49 })
})

test('a layer without paint of its own is offered the repeater only with the fallback', () => {
  const offers = (...asked: [string?, boolean?]) => getEssentialEffectsByGroup(...asked).has('generate')
  expect([offers('group'), offers('group', true), offers('text'), offers()]).toEqual([false, true, true, true])
})
