import type { BezierPath, Layer as PsdLayer, LineAlignment, VectorContent } from 'ag-psd'
import type { Fill, Point, Stroke } from '../../fills/fill.ts'
import { resolveColorRef, type ResolverContext } from '../../fills/resolveValue.ts'
import { parsePathData } from '../../geometry/editablePath.ts'
import { activeTrim, boundsScale, shapeOutline } from '../../geometry/shapePaths.ts'
import { applyMatrix, getLayerMatrix } from '../../geometry/transform.ts'
import { getLayerFills, resolveFillColorRefs } from '../../layers/fillLists.ts'
import type { Layer } from '../../layers/layer.ts'
import { getShapeStrokes, getVectorStrokes, isStrokeShown } from '../../renderer/geometry/strokeSpec.ts'
import { pixels, psdColor, psdGradient } from './vocabulary.ts'

function outlineOf({ vector, shape, width, height }: Layer): string | undefined {
  const isPlainRectangle = shape?.type === 'rect' && !shape.cornerRadius && !activeTrim(shape)
  return isPlainRectangle ? shapeOutline(shape, width, height) : vector?.pathData
}

/** In document pixels. Undefined for a layer that is neither a vector nor a plain rectangle. */
export function vectorLayerToPsdPaths(layer: Layer): BezierPath[] | undefined {
  const subpaths = parsePathData(outlineOf(layer))?.subpaths.filter(({ nodes }) => nodes.length > 1)
  if (!subpaths?.length) return undefined
  const [[across, down], matrix] = [boundsScale(layer, layer.vector?.originalBounds), getLayerMatrix(layer)]
  const place = (node: Point, handle: Point = { x: 0, y: 0 }) => {
    const { x, y } = applyMatrix(matrix, { x: (node.x + handle.x) * across, y: (node.y + handle.y) * down })
    return [x, y]
  }
  return subpaths.map(({ nodes, closed }) => ({
    open: !closed,
    fillRule: layer.vector?.fillRule === 'evenodd' ? 'even-odd' : 'non-zero',
    knots: nodes.map((node) => ({
      linked: false,
      points: [...place(node, node.handleIn), ...place(node), ...place(node, node.handleOut)],
    })),
  }))
}

function toPsdVectorFill({ type, color, gradient, opacity }: Fill): VectorContent | undefined {
  if (opacity < 1) return undefined
  if (type === 'color') return { type: 'color', color: psdColor(color) }
  if (type !== 'gradient' || gradient?.type !== 'linear' || !gradient.colorStops.length) return undefined
  const stops = gradient.colorStops.map((stop) => ({ ...stop, location: stop.offset }))
  return { ...psdGradient(stops), style: 'linear', angle: gradient.angle ?? 0 }
}

/** A stroke begins at its offset and grows outwards; an open line has no outside. */
function alignmentOf({ offset, width }: Stroke, paths: readonly BezierPath[]): LineAlignment {
  if (paths.every(({ open }) => open)) return 'center'
  return offset <= -0.75 * width ? 'inside' : offset <= -0.25 * width ? 'center' : 'outside'
}

function toPsdVectorStroke(stroke: Stroke, paint: Fill, alignment: LineAlignment): PsdLayer['vectorStroke'] {
  const { width, dash, cap = 'round', join = 'miter' } = stroke
  const dashes = Array.isArray(dash) ? dash : dash ? [dash.length, dash.gap] : []
  return {
    strokeEnabled: true,
    lineWidth: pixels(width),
    lineCapType: cap,
    lineJoinType: join,
    lineAlignment: alignment,
    opacity: (stroke.opacity ?? 1) * (paint.opacity ?? 1),
    content: { type: 'color', color: psdColor(paint.color) },
    lineDashSet: dashes.map(pixels),
  }
}

/** Only where it tells the layer's whole look: an editor draws such a layer anew from it, and drops the pixels. */
export function vectorDataOf(layer: Layer, values: ResolverContext): Partial<PsdLayer> {
  const resolved = (fills: Fill[]) =>
    resolveFillColorRefs(fills, (ref, literal) => resolveColorRef(ref, literal, values))
  const [fill, ...moreFills] = resolved(getLayerFills(layer).filter(({ visible }) => visible))
  const [stroke, ...moreStrokes] = [...getVectorStrokes(layer), ...getShapeStrokes(layer)].filter(isStrokeShown)
  const [paint] = resolved(stroke?.paint?.type === 'color' ? [stroke.paint] : [])
  const [paths, vectorFill] = [vectorLayerToPsdPaths(layer), fill && toPsdVectorFill(fill)]
  const isMore = moreFills.length || moreStrokes.length || layer.masks?.length || layer.distort || layer.edgeFeather
  if (!paths || isMore || (fill && !vectorFill) || (stroke && !paint) || (!fill && !stroke)) return {}
  return {
    vectorMask: { paths },
    // A shape layer has a fill also while that is switched off.
    vectorFill: vectorFill ?? { type: 'color', color: psdColor(paint?.color) },
    ...(stroke && {
      vectorStroke: { ...toPsdVectorStroke(stroke, paint!, alignmentOf(stroke, paths)), fillEnabled: Boolean(fill) },
    }),
  }
}
