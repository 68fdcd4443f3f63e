import { roleFromName } from '../../content/pour/inferRoles.ts'
import { normalizeRoleId } from '../../content/pour/roles.ts'
import type { Point } from '../../fills/fill.ts'
import { coverCanvas, coversCanvas } from '../fitLayers.ts'
import type { Layer } from '../layer.ts'
import type { Size } from '../mask.ts'
import { scaleTextStyle } from '../scaleContent.ts'
import measured from './templateStatistics.json'

export type Statistic = Record<'median' | 'p25' | 'p75', number>
/** Where the largest layer of a kind stands, in shares of its canvas. */
export interface TransitionStats {
  n: number
  box: Record<'x' | 'y' | 'w' | 'h', Statistic>
  gravity?: Record<'x' | 'y', Statistic>
  coversCanvasShare?: number
}
export type CanvasShape = 'wide' | 'square' | 'tall'
export const shapeOfCanvas = ({ width, height }: Size): CanvasShape =>
  width > height * 1.15 ? 'wide' : height > width * 1.15 ? 'tall' : 'square'
export const transitionKeyOf = (from: Size, to: Size): string | null =>
  shapeOfCanvas(from) === shapeOfCanvas(to) ? null : `${shapeOfCanvas(from)}>${shapeOfCanvas(to)}`

const byShape = measured as Record<CanvasShape, Record<string, TransitionStats>>
const shapes = Object.keys(byShape) as CanvasShape[]
/**
 * Nobody's designs were sampled: the numbers are measured on the built-in templates, which exist for every role in each
 * shape. `templateStatistics.test.ts` measures them, and says how to write them anew.
 */
export const reflowStatistics = {
  minSamples: 5,
  transitions: Object.fromEntries(
    shapes.flatMap((from) => shapes.filter((to) => to !== from).map((to) => [`${from}>${to}`, byShape[to]])),
  ),
}

export function learnedTransitionStats(transition: string | null, kind: string): TransitionStats | undefined {
  const kinds = reflowStatistics.transitions[transition ?? '']
  return [kinds?.[kind] ?? kinds?.[normalizeRoleId(kind)]].find(
    (stats) => stats && stats.n >= reflowStatistics.minSamples,
  )
}
export const stableMedian = (statistic: Statistic | undefined): number | undefined =>
  statistic && Number.isFinite(statistic.median) && statistic.p75 - statistic.p25 <= 0.15 ? statistic.median : undefined

export function learnedGravity(from: Size, to: Size): Point | undefined {
  const found = ['background', 'photo'].map((kind) => learnedTransitionStats(transitionKeyOf(from, to), kind)?.gravity)
  const [x, y] =
    found
      .map((gravity) => [stableMedian(gravity?.x), stableMedian(gravity?.y)])
      .find((pair) => !pair.includes(undefined)) ?? []
  return x === undefined ? undefined : { x: Math.min(1, Math.max(0, x)), y: Math.min(1, Math.max(0, y!)) }
}

export function layerKindOfLayer(layer: Layer, canvas: Size): string {
  const role = normalizeRoleId(layer.role ?? roleFromName(layer.name))
  if (role && role !== 'scrim') return role
  return layer.text ? 'body' : coversCanvas(layer, canvas) ? 'background' : 'decoration'
}
/** Kinds by layer id. */
export function largestLayerPerKind(layers: readonly Layer[], canvas: Size): Map<string, string> {
  const areaOf = ({ width, height }: Layer) => Math.max(0, width) * Math.max(0, height)
  const largest = new Map<string, string>()
  for (const layer of layers.toSorted((a, b) => areaOf(b) - areaOf(a))) {
    const kind = layerKindOfLayer(layer, canvas)
    if (![...largest.values()].includes(kind)) largest.set(layer.id, kind)
  }
  return largest
}

interface Adjusted {
  layer: Layer
  fields: string[]
}
function withWidth(layer: Layer, width: number, pinnedFontSize: number | undefined): Layer {
  if (!layer.text) return { ...layer, width }
  const [growth, { fontSize }] = [width / layer.width, layer.text]
  const scale =
    growth > 1 && fontSize > 0 ? Math.min(growth, Math.max(1, (pinnedFontSize ?? fontSize) / fontSize)) : growth
  if (Math.abs(scale - 1) <= 0.01) return { ...layer, width }
  return {
    ...layer,
    width,
    height: Math.max(1, Math.round(layer.height * scale)),
    text: scaleTextStyle(layer.text, scale),
  }
}
export function applyBoxStatistics(
  given: Layer,
  { box }: TransitionStats,
  to: Size,
  pinnedFontSize?: number,
): Adjusted {
  const [w, h, x, y] = (['w', 'h', 'x', 'y'] as const).map((field) => {
    const median = stableMedian(box[field])
    return median === undefined
      ? undefined
      : Math.round(median * (field === 'w' || field === 'x' ? to.width : to.height))
  })
  const isWider = w !== undefined && given.width > 0 && Math.abs(Math.max(1, w) / given.width - 1) > 0.01
  const sized = isWider ? withWidth(given, Math.max(1, w), pinnedFontSize) : given
  const layer = {
    ...sized,
    height: h === undefined || given.text ? sized.height : Math.max(1, h),
    x: x ?? given.x,
    y: y ?? given.y,
  }
  const changed = { w: isWider, h: layer.height !== sized.height, x: layer.x !== given.x, y: layer.y !== given.y }
  const fields = Object.entries(changed).flatMap(([field, isChanged]) => (isChanged ? field : []))
  return { layer: fields.length ? layer : given, fields }
}

export function placePictureFromStats(layer: Layer, stats: TransitionStats, to: Size): Adjusted {
  const gaps = [
    layer.x / to.width,
    layer.y / to.height,
    1 - (layer.x + layer.width) / to.width,
    1 - (layer.y + layer.height) / to.height,
  ]
  if ((stats.coversCanvasShare ?? 0) < 0.9 || gaps.some((gap) => gap > 0.02))
    return applyBoxStatistics(layer, stats, to)
  return gaps.every((gap) => gap === 0) ? { layer, fields: [] } : { layer: coverCanvas(layer, to), fields: ['cover'] }
}

export interface LearnedAdjustment {
  layerId: string
  role: string
  fields: string[]
  samples: number
}
/** Nudges the main layer of each kind to where such layers stand in this shape, as far as the templates agree on that. */
export function applyLearnedAdjustments(
  given: readonly Layer[],
  from: Size,
  to: Size,
  pinnedFontSizes?: ReadonlyMap<string, number>,
): { layers: Layer[]; applied: LearnedAdjustment[]; transition: string | null } {
  const [transition, kinds] = [transitionKeyOf(from, to), largestLayerPerKind(given, to)]
  const applied: LearnedAdjustment[] = []
  const layers = given.map((one) => {
    const role = kinds.get(one.id) ?? 'decoration'
    const stats = role !== 'decoration' && learnedTransitionStats(transition, role)
    if (!stats) return one
    const { layer, fields } = ['media', 'logo', 'background'].includes(role)
      ? placePictureFromStats(one, stats, to)
      : applyBoxStatistics(one, stats, to, pinnedFontSizes?.get(one.id))
    if (fields.length) applied.push({ layerId: one.id, role, fields, samples: stats.n })
    return layer
  })
  return { layers, applied, transition }
}
