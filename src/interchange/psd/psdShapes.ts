import type { BezierPath, Layer as PsdLayer, VectorContent } from 'ag-psd'
import type { ManifestLayer, ManifestPaint } from '../../hooks/editorStore/legacy/manifestLayer.ts'
import { boxOfEdges, percentOf, pixelsOf, psdColorToHex, rampColors, type Box } from './psdValues.ts'

export const outlinesOf = ({ vectorMask }: PsdLayer): BezierPath[] =>
  vectorMask?.disable ? [] : (vectorMask?.paths ?? []).filter(({ knots }) => knots.length)

/** Holds the curves too: they never leave the box of their handles. */
export function boxOfPaths(paths: readonly BezierPath[]): Box {
  const edges = { left: Infinity, top: Infinity, right: -Infinity, bottom: -Infinity }
  for (const { points } of paths.flatMap(({ knots }) => knots)) {
    const [xs, ys] = [points.filter((_, at) => at % 2 === 0), points.filter((_, at) => at % 2 === 1)]
    edges.left = Math.min(edges.left, ...xs)
    edges.right = Math.max(edges.right, ...xs)
    edges.top = Math.min(edges.top, ...ys)
    edges.bottom = Math.max(edges.bottom, ...ys)
  }
  const box = boxOfEdges(edges)
  return { ...box, width: Math.max(1, box.width), height: Math.max(1, box.height) }
}

export function psdPathKnotsToSvgPath(paths: readonly BezierPath[], { x, y }: Box): string {
  const pieces = paths.flatMap(({ knots, open }) => {
    const point = (knot: number, at: number) => {
      const { points } = knots[knot % knots.length]!
      return `${(points[at]! - x).toFixed(2)} ${(points[at + 1]! - y).toFixed(2)}`
    }
    if (!knots.length) return []
    const starts = open ? knots.slice(0, -1) : knots
    const curves = starts.map((_, knot) => `C ${point(knot, 4)} ${point(knot + 1, 0)} ${point(knot + 1, 2)}`)
    return [`M ${point(0, 2)}`, ...curves, ...(open ? [] : ['Z'])]
  })
  return pieces.join(' ')
}
export const fillRuleOf = ([first]: readonly BezierPath[]) => (first?.fillRule === 'non-zero' ? 'nonzero' : 'evenodd')

export function mapPsdVectorPaint(content: VectorContent | undefined): ManifestPaint | undefined {
  if (content?.type === 'color') return { fill: psdColorToHex(content.color), fillType: 'color' }
  if (content?.type !== 'solid' || !content.colorStops.length) return undefined
  const { style: type = 'linear', angle = 90, scale, reverse } = content
  const ramp = { type, angle, scale: percentOf(scale), reverse, colors: rampColors(content) }
  return { gradient: ramp, fillType: 'gradient' }
}

function paintOf({ vectorFill, vectorStroke: line }: PsdLayer): ManifestPaint {
  const fill = line?.fillEnabled === false ? undefined : mapPsdVectorPaint(vectorFill)
  if (!line?.strokeEnabled || line.content?.type !== 'color') return { ...fill }
  return { ...fill, stroke: psdColorToHex(line.content.color), strokeWidth: pixelsOf(line.lineWidth) }
}

const originTypes: Record<number, string> = { 1: 'rect', 2: 'rounded-rect', 5: 'circle' }

/** One that was turned, bent or joined with another still names what it began as, which it no longer looks like. */
function plainShapeOf(layer: PsdLayer): { type: string; cornerRadius?: number } | null {
  const [origin] = layer.vectorOrigination?.keyDescriptorList ?? []
  const type = originTypes[origin?.keyOriginType ?? 0]
  if (!origin || !type || origin.keyShapeInvalidated || outlinesOf(layer).length > 1) return null
  const [, shearY = 0, shearX = 0] = origin.transform ?? []
  const radii = Object.values(origin.keyOriginRRectRadii ?? {}).map(pixelsOf)
  if (Math.abs(shearX) + Math.abs(shearY) > 0.001 || new Set(radii).size > 1) return null
  return { type, cornerRadius: radii[0] }
}

/** A fill layer without an outline covers `canvas`. */
export function mapPsdVectorShape(layer: PsdLayer, canvas: Box): Partial<ManifestLayer> & { bounds: Box } {
  const [paint, paths, plain] = [paintOf(layer), outlinesOf(layer), plainShapeOf(layer)]
  if (!paths.length) return { type: 'shape', bounds: canvas, shape_data: { type: 'rect', ...paint } }
  const bounds = boxOfPaths(paths)
  if (plain) return { type: 'shape', bounds, shape_data: { ...plain, ...paint } }
  const originalBounds = { width: bounds.width, height: bounds.height }
  const outline = { pathData: psdPathKnotsToSvgPath(paths, bounds), originalBounds }
  return { type: 'vector', bounds, vector_data: { ...outline, fillRule: fillRuleOf(paths), ...paint } }
}
