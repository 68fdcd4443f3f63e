import { Container, Matrix, Mesh, MeshGeometry } from 'pixi.js'
import { buildDistortMesh, computeQuadHomography, distortCornerPoints, isDistorted } from '../../geometry/distort.ts'
import type { Layer } from '../../layers/layer.ts'
import type { BuildContext } from '../engine/types.ts'
import { own } from '../gpu/ownership.ts'
import { createTarget, drawInto } from '../gpu/targets.ts'
import { applyCommonProperties, stopMotion } from './commonProperties.ts'
import { registerTextBlock } from '../builds/pieces.ts'
import { isTextLayer } from '../text/textLayout.ts'

function resetPlace(node: Container): void {
  stopMotion(node)
  node.pivot.set(0)
  node.position.set(0)
  node.rotation = 0
  node.scale.set(1)
  node.skew.set(0)
  node.alpha = 1
}

/** A text's build would move the hidden letters: it takes the bent picture, as one piece. */
function moveBuildTo(ctx: BuildContext, layer: Layer, host: Container): void {
  const letters = ctx.claims.textBuildTargets.get(layer.id)
  if (!letters || !isTextLayer(layer)) return
  ctx.claims.textBuildTargets.delete(layer.id)
  registerTextBlock(ctx, layer, host, letters.emPx)
}

/** Bends a finished layer through its four moved corners, with whatever reaches out of its box. */
export function applyFreeDistort(ctx: BuildContext, node: Container, layer: Layer): Container {
  const { width, height, distort } = layer
  const renderer = ctx.engine.app?.renderer
  if (!renderer || !(width > 0) || !(height > 0) || !isDistorted(distort)) return node
  const bounds = node.getLocalBounds()
  const marginX = Math.min(width, Math.max(0, -bounds.minX, bounds.maxX - width))
  const marginY = Math.min(height, Math.max(0, -bounds.minY, bounds.maxY - height))
  const [fullWidth, fullHeight] = [Math.ceil(width + 2 * marginX), Math.ceil(height + 2 * marginY)]
  const mesh = buildDistortMesh(computeQuadHomography(distortCornerPoints(distort, width, height)), {
    u0: -marginX / width,
    v0: -marginY / height,
    u1: (fullWidth - marginX) / width,
    v1: (fullHeight - marginY) / height,
  })
  if (!mesh.indices.length) return node
  resetPlace(node)
  const texture = createTarget({
    label: 'rt-RenderEngine-distort',
    width: fullWidth,
    height: fullHeight,
    resolution: ctx.scale,
    antialias: true,
  })
  drawInto(renderer, node, texture, new Matrix().translate(marginX, marginY))
  const bent = new Mesh({ geometry: new MeshGeometry(mesh), texture, label: `distort-${layer.id}` })
  const host = new Container({ label: `distort-host-${layer.id}`, children: [bent] })
  own(host, texture, node)
  moveBuildTo(ctx, layer, host)
  applyCommonProperties(ctx, host, layer)
  return host
}
