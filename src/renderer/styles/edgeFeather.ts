import { CanvasSource, Container, Sprite, Texture } from 'pixi.js'
import type { Layer } from '../../layers/layer.ts'
import { createCanvas } from '../canvas2d/blur.ts'
import type { BuildContext } from '../engine/types.ts'
import { own } from '../gpu/ownership.ts'

/** How far each side fades, as shares of the layer's height or width. */
export type EdgeFeather = Partial<Record<'top' | 'right' | 'bottom' | 'left', number>>

/** White where the layer shows; towards the chosen sides it turns black. */
export function buildEdgeFeatherCanvas(width: number, height: number, feather: EdgeFeather): OffscreenCanvas {
  const pen = createCanvas(width, height)
  const { width: w, height: h } = pen.canvas
  const fill = (paint: string | CanvasGradient) => {
    pen.fillStyle = paint
    pen.fillRect(0, 0, w, h)
  }
  fill('#ffffff')
  // Two sides that meet in a corner both darken it.
  pen.globalCompositeOperation = 'multiply'
  const reach = (side: keyof EdgeFeather, length: number) => Math.min(1, feather[side] ?? 0) * length
  const ramps = [
    [0, 0, 0, reach('top', h)],
    [w, 0, w - reach('right', w), 0],
    [0, h, 0, h - reach('bottom', h)],
    [0, 0, reach('left', w), 0],
  ] as const
  for (const [fromX, fromY, toX, toY] of ramps) {
    if (fromX === toX && fromY === toY) continue
    const ramp = pen.createLinearGradient(fromX, fromY, toX, toY)
    ramp.addColorStop(0, '#000000')
    ramp.addColorStop(1, '#ffffff')
    fill(ramp)
  }
  return pen.canvas
}

/** Adds a mask to a node that may have one already: that one goes on clipping the whole. */
export function attachEdgeFeatherMask(node: Container, mask: Container): Container {
  const own = node.mask
  if (!own) {
    node.addChild(mask)
    node.mask = mask
    return node
  }
  const host = new Container({ label: 'edge-feather-host', children: node.children.filter((child) => child !== own) })
  node.addChildAt(host, 0)
  host.addChild(mask)
  host.mask = mask
  return host
}

/** Whole lines of soft edges need no more detail. */
const LARGEST_SIDE_PX = 1024

export function applyEdgeFeather(_ctx: BuildContext, node: Container, layer: Layer): void {
  const feather = layer.edgeFeather as EdgeFeather | undefined
  const { width, height, type, id } = layer
  if (!feather || !Object.values(feather).some((share) => share > 0) || !(width > 0) || !(height > 0)) return
  if (type === 'group' && node.mask) {
    console.debug(
      `[RenderEngine] edge feather skipped on masked group "${layer.name || id}" — the group's mask owns the container's one mask slot`,
    )
    return
  }
  const scale = Math.min(1, LARGEST_SIDE_PX / Math.max(width, height))
  const canvas = buildEdgeFeatherCanvas(width * scale, height * scale, feather)
  const texture = new Texture({ source: new CanvasSource({ resource: canvas }) })
  const sprite = new Sprite({ texture, label: `edge-feather-${id}` })
  // Children of a group lie on the slide, not in its box.
  if (type === 'group') sprite.position.set(layer.x, layer.y)
  sprite.setSize(width, height)
  own(sprite, texture)
  attachEdgeFeatherMask(node, sprite)
}
