import { expect, it, vi } from 'vitest'
import { createShapeLayer, createTextLayer } from '../../layers/factories.ts'
import type { Layer } from '../../layers/layer.ts'
import type { BuildParams } from '../buildCharacteristics.ts'
import { textBuildTiming } from '../buildTracks.ts'
import { textBuildPresetTable } from '../textBuildPresets.ts'
import * as edit from './buildParams.ts'
import {
  allLooksWith,
  combineLook,
  currentLookOf,
  describeTextBuild,
  lookCategories,
  lookValueOf,
  resolveLook,
} from './looks.ts'
import { formatMotionMessage } from './messages.ts'
import { motionForTarget } from './throughout.ts'
import { buildTimelineModel } from './timelineModel.ts'
import { overlapHint, pickOverlapWriter } from './transitions.ts'

const allLooks = allLooksWith([])
const lookOf = (slug: string) => resolveLook({ kind: 'swatch', id: `look-${slug}` }, allLooks)!
const posesOf = (build: Parameters<typeof edit.resolveBuild>[0]) =>
  textBuildTiming(edit.resolveBuild(build), 5).posesAt(180)

it.each([
  ['{a} of {b}', '1 of {b}'],
  ['{share, number, percent} {word, number}{b, number}', '25% many'],
  ['{a, plural, =0 {none} one {# {word}} other {#s}} {open', '1 many {open'],
])('fills "%s"', (template, text) =>
  expect(formatMotionMessage(template, { a: 1, share: 0.25, word: 'many' })).toBe(text),
)

it.each([...textBuildPresetTable.keys()])('plays "%s" the same after the editor has held it', (type) => {
  const older = { type, durationMs: 900, params: { riseEm: 2, 'c.scale.from': 3 } }
  expect(posesOf(edit.toStoredBuild(edit.toEditedBuild(older)!))).toEqual(posesOf(older))
})

it('copies the way in to the way out, without what only the way in has', () => {
  const params = {
    ...lookOf('mask-rise-line').params,
    durationMs: 600,
    'out.durationMs': 300,
    'parked.out.c.scale.from': 2,
  }
  expect(edit.keptKeys(edit.mirrorInToOut(params), (key) => key.includes('out.'))).toEqual({
    'out.durationMs': 300,
    'out.c.granularity': 'line',
    'out.c.dy.fromEm': 1.35,
    'out.c.alpha.from': 0,
    'out.c.alpha.capMs': 70,
  })
})

it('fits a side to a length', () => {
  const fitted = edit.fitSideTiming({ staggerFitMs: 9 }, 'in', { durationMs: 400, staggerMs: 100 }, 4, 1400)
  expect(fitted).toEqual({ durationMs: 800, staggerMs: 200 })
})

it('keeps the order of rows where the order of keys is lost, parked ones too', () => {
  const parked = edit.toggleParked(lookOf('scatter').params, { side: 'in', property: 'scale' })
  const moved = edit.reorderPropertyKeys(parked, 'in', 'scale', 0)
  const shuffled = Object.fromEntries(Object.entries(moved).toSorted(([one], [other]) => one.localeCompare(other)))
  expect(edit.rowsOfSide(shuffled, 'in')).toEqual(['scale', 'position', 'opacity'])
  expect(posesOf({ type: 'cascade-char', params: moved }).map(({ scale }) => scale)).toEqual([1, 1, 1, 1, 1])
  expect(edit.toggleParked(moved, { side: 'in', property: 'scale' })['c.scale.from']).toBe(0.9)
})

it.each(['below', 'above', 'left', 'right', 'spread', 'gather'])(
  'remembers a start from %s, at any distance',
  (from) => {
    const row = { side: 'out', property: 'position' } as const
    const params = edit.writeRow(edit.addRow({}, row), row, edit.positionPatch({ from, distance: 0, unit: 'px' }))
    expect(edit.readPosition(edit.readRow(params, row))).toMatchObject({ from, unit: 'px' })
  },
)

it('knows each Look of the gallery again', () => {
  for (const ref of lookCategories.flatMap(({ refs }) => refs))
    expect(currentLookOf(resolveLook(ref, allLooks), allLooks)).toEqual(ref)
  expect(lookOf('letter-spread').params).toMatchObject({ 'c.dx.fromPx': -14, 'c.dx.pattern': 'spread' })
})

const doubled = { durationMs: 1300, staggerMs: 180, 'c.alpha.capMs': 900 }
it.each<[BuildParams, string]>([
  [{ delayMs: 400 }, 'Blur In · per word'],
  [doubled, 'Blur In · per word · 0.5× speed'],
  [{ ...doubled, 'c.granularity': 'line' }, 'Blur In · per word · 0.5× speed · by line'],
  [{ durationMs: 3250, staggerMs: 450, 'c.alpha.capMs': 2250 }, 'Custom · from Rise by word'],
  [{ 'c.blur.fromPx': 4 }, 'Custom · from Rise by word'],
])('describes a Look with %o', (changes, text) =>
  expect(
    describeTextBuild({ value: { type: 'rise-word', params: { ...lookOf('blur-in').params, ...changes } }, allLooks }),
  ).toBe(text),
)

it('keeps the way out and the delay under another Look, and prefers a saved Look that has that way out', () => {
  const working = { type: 'fade', params: { ...lookOf('fade-through').params, delayMs: 300 } }
  const combined = combineLook(lookOf('blur-in'), working)
  expect(combined.params).toMatchObject({ delayMs: 300, 'out.c.alpha.from': 0, 'c.blur.fromPx': 18 })
  expect(describeTextBuild({ value: combined, allLooks })).toBe('Blur In · per word')
  const saved = allLooksWith([{ id: 'own', name: 'Ours', value: lookValueOf(combined) }])
  expect(describeTextBuild({ value: combined, allLooks: saved })).toBe('Ours')
})

it('writes an overlap where the transition lives, and copies the one that was inherited', () => {
  const [slide, presentation] = [
    { scope: 'slide', commit: vi.fn() },
    { scope: 'presentation', commit: vi.fn() },
  ] as const
  const global = {
    scope: 'global',
    spec: { type: 'push', direction: 'up', duration: 700, params: { easing: 'linear' } },
  } as const
  const inherited = pickOverlapWriter([slide, presentation, global])!
  expect(inherited.scope).toBe('presentation')
  expect(inherited.specWith(250)).toEqual({
    type: 'push-up',
    durationMs: 700,
    params: { easing: 'linear', overlapMs: 250 },
  })
  const own = pickOverlapWriter([{ ...slide, spec: inherited.specWith(0) }, presentation])!
  expect([own.scope, own.valueMs, own.specWith(undefined).params]).toEqual(['slide', 0, { easing: 'linear' }])
  expect(pickOverlapWriter([global])).toBeUndefined()
})

const text = (id: string, fields: Partial<Layer> = {}): Layer => ({
  ...createTextLayer(0, 0, id),
  id,
  name: id,
  ...fields,
})
const leaving = text('Words', { textBuild: lookOf('fade-through'), zIndex: 1 })
it.each<[string, Layer[], RegExp | undefined]>([
  ['dissolve', [leaving], undefined],
  ['swipe', [leaving], /^Swipe/],
  ['dissolve', [text('Still')], /has an Out/],
  ['dissolve', [{ ...leaving, parentId: 'group' }], /“Words” is in a group/],
  ['dissolve', [leaving, { ...createShapeLayer(0, 0, 'rect', []), zIndex: 2, blendMode: 'multiply' }], /above “Words”/],
])('says why an overlap is not seen in a %s', (preset, layers, hint) =>
  expect(overlapHint({ preset, layers })).toEqual(hint && expect.stringMatching(hint)),
)

it('marks a row whose previous one has moved, and makes room for the longest way out', () => {
  const input = (id: string, params: BuildParams) => ({
    layer: text(id),
    build: edit.resolveBuild({ type: 'fade', params }),
    count: 1,
  })
  const second = input('b', { delayMs: 500, outDelayMs: 200, 'out.durationMs': 900, 'out.c.alpha.from': 0 })
  const chosen = { b: { option: 'after-previous', relMs: 0 } } as const
  const model = buildTimelineModel('slide', [input('a', {}), second], chosen)
  expect([model.rows[1]!.start, model.rows[1]!.stale, model.endMs - model.triggerMs]).toEqual([
    'after-previous',
    undefined,
    1500,
  ])
  const moved = buildTimelineModel('slide', [input('a', { durationMs: 800 }), second], chosen)
  expect(moved.rows[1]!.stale).toEqual({ option: 'after-previous', snapDelayMs: 800 })
})

it('gives several layers one motion, each with a seed of its own', () => {
  const [edited, other] = [
    text('a', { motion: { preset: 'drift', seed: 1 } }),
    text('b', { motion: { preset: 'sway', seed: -2 } }),
  ]
  expect(motionForTarget(other, edited, { preset: 'drift', seed: 1, speed: 9 })).toEqual({
    preset: 'drift',
    seed: -2,
    speed: 4,
  })
  expect([-2, -5]).not.toContain(motionForTarget(other, edited, { preset: 'drift', seed: -5 })!.seed)
  expect(motionForTarget(other, edited, { preset: 'spin' })).toBe(other.motion)
})
