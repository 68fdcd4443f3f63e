import { Container, ImageSource, Rectangle, Sprite, Texture } from 'pixi.js'
import type { MediaPlacement } from '../../fills/fill.ts'
import { placeMedia, type PlacedMedia } from '../../fills/placeMedia.ts'
import type { Rect } from '../../geometry/transform.ts'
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

/** What lies in the box, from the picture's middle and in its own pixels. */
function visiblePart(pixels: number, side: number, at: number, scale: number): [from: number, to: number] {
  const [from, to] = [-at / scale, (side - at) / scale].toSorted((a, b) => a - b) as [number, number]
  return [Math.max(from, -pixels / 2), Math.min(to, pixels / 2)]
}

/** Shows only the part of a still picture that lies in the box: a mask would have the whole box drawn twice more. */
function cropToBox(sprite: Sprite, box: Size): boolean {
  const { texture, position, scale } = sprite
  const { source, frame, orig } = texture
  if (!(source instanceof ImageSource) || sprite.rotation !== 0) return false
  const [left, right] = visiblePart(orig.width, box.width, position.x, scale.x)
  const [top, bottom] = visiblePart(orig.height, box.height, position.y, scale.y)
  if (!(right > left && bottom > top)) return false
  const part = new Rectangle(0, 0, right - left, bottom - top)
  // It may have been decoded smaller than it is.
  const [across, down] = [frame.width / orig.width, frame.height / orig.height]
  const decoded = new Rectangle(
    (left + orig.width / 2) * across,
    (top + orig.height / 2) * down,
    part.width * across,
    part.height * down,
  )
  const cropped = new Texture({ source, frame: decoded, orig: part, label: texture.label })
  sprite.texture = cropped
  sprite.position.set(position.x + ((left + right) / 2) * scale.x, position.y + ((top + bottom) / 2) * scale.y)
  sprite.once('destroyed', () => queueMicrotask(() => cropped.destroy()))
  return true
}

type FillPlacement = MediaPlacement & { mirrorH?: boolean; mirrorV?: boolean }

function applyFillFitMode(
  sprite: Sprite,
  texture: Texture,
  media: Rect,
  placement: FillPlacement,
  missingFit: 'cover' | 'fill',
): PlacedMedia {
  const { x, y, ...inMedia } = placeMedia(texture, media, placement, missingFit)
  const placed = { ...inMedia, x: x + media.x, y: y + media.y }
  sprite.position.set(placed.x, placed.y)
  sprite.scale.set(placed.scaleX * (placement.mirrorH ? -1 : 1), placed.scaleY * (placement.mirrorV ? -1 : 1))
  sprite.rotation = placed.rotation
  return placed
}

/** A picture in its box, cut off at the outline. It is placed anew when a live source changes its size. */
export function placeInBox(
  texture: Texture,
  box: FillBox,
  placement: FillPlacement,
  missingFit: 'cover' | 'fill',
): Painted & { sprite: Sprite } {
  const sprite = new Sprite({ texture, anchor: 0.5 })
  const { media = { x: 0, y: 0, width: box.width, height: box.height } } = box
  const place = () => applyFillFitMode(sprite, texture, media, placement, missingFit)
  const placed = place()
  if (texture.dynamic) {
    const { source } = texture
    source.on('resize', place)
    sprite.once('destroyed', () => source.off('resize', place))
  }
  const node = new Container()
  node.addChild(sprite)
  const isWhole = !texture.dynamic && staysInside(placed, texture, box)
  if (box.outline || !(isWhole || cropToBox(sprite, box))) {
    const mask = fillOutline(box, '#ffffff')
    node.addChild(mask)
    node.mask = mask
  }
  return { node, sprite, covers: covers(placed, texture, box) }
}
