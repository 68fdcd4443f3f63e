import { CanvasSource, Sprite, Texture, type RenderTexture } from 'pixi.js'
import type { LayerMask } from '../../layers/mask.ts'
import { createCanvas } from '../canvas2d/blur.ts'
import type { BuildContext } from '../engine/types.ts'
import { own } from '../gpu/ownership.ts'
import { releaseCanvas } from '../gpu/patches.ts'
import { applyMaskAdjustments } from './maskAdjustments.ts'

/** A mask that shows where a frame's children cover it. The texture of the children stays the caller's. */
export function buildChildrenAlphaMask(ctx: BuildContext, children: RenderTexture, mask: LayerMask): Sprite {
  const read = ctx.engine.app!.renderer.extract.canvas(children)
  const pen = createCanvas(read.width, read.height)
  const fill = (mode: GlobalCompositeOperation, color: string) => {
    pen.globalCompositeOperation = mode
    pen.fillStyle = color
    pen.fillRect(0, 0, pen.canvas.width, pen.canvas.height)
  }
  pen.drawImage(read as HTMLCanvasElement, 0, 0)
  releaseCanvas(read)
  fill('source-in', '#ffffff')
  fill('destination-over', '#000000')
  pen.globalCompositeOperation = 'source-over'
  applyMaskAdjustments(pen, mask, pen.canvas.width / children.width)
  // The weaker the mask, the more shows of what it hides.
  pen.globalAlpha = 1 - Math.min(1, Math.max(0, mask.opacity ?? 1))
  fill('source-over', '#ffffff')
  const texture = new Texture({ source: new CanvasSource({ resource: pen.canvas }) })
  const sprite = new Sprite({ texture, label: 'children-alpha-mask' })
  sprite.setSize(children.width, children.height)
  own(sprite, texture)
  return sprite
}
