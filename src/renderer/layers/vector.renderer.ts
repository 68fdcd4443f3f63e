import { Container } from 'pixi.js'
import { boundsScale, scalePathData } from '../../geometry/shapePaths.ts'
import type { Layer, ShapeRecord, VectorRecord } from '../../layers/layer.ts'
import type { BuildContext, BuildResult, LayerRenderer } from '../engine/types.ts'
import { drawSVGPath } from '../geometry/outline.ts'
import { getVectorStrokes, resolveStrokeDrawSpec, strokeStartOffsets } from '../geometry/strokeSpec.ts'
import { vectorStrokeNode } from '../geometry/vectorStrokes.ts'
import { resolveColor } from '../resolveColor.ts'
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

function strokeNodes(ctx: BuildContext, layer: Layer, pathData: string, [sx, sy]: [number, number]) {
  const { vector, shape } = layer
  const stored = getVectorStrokes(layer)
  const path = { pathData, fillRule: vector!.fillRule ?? 'nonzero', sx, sy }
  if (!stored.length && shape?.strokeEnabled && shape.stroke) {
    const spec = { color: shape.stroke, width: shape.strokeWidth || 1, opacity: 1, dash: null, gap: 0, dx: 0, dy: 0 }
    return [vectorStrokeNode(path, { ...spec, cap: 'butt', join: 'miter', placement: 'front' })].map((node) => ({
      node,
      isBehind: false,
    }))
  }
  const starts = strokeStartOffsets(stored, vector!.strokeStacking)
  return stored.flatMap((stroke, index) => {
    const spec = resolveStrokeDrawSpec(stroke, (ref, color) => resolveColor(ctx, ref, color), starts[index])
    return spec ? [{ node: vectorStrokeNode(path, spec), isBehind: spec.placement === 'behind' }] : []
  })
}

export async function renderVectorLayer(ctx: BuildContext, layer: Layer): Promise<BuildResult | null> {
  const { id, width, height, vector, shape } = layer
  if (!vector?.pathData) return null
  const pathData = vectorPathData(vector)
  const scale = boundsScale(layer, vector.originalBounds)
  const outline = scalePathData(pathData, ...scale)
  const paint = await ctx.engine.fillCompositor!.compositeFillsLive(ctx, paintOf(vector, shape), {
    width,
    height,
    outline: (pen) => drawSVGPath(pen, outline, vector.fillRule),
  })
  const strokes = strokeNodes(ctx, layer, pathData, scale)
  const behind = strokes.filter(({ isBehind }) => isBehind).map(({ node }) => node)
  const front = strokes.filter(({ isBehind }) => !isBehind).map(({ node }) => node)
  const node = new Container({ label: `vector-${id}`, children: [...behind, ...(paint ? [paint] : []), ...front] })
  return { node, contentElement: node }
}

export default { type: 'vector', build: renderVectorLayer } satisfies LayerRenderer
