import { BlurFilter, Container, Mesh, MeshGeometry, Sprite, type RenderTexture } from 'pixi.js'
import type { Size } from '../../layers/mask.ts'
import type { BuildContext } from '../engine/types.ts'
import { destroyNode, own } from '../gpu/ownership.ts'
import { createTarget, drawInto } from '../gpu/targets.ts'

/** Further out, nothing of a blurred pixel is seen. */
const REACH = 3

/** A picture with its outermost pixels drawn on over a margin. */
function withMargin(texture: RenderTexture, { width, height }: Size, margin: number): Mesh {
  const [u, v] = [margin / width, margin / height]
  const corners = [
    [-margin, -margin],
    [width + margin, -margin],
    [width + margin, height + margin],
    [-margin, height + margin],
  ]
  const geometry = new MeshGeometry({
    positions: new Float32Array(corners.flat()),
    uvs: new Float32Array([-u, -v, 1 + u, -v, 1 + u, 1 + v, -u, 1 + v]),
    indices: new Uint32Array([0, 1, 2, 0, 2, 3]),
  })
  return new Mesh({ geometry, texture })
}

/** What a node shows of a box, blurred and still full at its edges. The node is spent. */
export function renderBlurredSprite(ctx: BuildContext, node: Container, box: Size, radius: number): Sprite {
  const { renderer } = ctx.engine.app!
  const options = { ...box, resolution: ctx.scale, antialias: true }
  const sharp = createTarget({ label: 'rt-blur-source', ...options })
  drawInto(renderer, new Container({ children: [node] }), sharp)
  const mesh = withMargin(sharp, box, radius * REACH)
  const filter = new BlurFilter({ strength: radius, quality: 4, resolution: ctx.scale })
  mesh.filters = [filter]
  const root = new Container({ children: [mesh] })
  const texture = createTarget({ label: 'rt-blur', ...options })
  drawInto(renderer, root, texture)
  destroyNode(root)
  destroyNode(node)
  filter.destroy()
  sharp.destroy(true)
  const sprite = new Sprite(texture)
  own(sprite, texture)
  return sprite
}
