import { ColorMatrixFilter, Container, Sprite, type ColorMatrix, type RenderTexture, type Texture } from 'pixi.js'
import type { BuildContext } from '../engine/types.ts'
import { destroyNode, own } from '../gpu/ownership.ts'
import { createTarget, drawInto } from '../gpu/targets.ts'

const inWhite: ColorMatrix = [0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 1, 0]
const DIRECTIONS = 16

/** Draws nodes into a texture of their own, and ends them. */
function bake(ctx: BuildContext, label: string, children: Container[], width: number, height: number): RenderTexture {
  const size = { width: Math.max(1, Math.round(width)), height: Math.max(1, Math.round(height)) }
  const target = createTarget({ label, ...size, resolution: ctx.scale })
  const scene = new Container({ children })
  drawInto(ctx.engine.app!.renderer, scene, target)
  destroyNode(scene)
  return target
}

/** Whatever covers a pixel, in white. The caller owns the answer. */
export function whitenSilhouette(ctx: BuildContext, texture: Texture): RenderTexture {
  const sprite = new Sprite({ texture })
  const filter = new ColorMatrixFilter()
  filter.matrix = inWhite
  sprite.filters = [filter]
  own(sprite, filter)
  return bake(ctx, 'rt-whitenSilhouette', [sprite], texture.width, texture.height)
}

/** From the edge of a thin line outwards, no step may leave a gap: each is at most as long as the line is thick by then. */
function growthSteps(radius: number): number[] {
  const steps: number[] = []
  let reached = 0
  while (reached < radius) {
    const step = Math.min(radius - reached, Math.max(1, reached))
    steps.push(step)
    reached += step
  }
  return steps
}

/** A silhouette grown on all sides, with `pad` around the old one. The caller owns the answer. */
export function growSilhouette(ctx: BuildContext, silhouette: Texture, radius: number, pad: number): RenderTexture {
  const [width, height] = [silhouette.width + 2 * pad, silhouette.height + 2 * pad]
  const padded = new Sprite({ texture: silhouette, position: { x: pad, y: pad } })
  let grown = bake(ctx, 'rt-silhouette', [padded], width, height)
  for (const step of growthSteps(radius)) {
    const stamps = Array.from({ length: DIRECTIONS + 1 }, (_, index) => {
      const angle = (index / DIRECTIONS) * 2 * Math.PI
      const reach = index === DIRECTIONS ? 0 : step
      return new Sprite({ texture: grown, x: Math.cos(angle) * reach, y: Math.sin(angle) * reach })
    })
    const next = bake(ctx, 'rt-silhouette', stamps, width, height)
    ctx.engine.garbage.discard(grown)
    grown = next
  }
  return grown
}

export interface RingRequest {
  /** In white; it stays the caller's. */
  silhouette: Texture
  width: number
  /** From the silhouette's edge to the ring. */
  offset: number
  /** "behind" fills up what it surrounds. */
  placement: string
  color: string
  alpha: number
  /** Shown in the ring in place of its colour; it lies over the silhouette's box. */
  paintSprite?: Container
}

/** A stroke around a silhouette, in that silhouette's coordinates. Null when there is nothing to see. */
export function renderSilhouetteRing(ctx: BuildContext, request: RingRequest): Container | null {
  const { silhouette, width, offset, placement, color, alpha, paintSprite: paint } = request
  const outer = offset + width
  if (!(outer > 0) || !(width > 0) || !(alpha > 0)) return null
  const pad = Math.ceil(outer)
  const grown = growSilhouette(ctx, silhouette, outer, pad)
  const isHollow = offset > 0 || placement !== 'behind'
  const inner = isHollow ? growSilhouette(ctx, silhouette, Math.max(0, offset), pad) : null
  const cut = inner && new Sprite({ texture: inner, blendMode: 'erase' })
  const parts = [new Sprite({ texture: grown }), ...(cut ? [cut] : [])]
  const texture = bake(ctx, 'rt-silhouetteRing-alpha', parts, grown.width, grown.height)
  ctx.engine.garbage.discard(grown)
  ctx.engine.garbage.discard(inner)
  const ring = new Sprite({ texture, label: 'silhouette-ring', position: { x: -pad, y: -pad } })
  own(ring, texture)
  if (!paint) {
    ring.tint = color
    ring.alpha = alpha
    return ring
  }
  const node = new Container({ label: 'silhouette-ring-painted', children: [paint, ring], alpha })
  node.mask = ring
  return node
}
