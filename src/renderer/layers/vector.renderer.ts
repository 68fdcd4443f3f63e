import { Container } from 'pixi.js'
import { uncroppedBox } from '../../geometry/contentFrame.ts'
import { boundsScale, scalePathData } from '../../geometry/shapePaths.ts'
import type { Layer, ShapeRecord, VectorRecord } from '../../layers/layer.ts'
import type { BuildContext, BuildResult, LayerRenderer } from '../engine/types.ts'
import { drawSVGPath } from '../geometry/outline.ts'
import {
  getVectorStrokes,
  resolveStrokeDrawSpec,
  strokeStartOffsets,
  type StrokeDrawSpec,
} from '../geometry/strokeSpec.ts'
import { vectorStrokeNode } from '../geometry/vectorStrokes.ts'
import { resolveColor } from '../resolveColor.ts'
import type { CastingStroke } from '../canvas2d/outlineShadow.ts'
import { buildOutlineShadows } from '../styles/outlineShadows.ts'
import { storedFills } from './storedFills.ts'

/** Several paths kept as JSON texts make one; a damaged list leaves the vector's own path. */
export function vectorPathData({ pathData, ...vector }: VectorRecord): string {
  const parts = vector['compoundPaths']
  if (!Array.isArray(parts) || parts.length < 2) return pathData
  try {
    const paths = parts.map((part) => (JSON.parse(part as string) as { pathData?: string }).pathData)
    return paths.filter(Boolean).join(' ') || pathData
  } catch {
    return pathData
  }
}

/** Older vectors keep their paint in a shape record beside the path. */
function paintOf(vector: VectorRecord, shape: Partial<ShapeRecord> = {}) {
  const { fills, fillType, fill, fillOpacity, gradient, imageFill } = vector
  return storedFills(
    {
      fills: fills ?? shape.fills,
      fillType: fillType ?? shape.fillType,
      fill: fill ?? shape.fill,
      fillOpacity: (fillOpacity as number | undefined) ?? shape.fillOpacity,
      gradient: gradient ?? shape.gradient,
      imageFill: (imageFill as ShapeRecord['imageFill']) ?? shape.imageFill,
    },
    '#000000',
  )
}

function strokeSpecs(ctx: BuildContext, layer: Layer): StrokeDrawSpec[] {
  const { vector, shape } = layer
  const stored = getVectorStrokes(layer)
  if (!stored.length && shape?.strokeEnabled && shape.stroke) {
    const spec = { color: shape.stroke, width: shape.strokeWidth || 1, opacity: 1, dash: null, gap: 0, dx: 0, dy: 0 }
    return [{ ...spec, cap: 'butt', join: 'miter', placement: 'front' }]
  }
  const starts = strokeStartOffsets(stored, vector!.strokeStacking)
  return stored.flatMap((stroke, index) => {
    const spec = resolveStrokeDrawSpec(stroke, (ref, color) => resolveColor(ctx, ref, color), starts[index])
    return spec ?? []
  })
}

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
  const { id, width, height, vector, shape } = layer
  if (!vector?.pathData) return null
  const pathData = vectorPathData(vector)
  const scale = boundsScale(layer, vector.originalBounds)
  const outline = scalePathData(pathData, ...scale)
  const media = uncroppedBox(layer)
  const paint = await ctx.engine.fillCompositor!.compositeFillsLive(ctx, paintOf(vector, shape), {
    width,
    height,
    outline: (pen) => drawSVGPath(pen, outline, vector.fillRule),
    ...(media && { media }),
  })
  const specs = strokeSpecs(ctx, layer)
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
