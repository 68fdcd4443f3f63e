import { Container, Graphics, Rectangle, Sprite, type Filter, type Texture } from 'pixi.js'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import type { BuildContext, BuildResult, LayerRenderer } from '../engine/types.ts'
import { renderBlurredSprite } from '../fills/blurredSprite.ts'
import { showImage } from '../fills/imageDecode.ts'
import { inTime } from '../fills/lateMedia.ts'
import { resolveFillMediaUrl, proxyAddress } from '../fills/mediaAddress.ts'
import { destroyNode, own } from '../gpu/ownership.ts'
import { blurOf, pictureFilters } from './imageFilters.ts'
import { createFill } from '../../fills/createFill.ts'
import { getLayerFills } from '../../layers/fillLists.ts'
import { isWarp } from '../fills/ownMotion.ts'
import { stackFillRows } from '../text/fillRows.ts'

interface Framing {
  fit?: string
  /** Percent of the layer's size. */
  panX?: number
  panY?: number
  zoom?: number
}

/** Where the whole picture lies in the layer's box. Zooming holds the box's middle, which stored files rely on. */
function fitImageRect(picture: Size, box: Size, { fit, panX = 0, panY = 0, zoom = 1 }: Framing): Rectangle {
  const ratios: [number, number] = [box.width / picture.width, box.height / picture.height]
  const scale = fit === 'cover' ? Math.max(...ratios) : Math.min(...ratios)
  const isFitted = fit === 'cover' || fit === 'contain'
  const [width, height] = isFitted ? [picture.width * scale, picture.height * scale] : [box.width, box.height]
  const x = (box.width - width) / 2 + (panX / 100) * box.width
  const y = (box.height - height) / 2 + (panY / 100) * box.height
  if (!zoom || zoom === 1) return new Rectangle(x, y, width, height)
  const [zoomedWidth, zoomedHeight] = [width * zoom, height * zoom]
  return new Rectangle(
    x - (zoomedWidth - box.width) / 2,
    y - (zoomedHeight - box.height) / 2,
    zoomedWidth,
    zoomedHeight,
  )
}

function addFilters(sprite: Sprite, filters: readonly Filter[]): void {
  if (!filters.length) return
  const { width, height } = sprite.texture
  sprite.filterArea = new Rectangle(0, 0, width, height)
  sprite.filters = [...(sprite.filters ?? []), ...filters]
  own(sprite, ...filters)
}

function drawPicture(layer: Layer, texture: Texture): Sprite {
  const { x, y, width, height } = fitImageRect(texture, layer, layer.image as Framing)
  const sprite = new Sprite({ texture, position: { x, y } })
  sprite.setSize(width, height)
  addFilters(sprite, pictureFilters(layer))
  return sprite
}

/** Other masks do the cutting where there are some. */
function cutToBox(node: Container, sprite: Sprite, { width, height, masks }: Layer): void {
  const isInside = sprite.x >= 0 && sprite.y >= 0 && sprite.x + sprite.width <= width
  if (isInside && sprite.y + sprite.height <= height) return
  if ((masks ?? []).some((mask) => mask?.visible && mask.type !== 'texture')) return
  node.mask = new Graphics().rect(0, 0, width, height).fill('#ffffff')
  node.addChild(node.mask)
}

async function loadPicture(ctx: BuildContext, layer: Layer): Promise<Sprite | null> {
  const { id, name, image, width, height } = layer
  const address = image && (await resolveFillMediaUrl(ctx, image))
  if (!address) {
    console.warn(`[RenderEngine] Image layer ${id} has no src`)
    return null
  }
  const url = await proxyAddress(ctx, address, {})
  const zoom = ctx.scale * Math.max(1, (image as Framing).zoom ?? 1)
  const credentials = image['isLazyLoaded'] || url.includes('/api/render-layer') ? 'include' : 'same-origin'
  const draw = (texture: Texture) => drawPicture(layer, texture)
  const loading = showImage(url, { width: width * zoom, height: height * zoom }, draw, { credentials })
  const picture = await inTime(ctx, loading, destroyNode)
  if (!picture) console.warn(`[RenderEngine] Failed to load texture for ${name || id}`)
  return picture
}

/** Pictures placed on a slide are shapes with a picture for paint; layers of this type come from imported designs. */
async function renderImageLayer(ctx: BuildContext, layer: Layer): Promise<BuildResult | null> {
  const picture = await loadPicture(ctx, layer)
  if (!picture) return null
  const blur = blurOf(layer)
  const { width, height } = layer
  const sprite = blur > 0 ? renderBlurredSprite(ctx, picture, { width, height }, blur) : picture
  const node = new Container({ label: `image-${layer.id}` })
  node.addChild(sprite)
  cutToBox(node, sprite, layer)
  const rows = getLayerFills(layer).filter((fill) => fill.visible && (isWarp(fill) || fill.type === 'repeater'))
  if (!rows.length) return { node, contentElement: sprite }
  const area = { x: 0, y: 0, width, height }
  const bent = (await stackFillRows(ctx, [createFill('image'), ...rows], area, async () => node))!
  return { node: bent, contentElement: bent }
}

export default { type: 'image', build: renderImageLayer } satisfies LayerRenderer
