import { Container, Sprite, type Texture } from 'pixi.js'
import type { MediaPlacement } from '../../fills/fill.ts'
import { placeMedia, type PlacedMedia } from '../../fills/placeMedia.ts'
import type { Size } from '../../layers/mask.ts'
import { fillOutline, type FillBox } from './fillBox.ts'

/** What one fill paints, and whether it leaves no part of its outline see-through. */
export interface Painted {
  node: Container
  covers: boolean
  /** Starts what changes the node by itself, once it lies in its stack. */
  settle?(): void
}

/** Less than this past an edge shows nowhere. */
const TOLERANCE = 0.01

function reach({ x, y, scaleX, scaleY }: PlacedMedia, media: Size) {
  const [halfWidth, halfHeight] = [Math.abs(media.width * scaleX) / 2, Math.abs(media.height * scaleY) / 2]
  return { left: x - halfWidth, right: x + halfWidth, top: y - halfHeight, bottom: y + halfHeight }
}

function covers(placed: PlacedMedia, media: Size, { width, height }: Size): boolean {
  const { left, right, top, bottom } = reach(placed, media)
  const overlaps = [-left, -top, right - width, bottom - height]
  return placed.rotation === 0 && overlaps.every((overlap) => overlap >= -TOLERANCE)
}

function staysInside(placed: PlacedMedia, media: Size, { width, height }: Size): boolean {
  const { left, right, top, bottom } = reach(placed, media)
  return placed.rotation === 0 && [left, top, width - right, height - bottom].every((room) => room >= -TOLERANCE)
}

/** A picture in its box, cut off at the outline. It is placed anew when a live source changes its size. */
export function placeInBox(
  texture: Texture,
  box: FillBox,
  placement: MediaPlacement & { mirrorH?: boolean; mirrorV?: boolean },
  missingFit: 'cover' | 'fill',
): Painted & { sprite: Sprite } {
  const sprite = new Sprite({ texture, anchor: 0.5 })
  const { media = { x: 0, y: 0, width: box.width, height: box.height } } = box
  const place = () => {
    const { x, y, ...inMedia } = placeMedia(texture, media, placement, missingFit)
    const placed = { ...inMedia, x: x + media.x, y: y + media.y }
    sprite.position.set(placed.x, placed.y)
    sprite.scale.set(placed.scaleX * (placement.mirrorH ? -1 : 1), placed.scaleY * (placement.mirrorV ? -1 : 1))
    sprite.rotation = placed.rotation
    return placed
  }
  const placed = place()
  if (texture.dynamic) {
    const { source } = texture
    source.on('resize', place)
    sprite.once('destroyed', () => source.off('resize', place))
  }
  const node = new Container()
  node.addChild(sprite)
  if (box.outline || texture.dynamic || !staysInside(placed, texture, box)) {
    const mask = fillOutline(box, '#ffffff')
    node.addChild(mask)
    node.mask = mask
  }
  return { node, sprite, covers: covers(placed, texture, box) }
}
