import type { Container, Texture } from 'pixi.js'
import type { ShadowEntry } from '../../model/layerShadows.ts'
import { createCanvas } from '../canvas2d/blur.ts'
import { finishShadow } from '../canvas2d/outlineShadow.ts'
import type { BuildContext } from '../engine/types.ts'
import { own } from '../gpu/ownership.ts'
import { releaseCanvas } from '../gpu/patches.ts'
import { placeShadow, resolveShadow, shadowReach, type ResolvedShadow } from './shadows.ts'
import { growSilhouette } from './silhouettes.ts'

/** The silhouette as the shadow's colour on a canvas, with room for the blur. */
function readSilhouette(ctx: BuildContext, silhouette: Texture, shadow: ResolvedShadow, pad: number): OffscreenCanvas {
  const grown = growSilhouette(ctx, silhouette, shadow.spreadPx, pad)
  const read = ctx.engine.app!.renderer.extract.canvas(grown)
  const pen = createCanvas(read.width, read.height)
  pen.drawImage(read as HTMLCanvasElement, 0, 0)
  pen.globalCompositeOperation = 'source-in'
  pen.fillStyle = shadow.color
  pen.fillRect(0, 0, pen.canvas.width, pen.canvas.height)
  releaseCanvas(read)
  ctx.engine.garbage.discard(grown)
  return pen.canvas
}

/** The shadow of a whole group, from its silhouette and in that silhouette's coordinates. Null when nothing is seen. */
export function renderGroupShadow(ctx: BuildContext, stored: ShadowEntry, silhouette: Texture): Container | null {
  if (!stored.enabled || (stored.opacity ?? 1) <= 0) return null
  const shadow = resolveShadow(ctx, { ...stored, opacity: stored.opacity ?? 1 })
  const pad = shadowReach(shadow)
  const canvas = readSilhouette(ctx, silhouette, shadow, pad)
  const texture = finishShadow(canvas, shadow, pad * ctx.scale, ctx.scale)
  const node = placeShadow(shadow, texture, { x: -pad, y: -pad }, silhouette, 'group-shadow')
  own(node, texture)
  return node
}
