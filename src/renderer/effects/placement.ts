import { FilterSystem, Sprite, type Container, type Filter, type Matrix } from 'pixi.js'
import type { EffectOptions } from '../ports.ts'

export type Frame = NonNullable<EffectOptions['area']>

/** Where the node that carries a filter lies in the picture that is being drawn. */
export interface Placement {
  /** From design units to the picture. */
  matrix: Matrix
  /** Units of the picture to one design unit. */
  scale: number
  frame: () => Frame
}

function placementOf(host: Container): Placement {
  // A sprite's own units are the pixels of its texture, which say nothing about the design.
  const isSprite = host instanceof Sprite && !!host.parent
  const matrix = (isSprite ? host.parent! : host).worldTransform.clone()
  const cached = (host.renderGroup ?? host.parentRenderGroup)?.cacheToLocalTransform
  if (cached) matrix.prepend(cached)
  const frame = () => (isSprite ? host : (host.filterArea ?? host.getLocalBounds()))
  return { matrix, scale: Math.hypot(matrix.a, matrix.b) || 1, frame }
}

const listeners = new WeakMap<Filter, ((placement: Placement) => void)[]>()

/** Runs before each drawing of the filter, early enough to set its padding. */
export function beforeDrawing<Kind extends Filter>(filter: Kind, listener: (placement: Placement) => void): Kind {
  listeners.set(filter, [...(listeners.get(filter) ?? []), listener])
  return filter
}

export const place = (filter: Filter, placement: Placement): void =>
  listeners.get(filter)?.forEach((listener) => listener(placement))

// The renderer measures filters in units of the screen: a glow would be another one at every zoom and on every output.
// eslint-disable-next-line typescript/unbound-method
const { push } = FilterSystem.prototype
FilterSystem.prototype.push = function (instruction) {
  const { container, filterEffect } = instruction
  const placed = filterEffect.filters?.filter((filter) => listeners.has(filter)) ?? []
  if (container && placed.length) {
    const placement = placementOf(container)
    for (const filter of placed) place(filter, placement)
  }
  push.call(this, instruction)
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
