import { AlphaFilter, Container, Sprite, type Texture } from 'pixi.js'
import type { GradientFill, Point } from '../../fills/fill.ts'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { shadowOffset, type ShadowEntry } from '../../model/layerShadows.ts'
import type { BuildContext } from '../engine/types.ts'
import { resolveShadowPaintEffect, type ShadowPaintEffect } from '../geometry/strokeSpec.ts'
import { own } from '../gpu/ownership.ts'
import { resolveColor } from '../resolveColor.ts'
import { storedShadows } from './storedShadows.ts'

interface ShadowStep extends Point {
  scale: number
  alpha: number
}
/** A shadow as it is drawn: lengths in design units. */
export interface ResolvedShadow {
  id: string
  scope: string
  color: string
  opacity: number
  blurPx: number
  spreadPx: number
  /** One copy, or the many of a long shadow. */
  steps: ShadowStep[]
  effect: ShadowPaintEffect | null
  gradient: GradientFill | null
  /** Degrees in which a pattern runs. */
  patternAngle: number
}
interface LongShadow {
  kind?: string
  generator?: { steps?: number; fade?: number; taper?: number }
}
type StoredShadow = ShadowEntry & { transform?: LongShadow; paint?: { gradient?: GradientFill; effect?: object } }

/** From far to near, so that the nearest copy lies on top. */
function longSteps({ steps = 24, fade = 0, taper = 0 }: NonNullable<LongShadow['generator']>, offset: Point) {
  const count = Math.min(64, Math.max(1, Math.round(steps)))
  return Array.from({ length: count }, (_, index): ShadowStep => {
    const reach = (count - index) / count
    return { x: offset.x * reach, y: offset.y * reach, scale: 1 - taper * reach, alpha: 1 - fade * reach }
  })
}

const within = (value: unknown, least: number, most: number, usual: number) =>
  Number.isFinite(value) ? Math.min(most, Math.max(least, value as number)) : usual
/** What can be set of a long shadow, within the limits of a control. */
export const clampLongShadowGenerator = ({ transform: { generator = {} } = {} }: StoredShadow) => ({
  steps: Math.round(within(generator.steps, 2, 48, 24)),
  fade: within(generator.fade, 0, 0.9, 0),
  taper: within(generator.taper, 0, 0.9, 0),
})

/** The shadow in another of its styles. Its colours stay, and a pattern that it has keeps its measures. */
export function setShadowStyle(shadow: StoredShadow, style: string): StoredShadow {
  const { transform: _transform, paint: _paint, ...plain } = shadow
  const { gradient } = shadow.paint ?? {}
  const colours = gradient ? { gradient } : {}
  if (style === 'classic') return { ...plain, paint: colours }
  if (style === 'long')
    return { ...plain, paint: colours, transform: { kind: 'long', generator: clampLongShadowGenerator(plain) } }
  const kind = { striped: 'stripes', halftone: 'halftone' }[style]
  const effect = kind && resolveShadowPaintEffect({ ...shadow, paint: { effect: { ...shadow.paint?.effect, kind } } })
  return effect ? { ...plain, paint: { ...colours, effect } } : plain
}

type Resolving = Pick<BuildContext, 'resolver' | 'resolveScope'>
export function resolveShadow(ctx: Resolving, shadow: StoredShadow): ResolvedShadow {
  const { id, scope = 'glyph', color = '#000000', colorRef, blur = 5, opacity = 0.5, spread = 0, transform } = shadow
  const offset = shadowOffset(shadow)
  const share = Math.min(100, Math.max(0, spread)) / 100
  const isLong = transform?.kind === 'long'
  const { gradient } = shadow.paint ?? {}
  const isGradient = !!gradient?.colorStops?.length && gradient.enabled !== false
  const effect = resolveShadowPaintEffect(shadow)
  return {
    id,
    scope,
    color: resolveColor(ctx, colorRef, color),
    opacity,
    blurPx: Math.max(0, blur) * (1 - share),
    spreadPx: Math.max(0, blur) * share,
    steps: isLong ? longSteps(transform.generator ?? {}, offset) : [{ ...offset, scale: 1, alpha: 1 }],
    effect,
    gradient: isGradient ? resolvedStops(ctx, gradient) : null,
    patternAngle: (shadow.angle ?? 0) + (effect?.params.angleOffset ?? 0),
  }
}
const resolvedStops = (ctx: Resolving, gradient: GradientFill): GradientFill => ({
  ...gradient,
  colorStops: gradient.colorStops.map((stop) => ({ ...stop, color: resolveColor(ctx, stop.colorRef, stop.color) })),
})

/** The drop shadows of a layer's letters or outline, the first of the list last: it lies on top. */
export const dropShadows = (ctx: Resolving, layer: Pick<Layer, 'effects'>, scope: 'glyph' | 'background') =>
  storedShadows(layer, { inner: false, scope })
    .toReversed()
    .map((shadow) => resolveShadow(ctx, shadow))

/** How far a shadow reaches out of what throws it, without its offset. */
export const shadowReach = ({ blurPx, spreadPx }: ResolvedShadow): number => Math.ceil(blurPx * 3 + spreadPx)

/** All copies of a baked shadow. `corner` is where the picture lies without an offset, `box` what throws it. */
export function placeShadow(
  shadow: ResolvedShadow,
  texture: Texture,
  corner: Point,
  box: Size,
  label: string,
): Container {
  const { steps, opacity } = shadow
  const node = new Container({ label })
  if (steps.length === 1) node.alpha = opacity
  else {
    // Faded one by one, many copies on each other would be as dark as ever.
    const filter = new AlphaFilter({ alpha: opacity, resolution: 'inherit', antialias: 'inherit' })
    node.filters = [filter]
    own(node, filter)
  }
  for (const { x, y, scale, alpha } of steps) {
    const place = {
      x: corner.x * scale + x + (box.width * (1 - scale)) / 2,
      y: corner.y * scale + y + (box.height * (1 - scale)) / 2,
    }
    node.addChild(new Sprite({ texture, alpha, scale, ...place }))
  }
  return node
}
