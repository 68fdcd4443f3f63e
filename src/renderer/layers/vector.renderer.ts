import { Container } from 'pixi.js'
import { uncroppedBox } from '../../geometry/contentFrame.ts'
import { boundsScale, scalePathData } from '../../geometry/shapePaths.ts'
import type { Layer } from '../../layers/layer.ts'
import type { BuildContext, BuildResult, LayerRenderer } from '../engine/types.ts'
import { drawSVGPath } from '../geometry/outline.ts'
import type { StrokeDrawSpec } from '../geometry/strokeSpec.ts'
import { vectorStrokeNode } from '../geometry/vectorStrokes.ts'
import { resolveColor } from '../resolveColor.ts'
import type { CastingStroke } from '../canvas2d/outlineShadow.ts'
import { buildOutlineShadows } from '../styles/outlineShadows.ts'
import { vectorFills, vectorPathData, vectorStrokeSpecs } from './vectorSource.ts'

/** The strokes as a shadow shows them: around a closed path they lie outside, and so are twice as wide on it. */
function shadowStrokes(specs: readonly StrokeDrawSpec[], outline: string, scale: number): CastingStroke[] {
  const isClosed = /z/i.test(outline)
  return specs.map(({ width, gap, dash, dx, dy, cap, join }) => {
    const reach = isClosed && !dash ? 2 * Math.max(0, gap + width) : width
    const dashes = dash && { length: dash.length * scale, gap: dash.gap * scale }
    return { geom: { kind: 'path', d: outline }, width: reach * scale, cap, join, dash: dashes, dx, dy }
  })
}

export async function renderVectorLayer(ctx: BuildContext, layer: Layer): Promise<BuildResult | null> {
  const { id, width, height, vector } = layer
  if (!vector?.pathData) return null
  const pathData = vectorPathData(vector)
  const scale = boundsScale(layer, vector.originalBounds)
  const outline = scalePathData(pathData, ...scale)
  const media = uncroppedBox(layer)
  const paint = await ctx.engine.fillCompositor!.compositeFillsLive(ctx, vectorFills(layer), {
    width,
    height,
    outline: (pen) => drawSVGPath(pen, outline, vector.fillRule),
    ...(media && { media }),
  })
  const specs = vectorStrokeSpecs(layer, (ref, color) => resolveColor(ctx, ref, color))
  const strokes = shadowStrokes(specs, outline, Math.max(...scale))
  const caster = { width, height, path: outline, fillRule: vector.fillRule, isFilled: !!paint, strokes }
  const [sx, sy] = scale
  const path = { pathData, fillRule: vector.fillRule ?? 'nonzero', sx, sy }
  const nodesAt = (placement: string) =>
    specs.filter((spec) => spec.placement === placement).map((spec) => vectorStrokeNode(path, spec))
  const children = [
    ...buildOutlineShadows(ctx, layer, caster),
    ...nodesAt('behind'),
    ...(paint ? [paint] : []),
    ...nodesAt('front'),
  ]
  const node = new Container({ label: `vector-${id}`, children })
  return { node, contentElement: node }
}

export default { type: 'vector', build: renderVectorLayer } satisfies LayerRenderer
