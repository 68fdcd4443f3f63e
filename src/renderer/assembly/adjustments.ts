import { Container, Rectangle, type Filter } from 'pixi.js'
import { followedValues } from '../../fills/resolveValue.ts'
import type { Layer } from '../../layers/layer.ts'
import type { BuildContext } from '../engine/types.ts'
import { destroyNode } from '../gpu/ownership.ts'
import { rendererPorts } from '../ports.ts'
import { setChildren } from './children.ts'

/** By adjustment layer: its filter, kept while its record stays the same, and the container that carries it. */
export interface AdjustmentCache {
  adjustmentFilterCache: Map<string, { key: string; filter: Filter }>
  adjustmentScopeCache: Map<string, Container>
}
export const createAdjustmentCache = (): AdjustmentCache => ({
  adjustmentFilterCache: new Map(),
  adjustmentScopeCache: new Map(),
})

interface AdjustmentRecord {
  kind?: string
  isClipped?: boolean
  brightness?: number
  contrast?: number
  hue?: number
  saturation?: number
  fullData?: {
    curves?: unknown
    levels?: unknown
    threshold_level?: unknown
    posterize_levels?: number
    vibrance?: Record<string, unknown> | null
  }
  gradientMap?: { stops?: { color?: string; colorRef?: unknown }[]; reversed?: boolean; opacity?: number }
}
type Parameters = Record<string, unknown> | null

function gradientStops(ctx: BuildContext, { stops = [] }: NonNullable<AdjustmentRecord['gradientMap']>): unknown {
  const { values } = rendererPorts
  return stops.map((stop) =>
    stop.colorRef
      ? { ...stop, color: values.resolve(stop.colorRef, ctx.resolver, ctx.resolveScope) ?? stop.color }
      : stop,
  )
}

/** Each kind's filter and what it takes from the record; null where the record lacks what the filter needs. */
const kinds = new Map<string, { filter: string; read(ctx: BuildContext, adjustment: AdjustmentRecord): Parameters }>(
  Object.entries({
    invert: { filter: 'invert', read: () => ({}) },
    brightnesscontrast: {
      filter: 'brightnessContrast',
      read: (_, { brightness = 0, contrast = 0 }) => ({ brightness: brightness / 100, contrast: contrast * 2.55 }),
    },
    huesaturation: {
      filter: 'hueSaturation',
      read: (_, { hue = 0, saturation = 0 }) => ({ hue, saturation: saturation / 100 }),
    },
    curves: { filter: 'curves', read: (_, { fullData }) => (fullData?.curves ? { curves: fullData.curves } : null) },
    levels: { filter: 'levels', read: (_, { fullData }) => (fullData?.levels ? { levels: fullData.levels } : null) },
    gradientmap: {
      filter: 'gradientMap',
      read: (ctx, { gradientMap: map }) =>
        map ? { stops: gradientStops(ctx, map), reversed: map.reversed, mix: map.opacity ?? 1 } : null,
    },
    threshold: {
      filter: 'threshold',
      read: (_, { fullData }) => ({
        level: typeof fullData?.threshold_level === 'number' ? fullData.threshold_level : 128,
      }),
    },
    posterize: { filter: 'posterize', read: (_, { fullData }) => ({ levels: fullData?.posterize_levels ?? 4 }) },
    vibrance: { filter: 'vibrance', read: (_, { fullData }) => vibranceNumbers(fullData?.vibrance) },
  }),
)

/** What is left unset keeps the filter's own value. */
function vibranceNumbers(record: unknown): Parameters {
  if (typeof record !== 'object' || !record) return null
  const { vibrance, saturation } = record as Record<string, unknown>
  return {
    ...(typeof vibrance === 'number' && { vibrance }),
    ...(typeof saturation === 'number' && { saturation }),
  }
}

function makeFilter(ctx: BuildContext, adjustment: AdjustmentRecord): Filter | null {
  const kind = kinds.get(adjustment.kind ?? '')
  if (!kind) {
    console.warn(`Unsupported adjustment type: ${adjustment.kind}`)
    return null
  }
  const parameters = kind.read(ctx, adjustment)
  return parameters && rendererPorts.effects.adjustment(kind.filter, parameters)
}

function dropFilter({ adjustmentFilterCache: filters }: AdjustmentCache, layerId: string): void {
  const entry = filters.get(layerId)
  filters.delete(layerId)
  try {
    entry?.filter.destroy()
  } catch {
    // It is out of use either way.
  }
}

/** The same filter as long as the adjustment stays the same; null for one that changes nothing. */
export function createAdjustmentFilter(ctx: BuildContext, layer: Layer, cache: AdjustmentCache): Filter | null {
  const { adjustment } = layer
  if (!adjustment) return null
  const key = `${JSON.stringify(adjustment)}|${followedValues([adjustment], ctx.resolver)}`
  const cached = cache.adjustmentFilterCache.get(layer.id)
  if (cached?.key === key) return cached.filter
  dropFilter(cache, layer.id)
  const filter = makeFilter(ctx, adjustment)
  if (filter) cache.adjustmentFilterCache.set(layer.id, { key, filter })
  return filter
}

/**
 * Gathers what lies below an adjustment layer in its scope, or only the topmost of it when clipped, into one filtered
 * container. What comes later is drawn above, unfiltered.
 */
export function wrapInAdjustment(
  ctx: BuildContext,
  layer: Layer,
  below: readonly Container[],
  cache: AdjustmentCache,
): Container[] {
  const isClipped = !!layer.adjustment?.isClipped
  const affectedLayers = isClipped ? below.slice(-1) : [...below]
  if (!affectedLayers.length) return [...below]
  const scope = cache.adjustmentScopeCache.get(layer.id) ?? new Container({ label: `adj-container-${layer.id}` })
  cache.adjustmentScopeCache.set(layer.id, scope)
  scope.filters = filtersOf(ctx, layer, cache)
  scope.filterArea = new Rectangle(0, 0, ctx.slideSize.width, ctx.slideSize.height)
  setChildren(scope, affectedLayers)
  return [...below.slice(0, below.length - affectedLayers.length), scope]
}

function filtersOf(ctx: BuildContext, layer: Layer, cache: AdjustmentCache): Filter[] {
  try {
    const filter = createAdjustmentFilter(ctx, layer, cache)
    return filter ? [filter] : []
  } catch (error) {
    console.warn(`[RenderEngine] adjustment "${layer.name}" filter creation threw — skipping:`, error)
    return []
  }
}

/** Ends the filters and scopes of adjustment layers that are no longer shown. */
export function evictAdjustments(cache: AdjustmentCache, shown: ReadonlySet<string>): void {
  for (const [id, scope] of cache.adjustmentScopeCache) {
    if (shown.has(id)) continue
    scope.filters = []
    // What it held is shown elsewhere by now, or ends by itself.
    scope.removeChildren()
    destroyNode(scope)
    cache.adjustmentScopeCache.delete(id)
  }
  for (const id of cache.adjustmentFilterCache.keys()) if (!shown.has(id)) dropFilter(cache, id)
}
