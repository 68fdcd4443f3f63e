import type { Filter } from 'pixi.js'
import type { Fill } from '../../fills/fill.ts'
import type { MapStop } from '../../fills/toneTables.ts'
import type { EffectOptions } from '../ports.ts'
import { createGaussianBlur } from './blurs.ts'
import { FilterFactory } from './filterFactory.ts'
import { followTime } from './placement.ts'
import { numberOf, type Settings } from './settings.ts'

const GRAIN_CHANGES_PER_SECOND = 24
const percent = (value: unknown, otherwise: number) => numberOf(value, otherwise) / 100

const resolveColorRefsInStops = (stops: readonly MapStop[], resolveColor: EffectOptions['resolveColor']) =>
  stops.map((stop) => (stop.colorRef ? { ...stop, color: resolveColor(stop.colorRef, stop.color) } : stop))

type Reader = (record: Settings, options: EffectOptions) => Settings

/** By row type: its record, which is named as its filter, and what the filter is asked for. */
const readers = new Map<string, [record: keyof Fill, read: Reader]>([
  ['curves', ['curves', (curves) => ({ curves })]],
  ['levels', ['levels', (levels) => ({ levels })]],
  [
    'gradient-map',
    [
      'gradientMap',
      ({ stops = [], reversed }, { resolveColor }) => ({
        stops: resolveColorRefsInStops(stops as MapStop[], resolveColor),
        reversed,
      }),
    ],
  ],
  [
    'brightness-contrast',
    [
      'brightnessContrast',
      ({ brightness, contrast }) => ({ brightness: percent(brightness, 0), contrast: numberOf(contrast, 0) * 2.55 }),
    ],
  ],
  ['threshold', ['threshold', (record) => record]],
  ['posterize', ['posterize', (record) => record]],
  ['vibrance', ['vibrance', (record) => record]],
  ['pixelate', ['pixelate', ({ size = 8 }) => ({ size })]],
  ['sharpen', ['sharpen', ({ amount }) => ({ amount: percent(amount, 50) })]],
  [
    'vignette',
    [
      'vignette',
      ({ amount, size, roundness }) => ({
        amount: percent(amount, 50),
        size: percent(size, 50),
        roundness: percent(roundness, 50),
      }),
    ],
  ],
  ['motion-blur', ['motionBlur', (record) => ({ distance: 10, ...record })]],
  ['radial-blur', ['radialBlur', (record) => ({ amount: 20, ...record })]],
])

function hueSaturation({ hue, saturation, lightness, vibrance }: Settings): Filter[] {
  const settings = { hue, saturation: percent(saturation, 0), lightness: percent(lightness, 0) }
  const first = FilterFactory.create('hueSaturation', settings)
  return vibrance ? [first, FilterFactory.create('vibrance', { vibrance })] : [first]
}

function noise(record: Settings, options: EffectOptions): Filter {
  const filter = FilterFactory.create('noise', { amount: 10, monochromatic: true, ...record })
  if (!record['animated']) return filter
  return followTime(filter, options, (seconds) => {
    // After hours of show time a larger number has no digits left to make grain of.
    filter.values['uSeed'] = Math.floor(seconds * GRAIN_CHANGES_PER_SECOND) % 10_000
  })
}

function createBlurFilter({ radius, edgeMode }: Settings): Filter[] {
  const sigma = numberOf(radius, 0)
  return sigma > 0 ? createGaussianBlur(sigma, { keepsEdges: edgeMode === 'repeat' }) : []
}

/** The filters of a row that adjusts colour or sharpness; none for every other row, and for one without its record. */
export function buildAdjustmentFilters(fill: Fill, options: EffectOptions): Filter[] {
  if (fill.type === 'invert') return [FilterFactory.create('invert')]
  if (fill.type === 'blur') return createBlurFilter(fill.blur ?? {})
  if (fill.type === 'noise') return fill.noise ? [noise(fill.noise, options)] : []
  if (fill.type === 'hue-saturation') return fill.hueSaturation ? hueSaturation(fill.hueSaturation) : []
  const [name, read] = readers.get(fill.type) ?? []
  const record = name && (fill[name] as Settings | undefined)
  return record && read ? [FilterFactory.create(name, read(record, options), options.area)] : []
}
