import { BlurFilter, Container, Graphics, Sprite } from 'pixi.js'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import type { BuildContext } from '../engine/types.ts'
import { destroyNode, own } from '../gpu/ownership.ts'
import { cornerRadiusOf } from '../text/boxPerimeter.ts'
import { pictureOf } from './flatten.ts'

interface ClipFields {
  clipFeather?: number
  clipInvert?: boolean
  clipShapeLayerId?: string
}

async function buildFrameClipMask(
  ctx: BuildContext,
  frame: Layer,
  size: Size,
  children: readonly Layer[],
): Promise<Container> {
  const { clipShapeLayerId: id } = (frame.frame ?? {}) as ClipFields
  const shape = id ? (children.find((child) => child.id === id) ?? ctx.tree.byId.get(id)) : null
  if (shape && ctx.tree.parentOf(shape)?.id === frame.id) {
    const node = await ctx.renderLayer({ ...shape, visible: true })
    return new Container({ children: node ? [node] : [] })
  }
  const cornerRadius = cornerRadiusOf({ x: 0, y: 0, ...size, cornerRadius: frame.frame?.cornerRadius })
  return new Graphics().roundRect(0, 0, size.width, size.height, cornerRadius).fill('#ffffff')
}

/** Shows a frame's children only inside its rounded box, or inside the child that is its clip shape. */
export async function clipFrameChildren(
  ctx: BuildContext,
  frame: Layer,
  size: Size,
  laidOut: readonly Layer[],
  content: Container,
): Promise<void> {
  const { clipFeather = 0, clipInvert: inverse = false } = (frame.frame ?? {}) as ClipFields
  const clip = await buildFrameClipMask(ctx, frame, size, laidOut)
  if (clip instanceof Graphics && clipFeather <= 0) {
    content.addChild(clip)
    content.setMask({ mask: clip, inverse })
    return
  }
  // A picture: only that has soft edges, and the outline of letters and photos.
  const source = new Container({ children: [clip] })
  if (clipFeather > 0) {
    const blur = new BlurFilter({ strength: clipFeather, quality: 4 })
    clip.filters = [blur]
    own(clip, blur)
  }
  const area = { x: 0, y: 0, width: Math.ceil(size.width), height: Math.ceil(size.height) }
  const { texture } = pictureOf(ctx, source, area, `frame-clip-${frame.id}`)
  destroyNode(source)
  const mask = new Sprite(texture)
  own(mask, texture)
  content.addChild(mask)
  content.setMask({ mask, inverse, channel: 'alpha' })
}
