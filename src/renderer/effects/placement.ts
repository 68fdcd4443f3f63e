import {
  FilterSystem,
  Sprite,
  type Bounds,
  type Container,
  type Filter,
  type FilterInstruction,
  type Matrix,
} from 'pixi.js'
import type { EffectOptions } from '../ports.ts'

export type Frame = NonNullable<EffectOptions['area']>

/** Where the node that carries a filter lies in the picture that is being drawn. */
export interface FilterGeometryBinding {
  /** From design units to the picture. */
  matrix: Matrix
  /** Units of the picture to one design unit. */
  designScale: number
  frame: () => Frame
}

function placementOf(host: Container): FilterGeometryBinding {
  // A sprite's own units are the pixels of its texture, which say nothing about the design.
  const isSprite = host instanceof Sprite && !!host.parent
  const matrix = (isSprite ? host.parent! : host).worldTransform.clone()
  const cached = (host.renderGroup ?? host.parentRenderGroup)?.cacheToLocalTransform
  if (cached) matrix.prepend(cached)
  const frame = () => (isSprite ? host : (host.filterArea ?? host.getLocalBounds()))
  return { matrix, designScale: Math.hypot(matrix.a, matrix.b) || 1, frame }
}

const listeners = new WeakMap<Filter, ((placement: FilterGeometryBinding) => void)[]>()

/** Runs before each drawing of the filter, early enough to set its padding. */
export function beforeDrawing<Kind extends Filter>(
  filter: Kind,
  listener: (placement: FilterGeometryBinding) => void,
): Kind {
  listeners.set(filter, [...(listeners.get(filter) ?? []), listener])
  return filter
}

export const bindFilterGeometry = (filter: Filter, placement: FilterGeometryBinding): void =>
  listeners.get(filter)?.forEach((listener) => listener(placement))

/** Whether it measures in design units, and so has to know where its node lies. */
const isDesignSpaceFilter = (filter: Filter): boolean => listeners.has(filter)

/** Fits a node's filters to where it lies; answers how far they draw beyond it. */
export function fitFilters(node: Container): number {
  const placed = node.filters?.filter(isDesignSpaceFilter) ?? []
  if (!placed.length) return 0
  const placement = placementOf(node)
  for (const filter of placed) bindFilterGeometry(filter, placement)
  return placed.reduce((sum, { padding }) => sum + padding, 0)
}

const reachOfChildren = ({ children }: Container): number =>
  children.reduce(
    (most, child) => (child.visible ? Math.max(most, fitFilters(child) + reachOfChildren(child)) : most),
    0,
  )

// The renderer measures filters in units of the screen, so a glow would be another one at every zoom and on every
// output; and it measures a node without its children's filters, so a faded group would cut their glow off.
const system = FilterSystem.prototype as unknown as {
  _calculateFilterArea: (instruction: FilterInstruction, bounds: Bounds) => void
}
const measure = system._calculateFilterArea
system._calculateFilterArea = function (instruction, bounds) {
  measure.call(this, instruction, bounds)
  const { container, filterEffect } = instruction
  if (!container) return
  fitFilters(container)
  if (!filterEffect.filterArea) bounds.pad(reachOfChildren(container))
}

/** Keeps a filter at the time of the show, or at the one moment of a still. */
export function followTime<Kind extends Filter>(
  filter: Kind,
  { clock, stillT }: EffectOptions,
  advance: (seconds: number) => void,
): Kind {
  advance(stillT ?? clock?.time ?? 0)
  if (stillT !== undefined || !clock) return filter
  return beforeDrawing(filter, () => {
    advance(clock.time)
    clock.requestFrame()
  })
}
