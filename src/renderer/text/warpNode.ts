import { Container, Matrix, MeshGeometry, Mesh, type Texture } from 'pixi.js'
import type { BuildContext } from '../engine/types.ts'
import { own } from '../gpu/ownership.ts'
import { createTarget, drawInto } from '../gpu/targets.ts'
import type { TextLayer } from './textLayout.ts'
import { warpOf, type WarpMap } from './textWarp.ts'

interface Region {
  x: number
  y: number
  width: number
  height: number
}
const gridSteps = 32
const largestSide = 8192

/** Sharper than the screen, since warping enlarges parts of it, but never too large for a texture. */
function warpResolution(longestSide: number, resolution: number): number {
  let chosen = Math.min(4, 2 * resolution)
  while (chosen > 1 && longestSide * chosen > largestSide) chosen /= 2
  return chosen
}

function buildMesh(texture: Texture, region: Region, { width, height }: TextLayer, warp: WarpMap): Mesh {
  const [positions, uvs, indices]: number[][] = [[], [], []]
  for (let row = 0; row <= gridSteps; row++)
    for (let column = 0; column <= gridSteps; column++) {
      const [s, t] = [column / gridSteps, row / gridSteps]
      const [x, y] = warp((region.x + s * region.width) / width, (region.y + t * region.height) / height)
      positions!.push(x * width, y * height)
      uvs!.push(s, t)
      if (row === gridSteps || column === gridSteps) continue
      const corner = row * (gridSteps + 1) + column
      const below = corner + gridSteps + 1
      indices!.push(corner, corner + 1, below, corner + 1, below + 1, below)
    }
  const geometry = new MeshGeometry({
    positions: new Float32Array(positions!),
    uvs: new Float32Array(uvs!),
    indices: new Uint32Array(indices!),
  })
  return new Mesh({ geometry, texture })
}

/** The finished text, bent. Without a warp, or when bending fails, the same node again. */
export function applyTextWarp(ctx: BuildContext, layer: TextLayer, node: Container): Container {
  const renderer = ctx.engine.app?.renderer
  const warp = layer.width > 0 && layer.height > 0 ? warpOf(layer.text['warp'], layer.width, layer.height) : null
  if (!renderer || !warp) return node
  let texture: Texture | null = null
  try {
    const bounds = node.getLocalBounds()
    const [x, y] = [Math.floor(bounds.x), Math.floor(bounds.y)]
    const width = Math.max(1, Math.ceil(bounds.x + bounds.width) - x)
    const height = Math.max(1, Math.ceil(bounds.y + bounds.height) - y)
    const resolution = warpResolution(Math.max(width, height), ctx.scale)
    const target = createTarget({ label: `text-warp-${layer.id}`, width, height, resolution, antialias: true })
    texture = target
    drawInto(renderer, node, target, new Matrix().translate(-x, -y))
    const mesh = buildMesh(target, { x, y, width, height }, layer, warp)
    const bent = new Container({ label: `text-warp-wrap-${layer.id}`, children: [mesh] })
    own(mesh, target, node)
    return bent
  } catch (error) {
    console.warn(`[RenderEngine] text warp failed for "${layer.name}":`, error)
    texture?.destroy(true)
    return node
  }
}
