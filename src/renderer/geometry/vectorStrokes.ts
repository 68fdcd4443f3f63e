import { Container, Graphics, Rectangle, type StrokeStyle } from 'pixi.js'
import type { FillRule } from '../../geometry/figures.ts'
import { offsetPathData } from '../../geometry/offsetPath.ts'
import { dashPolyline } from './dashes.ts'
import { drawLinePath, drawSVGPath } from './outline.ts'
import { flattenGeometry } from './strokePasses.ts'
import type { StrokeDrawSpec } from './strokeSpec.ts'

interface VectorPath {
  pathData: string
  fillRule: FillRule
  sx: number
  sy: number
}

/** A band around everything that the path encloses, `gap` away from it. Figures that overlap get one band together. */
function bandNode(pathData: string, rule: FillRule, gap: number, width: number, style: StrokeStyle): Container {
  const wide = (reach: number): StrokeStyle => ({ ...style, width: 2 * reach })
  const band = drawLinePath(new Graphics(), pathData).stroke(wide(gap + width))
  const inside = drawSVGPath(new Graphics(), pathData, rule).fill('#ffffff')
  if (gap > 0) drawLinePath(inside, pathData).stroke({ ...wide(gap), color: '#ffffff', alpha: 1 })
  const { x, y, width: across, height: down } = band.bounds
  // Measured by its mask, the band would end at the path, and the layer's own mask would cut it off there.
  const node = new Container({ children: [band, inside], boundsArea: new Rectangle(x, y, across, down) })
  band.setMask({ mask: inside, inverse: true })
  return node
}

/** One stroke of a vector; its width is in units of the path. */
export function vectorStrokeNode({ pathData, fillRule, sx, sy }: VectorPath, stroke: StrokeDrawSpec): Container {
  const { color, width, opacity: alpha, cap, join, gap, dash } = stroke
  const style = { color, width, alpha, cap, join }
  const lines = flattenGeometry({ kind: 'path', d: pathData })
  let node: Container
  if (dash) {
    const pieces = lines.flatMap(({ points, closed }) => dashPolyline(points, dash.length, dash.gap, closed))
    const dashes = new Graphics()
    for (const points of pieces) if (points.length >= 4) dashes.poly(points, false)
    node = dashes.stroke(style)
  } else if (!lines.some((line) => line.closed)) node = drawLinePath(new Graphics(), pathData).stroke(style)
  else if (gap >= 0) node = bandNode(pathData, fillRule, gap, width, style)
  else {
    const inner = offsetPathData(pathData, gap + width / 2, join, fillRule)
    node = drawLinePath(new Graphics(), inner).stroke(style)
  }
  node.scale.set(sx, sy)
  node.position.set(stroke.dx, stroke.dy)
  return node
}
