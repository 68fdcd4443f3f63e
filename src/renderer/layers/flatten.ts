import { Matrix, Sprite, type Container, type RenderTexture } from 'pixi.js'
import type { BuildContext } from '../engine/types.ts'
import { own } from '../gpu/ownership.ts'
import { createTarget, drawInto } from '../gpu/targets.ts'

const LARGEST_SIDE_PX = 8192

export interface Area {
  x: number
  y: number
  width: number
  height: number
}
export interface Picture {
  texture: RenderTexture
  area: Area
  resolution: number
}

/** Everything that a node draws, with room around it, in whole units. */
export function drawnArea(node: Container, room = 0): Area {
  const bounds = node.getLocalBounds()
  const [x, y] = [Math.floor(bounds.x - room), Math.floor(bounds.y - room)]
  const width = Math.max(1, Math.ceil(bounds.x + bounds.width + room) - x)
  return { x, y, width, height: Math.max(1, Math.ceil(bounds.y + bounds.height + room) - y) }
}

/** A node as it looks now. It stays as it is; the caller ends the texture. */
export function pictureOf(ctx: BuildContext, node: Container, area: Area, label: string): Picture {
  const { width, height } = area
  const resolution = Math.min(ctx.scale, LARGEST_SIDE_PX / Math.max(width, height))
  const texture = createTarget({ label, width, height, resolution, antialias: true })
  drawInto(ctx.engine.app!.renderer, node, texture, new Matrix().translate(-area.x, -area.y))
  return { texture, area, resolution }
}

export function pictureSprite({ texture, area }: Picture, label: string): Sprite {
  const sprite = new Sprite({ texture, label, position: area })
  own(sprite, texture)
  return sprite
}
