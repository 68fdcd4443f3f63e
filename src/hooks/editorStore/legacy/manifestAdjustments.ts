import { createFill } from '../../../fills/createFill.ts'
import type { Fill } from '../../../fills/fill.ts'
import { isRecord } from '../../../model/equality.ts'
import {
  channelOf,
  colorValueToHex,
  curvePoints,
  type Channel,
  type CurvePoint,
  type ManifestColor,
} from './manifestValues.ts'

type Values = Record<string, unknown>
export interface ManifestStop {
  position: number
  color: ManifestColor
}
interface GradientMap {
  stops?: ManifestStop[]
  reversed?: boolean
}
/** An adjustment as manifests hold it; which fields there are depends on its kind and on who wrote it. */
export interface ManifestAdjustment {
  kind: string
  name?: string
  brightness?: number
  contrast?: number
  hue_saturation?: { master?: Partial<Record<'hue' | 'saturation' | 'lightness', number>> }
  curves?: unknown
  levels?: unknown
  gradient_map?: GradientMap
  vibrance?: Partial<Record<'vibrance' | 'saturation', number>>
  threshold_level?: number
  posterize_levels?: number
  [field: string]: unknown
}
export interface AdjustedLayer {
  customData?: { affecting_adjustments?: ManifestAdjustment[]; [field: string]: unknown }
  affectingAdjustments?: ManifestAdjustment[]
}

export interface LevelRange {
  inputMin: number
  inputMax: number
  outputMin: number
  outputMax: number
  gamma: number
}
/** One adjustment that acts on a layer, in the editor's units. */
export interface AdjustmentDescriptor {
  kind: string
  name: string
  brightness?: number
  contrast?: number
  hue?: number
  saturation?: number
  lightness?: number
  curves?: Partial<Record<Channel, CurvePoint[]>>
  levels?: Partial<Record<Channel, LevelRange>>
  gradientMap?: { enabled: true; stops: { position: number; color: string }[]; reversed: boolean }
  invert?: true
  grayscale?: true
}

const listOf = (value: unknown): Values[] => [value].flat().filter(isRecord)
const numberOf = (record: Values, names: string[], missing: number): number =>
  (names.map((name) => record[name]).find((value) => typeof value === 'number') as number | undefined) ?? missing

function levelsOf(value: unknown): Partial<Record<Channel, LevelRange>> {
  const entries = listOf(value).flatMap((record) => {
    const channel = record.channel === undefined ? 'composite' : channelOf(record.channel)
    const range: LevelRange = {
      inputMin: numberOf(record, ['inputBlack', 'input_black'], 0),
      inputMax: numberOf(record, ['inputWhite', 'input_white'], 255),
      outputMin: numberOf(record, ['outputBlack', 'output_black'], 0),
      outputMax: numberOf(record, ['outputWhite', 'output_white'], 255),
      gamma: numberOf(record, ['gamma'], 1),
    }
    return channel ? [[channel, range] as const] : []
  })
  return Object.fromEntries(entries)
}
/** A list of channels, or a record by channel, which may lie in `channels`. */
function curvesOf(value: unknown): Partial<Record<Channel, CurvePoint[]>> {
  const byChannel = isRecord(value) && isRecord(value.channels) ? value.channels : value
  const entries: [unknown, unknown][] = Array.isArray(byChannel)
    ? listOf(byChannel).map((curve) => [curve.channel, curve.points])
    : Object.entries(isRecord(byChannel) ? byChannel : {})
  const known = entries.flatMap(([name, points]) => {
    const channel = channelOf(name)
    return channel && Array.isArray(points) ? [[channel, curvePoints(points)] as const] : []
  })
  return Object.fromEntries(known)
}
const isEmpty = (record: object) => Object.keys(record).length === 0
const stopsOf = (map: GradientMap) =>
  (map.stops ?? []).map(({ position, color }) => ({ position, color: colorValueToHex(color) }))

const describe: Record<string, (entry: ManifestAdjustment) => Partial<AdjustmentDescriptor> | null> = {
  brightnesscontrast: ({ brightness = 0, contrast = 0 }) => ({ brightness: brightness / 150, contrast }),
  huesaturation: ({ hue_saturation: values }) => {
    const { hue = 0, saturation = 0, lightness = 0 } = values?.master ?? {}
    return values?.master ? { hue, saturation: saturation / 100, lightness: lightness / 100 } : {}
  },
  curves: ({ curves }) => (Array.isArray(curves) ? { curves: curvesOf(curves) } : {}),
  levels: ({ levels }) => ({ levels: levelsOf(levels) }),
  gradientmap: ({ gradient_map: map }) =>
    map?.stops ? { gradientMap: { enabled: true, stops: stopsOf(map), reversed: map.reversed ?? false } } : {},
  invert: () => ({ invert: true }),
  blackwhite: () => ({ grayscale: true }),
}
export const readAffectingAdjustments = (layer: AdjustedLayer): AdjustmentDescriptor[] =>
  (layer.customData?.affecting_adjustments ?? []).flatMap((entry) => {
    const kind = entry.kind.toLowerCase()
    const found = describe[kind]?.(entry)
    return found ? [{ kind, name: entry.name ?? entry.kind, ...found }] : []
  })

/** With the values where the effect row reads them, too. */
function effectFill({ type, id, effect, ...record }: Partial<Fill>): Fill {
  const [values = {}] = Object.values(record) as Values[]
  const params = { ...(type === 'levels' && (values.composite as Values)), ...values } as never
  return createFill(type!, { ...record, ...(id && { id }), effect: effect ?? { type: type!, params } })
}

const levelFields = ({ inputMin, inputMax, gamma, outputMin, outputMax }: LevelRange) => ({
  inputBlack: inputMin,
  inputWhite: inputMax,
  gamma,
  outputBlack: outputMin,
  outputWhite: outputMax,
})
const levelsFill = (levels: Partial<Record<Channel, LevelRange>>): Partial<Fill> | null => {
  const channels = Object.entries(levels).map(([channel, range]) => [channel, levelFields(range)])
  return channels.length ? { type: 'levels', levels: Object.fromEntries(channels) as Values } : null
}
const curvesFill = (curves: ReturnType<typeof curvesOf>): Partial<Fill> | null =>
  isEmpty(curves) ? null : { type: 'curves', curves }
const brightnessFill = ({ brightness = 0, contrast = 0 }: ManifestAdjustment): Partial<Fill> | null =>
  brightness || contrast ? { type: 'brightness-contrast', brightnessContrast: { brightness, contrast } } : null
const saturationFill = ({ hue_saturation: values }: ManifestAdjustment): Partial<Fill> | null => {
  const { hue = 0, saturation = 0, lightness = 0 } = values?.master ?? {}
  return values?.master ? { type: 'hue-saturation', hueSaturation: { hue, saturation, lightness } } : null
}
const gradientMapFill = ({ gradient_map: map }: ManifestAdjustment): Partial<Fill> | null =>
  map?.stops?.length
    ? { type: 'gradient-map', gradientMap: { stops: stopsOf(map), reversed: map.reversed ?? false } }
    : null

/** The effect rows of other kinds that importers pass on as they read them. */
const otherAdjustments: Record<string, string> = {
  exposure: 'exposure',
  colorbalance: 'color-balance',
  photofilter: 'photo-filter',
  channelmixer: 'channel-mixer',
  selectivecolor: 'selective-color',
  colorlookup: 'adjustment',
}

/** One adjustment as importers describe it: levels and curves by channel. */
export function adjustmentToEffectFill(entry: ManifestAdjustment): Fill | null {
  const kind = entry.kind.toLowerCase()
  const makers: Record<string, () => Partial<Fill> | null> = {
    gradientmap: () => gradientMapFill(entry),
    blackwhite: () => ({
      type: 'gradient-map',
      gradientMap: {
        stops: [
          { position: 0, color: '#000000' },
          { position: 1, color: '#ffffff' },
        ],
        reversed: false,
      },
    }),
    levels: () => {
      const channels = Object.entries(isRecord(entry.levels) ? entry.levels : {}) as [string, LevelRange | undefined][]
      const known = channels.flatMap(([name, range]) => (channelOf(name) && range ? [[channelOf(name)!, range]] : []))
      return levelsFill(Object.fromEntries(known) as Partial<Record<Channel, LevelRange>>)
    },
    curves: () => curvesFill(curvesOf(entry.curves)),
    brightnesscontrast: () => brightnessFill(entry),
    huesaturation: () => saturationFill(entry),
    vibrance: () => {
      const { vibrance = 0, saturation = 0 } = entry.vibrance ?? {}
      return entry.vibrance ? { type: 'vibrance', vibrance: { vibrance, saturation } } : null
    },
    invert: () => ({ type: 'invert' }),
    threshold: () => ({ type: 'threshold', threshold: { level: entry.threshold_level ?? 128 } }),
    posterize: () => ({ type: 'posterize', posterize: { levels: entry.posterize_levels ?? 4 } }),
  }
  const type = otherAdjustments[kind]
  const other = type ? { type, effect: { type: kind, params: structuredClone(entry) as never } } : null
  const fill = makers[kind] ? makers[kind]() : other
  return fill ? effectFill(fill) : null
}

const olderFills: Record<string, (entry: ManifestAdjustment) => Partial<Fill> | null> = {
  gradientmap: gradientMapFill,
  curves: ({ curves }) => curvesFill(curvesOf(curves)),
  levels: ({ levels }) => levelsFill(levelsOf(levels)),
  brightnesscontrast: brightnessFill,
  huesaturation: saturationFill,
  invert: () => ({ type: 'invert' }),
}
/** What acts on a layer, as rows of its fills. */
export function buildEffectFills(layer: AdjustedLayer): Fill[] {
  const older = (layer.customData?.affecting_adjustments ?? []).flatMap(
    (entry) => olderFills[entry.kind.toLowerCase()]?.(entry) ?? [],
  )
  const now = Date.now()
  return [
    ...older.map((fill, index) => effectFill({ ...fill, id: `effect-fill-${now}-${index}` })),
    ...(layer.affectingAdjustments ?? []).flatMap((entry) => adjustmentToEffectFill(entry) ?? []),
  ]
}
