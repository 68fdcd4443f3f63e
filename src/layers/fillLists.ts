import { createFill } from '../fills/createFill.ts'
import type { Fill, GradientFill, ImageFill } from '../fills/fill.ts'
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

/** The main fill of a text or shape, for pickers that offer only a colour, a gradient or a picture. */
export interface FillSummary {
  type: 'color' | 'gradient' | 'image' | (string & {})
  color?: string | undefined
  gradient?: GradientFill | undefined
  image?: Pick<ImageFill, 'src' | 'fit'> | undefined
  opacity?: number | undefined
}
interface FillHolder {
  fills?: readonly Fill[]
}
const isMain = ({ scope = 'glyph' }: Fill) => scope === 'glyph'

export function getPrimaryFillSummary({ fills = [] }: FillHolder): FillSummary | null {
  const fill = fills.find(isMain)
  if (!fill) return null
  const { type, color, gradient, image, opacity } = fill
  if (type === 'gradient' && gradient) return { type, gradient, opacity }
  if (type === 'image' && image) return { type, image: { src: image.src, fit: image.fit ?? 'cover' }, opacity }
  return { type: 'color', color, opacity }
}

function withSummary(fill: Fill, { type, color, gradient, image, opacity }: FillSummary): Fill {
  const value = {
    ...(type === 'color' && { color }),
    ...(type === 'gradient' && { gradient }),
    ...(type === 'image' && image && { image: { src: image.src, fit: image.fit === 'none' ? 'cover' : image.fit } }),
  }
  return { ...fill, type, ...value, ...(opacity !== undefined && { opacity }) } as Fill
}

/** Writes the summary into the first fill of the letters; one of another type changes nothing. */
export function applyFillSummaryToGlyphFill({ fills = [] }: FillHolder, summary: FillSummary): { fills: Fill[] } {
  if (!['color', 'gradient', 'image'].includes(summary.type)) return { fills: [...fills] }
  const at = fills.findIndex(isMain)
  const fill = withSummary(fills[at] ?? createFill(summary.type), summary)
  return { fills: at < 0 ? [...fills, fill] : fills.with(at, fill) }
}
