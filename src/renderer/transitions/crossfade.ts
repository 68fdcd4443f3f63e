import { AlphaFilter, type Container } from 'pixi.js'
import type { MixWeights } from '../engine/types.ts'
import { own } from '../gpu/ownership.ts'

interface Filters {
  /** Keeps the sum of both pictures apart from what lies below them. */
  mixIsolation: AlphaFilter
  mixIncoming: AlphaFilter
  mixOutgoing: AlphaFilter
}
const filtersByHost = new WeakMap<Container, Filters>()

const weightFilter = () => new AlphaFilter({ alpha: 1, resolution: 'inherit', antialias: 'inherit' })

function filtersOf(host: Container): Filters {
  const known = filtersByHost.get(host)
  if (known) return known
  const filters = { mixIsolation: weightFilter(), mixIncoming: weightFilter(), mixOutgoing: weightFilter() }
  // Two weighted pictures laid over each other would be darker than either in the middle, whichever comes first.
  filters.mixIncoming.blendMode = 'add'
  filters.mixOutgoing.blendMode = 'add'
  filtersByHost.set(host, filters)
  own(host, ...Object.values(filters))
  return filters
}

function setFilter(node: Container, filter: AlphaFilter | null): void {
  if (node.destroyed) return
  const current = node.filters?.[0] ?? null
  if (current !== filter) node.filters = filter ? [filter] : null
}
const clamp = (value: number) => Math.min(1, Math.max(0, value))

/** Adds two weighted pictures inside their host. Weights that sum to 1 keep brightness and coverage. */
export function crossfade(host: Container, below: Container, above: Container, weights: MixWeights): void {
  const { mixIsolation, mixIncoming, mixOutgoing } = filtersOf(host)
  mixIncoming.alpha = clamp(weights.incoming)
  mixOutgoing.alpha = clamp(weights.outgoing)
  setFilter(host, mixIsolation)
  setFilter(below, mixIncoming)
  setFilter(above, mixOutgoing)
}
export function endCrossfade(...nodes: (Container | null)[]): void {
  for (const node of nodes) if (node) setFilter(node, null)
}
