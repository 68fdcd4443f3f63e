import { expect, it } from 'vitest'
import { REPEATER_DEFAULTS } from './createFill.ts'
import type { RepeaterSettings } from './fill.ts'
import { createSeededRandom, layoutRepeaterInstances } from './repeaterLayout.ts'

const frame = { width: 200, height: 100 }
const lay = (settings: Partial<RepeaterSettings>) =>
  layoutRepeaterInstances({ ...structuredClone(REPEATER_DEFAULTS), ...settings } as RepeaterSettings, frame)
const round = (value: number) => Math.round(value * 1000) / 1000 + 0
const places = (settings: Partial<RepeaterSettings>) => lay(settings).map(({ x, y }) => [round(x), round(y)])

it.each<[string, Partial<RepeaterSettings>, number[][]]>([
  [
    'a full circle',
    { layout: 'radial', count: 4, radius: 50 },
    [
      [100, 0],
      [0, 100],
      [-100, 0],
      [0, -100],
    ],
  ],
  [
    'an arc',
    { layout: 'radial', count: 3, sweep: 180, radius: 50 },
    [
      [100, 0],
      [0, 100],
      [-100, 0],
    ],
  ],
  ['no ring as one', { layout: 'radial', count: 1, rings: 0, sweep: 90, radius: 50 }, [[100, 0]]],
  [
    'a grid',
    { columns: 2, rows: 2, spacing: { x: 100, y: 100 } },
    [
      [-100, -50],
      [100, -50],
      [-100, 50],
      [100, 50],
    ],
  ],
  [
    'a line',
    { layout: 'linear', count: 2, spacing: { x: 100, y: 0 } },
    [
      [-100, 0],
      [100, 0],
    ],
  ],
])('lays out %s', (_what, settings, wanted) => expect(places(settings)).toEqual(wanted))

it('grows, turns and fades from copy to copy', () => {
  const [first, second, third] = lay({
    layout: 'linear',
    count: 3,
    step: { scale: 0.5, rotation: 90 },
    opacity: { start: 1, end: 0 },
  })
  expect([first!.scale, second!.scale, third!.scale]).toEqual([1, 1.5, 2.25])
  expect([second!.rotation, second!.alpha, third!.alpha]).toEqual([Math.PI / 2, 0.5, 0])
})

it('spreads copies alike for the same seed, each kind of jitter by itself, and never mirrors one', () => {
  const jitter = { position: 50, scale: 0, rotation: 0, opacity: 0 }
  expect(places({ jitter })).toEqual(places({ jitter: { ...jitter, scale: 9 } }))
  expect(places({ jitter })).not.toEqual(places({ jitter, seed: 2 }))
  expect(lay({ jitter: { ...jitter, scale: 9 } }).every(({ scale }) => scale >= 0)).toBe(true)
  const random = createSeededRandom(1)
  expect([random(), random()].map(round)).toEqual([0.627, 0.003])
})
