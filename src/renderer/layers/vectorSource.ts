import type { Fill, Stroke } from '../../fills/fill.ts'
import type { Layer, ShapeRecord, VectorRecord } from '../../layers/layer.ts'
import {
  getVectorStrokes,
  resolveStrokeDrawSpec,
  strokeStartOffsets,
  type ResolveColor,
  type StrokeDrawSpec,
} from '../geometry/strokeSpec.ts'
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
export function vectorFills({ vector, shape = {} as ShapeRecord }: Pick<Layer, 'vector' | 'shape'>): Fill[] {
  const { fills, fillType, fill, fillOpacity, gradient, imageFill } = vector!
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

/** The strokes in the order in which they are drawn, lengths in units of the path. */
export function vectorStrokeSpecs(
  { vector, shape }: Pick<Layer, 'vector' | 'shape'>,
  resolveColor: ResolveColor,
): StrokeDrawSpec[] {
  const stored: Stroke[] = getVectorStrokes({ vector })
  if (!stored.length && shape?.strokeEnabled && shape.stroke) {
    const spec = { color: shape.stroke, width: shape.strokeWidth || 1, opacity: 1, dash: null, gap: 0, dx: 0, dy: 0 }
    return [{ ...spec, cap: 'butt', join: 'miter', placement: 'front' }]
  }
  const starts = strokeStartOffsets(stored, vector!.strokeStacking)
  return stored.flatMap((stroke, index) => resolveStrokeDrawSpec(stroke, resolveColor, starts[index]) ?? [])
}
