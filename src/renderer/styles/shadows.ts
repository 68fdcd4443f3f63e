import { AlphaFilter, Container, Sprite, type Texture } from 'pixi.js'
import type { GradientFill, Point } from '../../fills/fill.ts'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import type { LayerShadow } from '../../services/projectFolder/model/layerShadows.ts'
import type { BuildContext } from '../engine/types.ts'
import { resolveShadowPaintEffect, type ShadowPaintEffect } from '../geometry/strokeSpec.ts'
import { own } from '../gpu/ownership.ts'
import { resolveColor } from '../resolveColor.ts'
import { shadowOffset, storedShadows } from './storedShadows.ts'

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
type StoredShadow = LayerShadow & { transform?: LongShadow; paint?: { gradient?: GradientFill } }

/** From far to near, so that the nearest copy lies on top. */
function longSteps({ steps = 24, fade = 0, taper = 0 }: NonNullable<LongShadow['generator']>, offset: Point) {
  const count = Math.min(64, Math.max(1, Math.round(steps)))
  return Array.from({ length: count }, (_, index): ShadowStep => {
    const reach = (count - index) / count
    return { x: offset.x * reach, y: offset.y * reach, scale: 1 - taper * reach, alpha: 1 - fade * reach }
  })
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
