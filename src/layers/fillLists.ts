import type { Fill } from '../fills/fill.ts'
import type { SwatchRef } from '../fills/swatchRef.ts'
import type { Layer, ShapeRecord, TextRecord, VectorRecord } from './layer.ts'

const holders = { shape: 'shape', text: 'text', vector: 'vector' } as const
const holderOf = (layer: Layer) => {
  const name = holders[layer.type as keyof typeof holders]
  return name && layer[name] ? name : null
}

/** The paint of a layer, bottom first, from where its type keeps it. */
export function getLayerFills(layer: Layer): Fill[] {
  const holder = holderOf(layer)
  return (holder ? layer[holder]!.fills : layer.fills) ?? []
}

/** The patch that stores a list in that same place. */
export function withLayerFills(layer: Layer, fills: Fill[]): Partial<Layer> {
  const holder = holderOf(layer)
  if (!holder) return { fills }
  return { [holder]: { ...(layer[holder] as ShapeRecord | TextRecord | VectorRecord), fills } }
}
export const setLayerFills = withLayerFills

const records = Object.values(holders)
/** Of every list that the layer has, whatever its type. */
export const fillsOfLayer = (layer: Layer): Fill[] =>
  [layer, ...records.map((name) => layer[name])].flatMap((holder) => holder?.fills ?? [])

/** Changes those same fills. The layer itself when none of them changes. */
export function mapLayerFills(layer: Layer, change: (fill: Fill) => Fill): Layer {
  const inHolder = <Holder extends { fills?: Fill[] }>(holder: Holder): Holder => {
    const fills = holder.fills?.map(change)
    return fills?.some((fill, index) => fill !== holder.fills![index]) ? { ...holder, fills } : holder
  }
  return records.reduce((current, name) => {
    const record = current[name] && inHolder(current[name])
    return record === current[name] ? current : { ...current, [name]: record }
  }, inHolder(layer))
}

interface Stop {
  color: string
  colorRef?: SwatchRef
}
export type ResolveColor = (reference: SwatchRef, literal: string) => string

const hasReference = (fill: Fill) =>
  Boolean(fill.colorRef) ||
  Boolean(fill.gradient?.colorStops?.some((stop) => (stop as Stop).colorRef)) ||
  Boolean((fill.gradientMap?.stops as Stop[] | undefined)?.some((stop) => stop.colorRef))

/** Puts the colours that fills refer to in place of those stored beside the references. */
export function resolveFillColorRefs<T extends readonly Fill[] | undefined>(fills: T, resolve: ResolveColor): T {
  if (!fills?.some(hasReference)) return fills
  const inStops = <S>(stops: readonly S[]): S[] =>
    stops.map((stop) => {
      const { colorRef, color } = stop as Stop
      return colorRef ? { ...stop, color: resolve(colorRef, color) } : stop
    })
  return fills.map((fill) => ({
    ...fill,
    ...(fill.colorRef && { color: resolve(fill.colorRef, fill.color ?? '#ffffff') }),
    ...(fill.gradient?.colorStops && {
      gradient: { ...fill.gradient, colorStops: inStops(fill.gradient.colorStops) },
    }),
    ...(Array.isArray(fill.gradientMap?.stops) && {
      gradientMap: { ...fill.gradientMap, stops: inStops(fill.gradientMap.stops as Stop[]) },
    }),
  })) as unknown as T
}
