import { expect, it } from 'vitest'
import { characteristicsToParams, paramsToCharacteristics } from './buildCharacteristics.ts'
import { easingTable } from './easings.ts'
import { resolveTextBuild, textBuildParamsOf, textBuildRequestFor } from './resolveTextBuild.ts'
import { resolveSlideTransition, type TransitionRecord } from './resolveTransition.ts'

it.each<[TransitionRecord | undefined, object]>([
  [undefined, { preset: 'cut', durationMs: 0 }],
  [
    { type: 'cut', durationMs: 900 },
    { preset: 'cut', durationMs: 0 },
  ],
  [
    { type: 'fade', duration: 300 },
    { preset: 'dissolve', durationMs: 300 },
  ],
  [
    { type: 'dissolve', durationMs: 0 },
    { preset: 'dissolve', durationMs: 500 },
  ],
  [
    { type: 'push', direction: 'up' },
    { preset: 'push-up', durationMs: 500 },
  ],
  [
    { type: 'zoom-cross', params: { durationMs: 70 } },
    { preset: 'zoom-cross', durationMs: 70, ambient: 'forward-zoom' },
  ],
  [{ type: 'from the future' }, { preset: 'dissolve', durationMs: 500 }],
])('resolves the stored transition %j', (transition, wanted) => {
  expect(resolveSlideTransition({ variant: { transition } })).toMatchObject(wanted)
})

it('takes the nearest transition that is set', () => {
  const [presentationDefault, globalDefault] = [{ type: 'push-left' }, { type: 'fade' }]
  expect(resolveSlideTransition({ presentationDefault, globalDefault, keepLiveVideoPlaying: true })).toEqual({
    preset: 'push-left',
    durationMs: 500,
    keepLiveVideoPlaying: true,
  })
  expect(resolveSlideTransition({ variant: {}, globalDefault }).preset).toBe('dissolve')
})

it('begins and ends every easing exactly, so that nothing jumps', () => {
  for (const [name, ease] of Object.entries(easingTable)) expect([name, ease(0), ease(1)]).toEqual([name, 0, 1])
})

it('resolves stored text builds, however odd their numbers', () => {
  const resolve = (type: string, params = {}) => resolveTextBuild({ variant: { textBuild: { type, params } } })
  expect(resolveTextBuild({}).preset).toBe('none')
  expect(resolve('from the future', { a: 1 })).toMatchObject({
    preset: 'from the future',
    known: false,
    params: { a: 1 },
  })
  const odd = resolve('rise-word', { riseEm: -1, staggerMs: -20, durationMs: 0, easing: 'wobbly' })
  expect(odd).toMatchObject({ riseEm: 0, staggerMs: 0, durationMs: 520, easing: 'easeOutCubic' })
  expect(odd.characteristics.move).toEqual({ direction: 'up', distanceEm: 0 })
  const random = { 'c.granularity': 'char', 'c.order': 'random', 'c.alpha.from': 0 }
  const { seed } = resolve('cascade-char', random).characteristics
  expect(seed).toBeGreaterThan(0)
  expect(resolve('cascade-char', random).characteristics.seed).toBe(seed)
  expect(resolve('fade', { 'out.durationMs': 100, 'out.c.granularity': 'word' }).out).toBeUndefined()
  const out = { 'out.c.granularity': 'word', 'out.c.alpha.from': 0, 'out.durationMs': 250 }
  expect(resolve('fade', out).out).toEqual({
    durationMs: 250,
    staggerMs: 0,
    characteristics: { granularity: 'block', fade: { from: 0 } },
  })
  const again = resolve('fade', textBuildParamsOf(resolve('fade', out)))
  expect({ ...again, params: null }).toEqual({ ...resolve('fade', out), params: null })
})

it.each([
  [{ direction: 'left', distanceEm: 0.5 }, { 'c.dx.fromEm': 0.5 }],
  [{ direction: 'down', distancePx: 12 }, { 'c.dy.fromPx': -12 }],
  [
    { direction: 'from-center', distanceEm: 1 },
    { 'c.dx.fromEm': -1, 'c.dx.pattern': 'spread' },
  ],
])('stores the move %j and reads it back', (move, stored) => {
  const full = {
    granularity: 'word',
    order: 'random',
    seed: 7,
    pivot: 'bottom',
    mask: 'line',
    fade: { from: 0, capMs: 100, easing: 'step' },
    scale: { from: 0.5 },
    rotate: { fromDeg: 10, pattern: 'alternate' },
    skew: { fromDeg: -18 },
    blur: { fromPx: 4 },
    motionBlur: { shutterDeg: 180, samples: 6 },
    move,
  }
  const params = characteristicsToParams(full)
  expect(params).toMatchObject(stored)
  expect(paramsToCharacteristics(params)).toEqual(full)
  expect(paramsToCharacteristics({ ...params, 'c.granularity': 'verse' })).toBeUndefined()
  expect(paramsToCharacteristics({ 'c.granularity': 'word', 'c.blur.fromPx': 0 })).toEqual({ granularity: 'word' })
})

it('asks the engine for the mask that a masked build needs', () => {
  expect(textBuildRequestFor(resolveTextBuild({}))).toBeNull()
  const build = resolveTextBuild({ globalDefault: { type: 'rise-line' } })
  expect(textBuildRequestFor(build)).toEqual({ granularity: 'line', mask: 'line' })
  expect(textBuildRequestFor({ ...build, characteristics: { granularity: 'line' } })).toMatchObject({ mask: 'line' })
})
