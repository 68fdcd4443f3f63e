import { GraphicsPath, type Graphics } from 'pixi.js'
import { readFigures, type FillRule } from '../../geometry/figures.ts'
import { traceSvgPath, type PathPen } from '../../geometry/pathData.ts'
import { boundsScale, scalePathData, shapeOutline } from '../../geometry/shapePaths.ts'
import type { ShapeParameters } from '../../geometry/shapeKinds.ts'
import type { Layer } from '../../layers/layer.ts'
import type { BuildContext } from '../engine/types.ts'
import { rendererPorts } from '../ports.ts'

/** Outlines are enlarged for sharp screens; the renderer's usual curves would show their corners there. */
const SMOOTHNESS = 0.9

const penOf = (graphics: Graphics): PathPen => ({
  moveTo: (x, y) => graphics.moveTo(x, y),
  lineTo: (x, y) => graphics.lineTo(x, y),
  bezierCurveTo: (...points) => graphics.bezierCurveTo(...points, SMOOTHNESS),
  quadraticCurveTo: (...points) => graphics.quadraticCurveTo(...points, SMOOTHNESS),
  closePath: () => graphics.closePath(),
})

/** Puts a path into a graphics object, to be stroked by the caller. */
export function drawLinePath(graphics: Graphics, pathData: string): Graphics {
  traceSvgPath(penOf(graphics), pathData)
  return graphics
}

/** Puts a path into a graphics object, to be filled by the caller. Holes stay open. */
export function drawSVGPath(graphics: Graphics, pathData: string, rule: FillRule = 'nonzero'): Graphics {
  if (!/m/i.test(pathData.slice(1))) return drawLinePath(graphics, pathData)
  const figures = readFigures(pathData, rule)
  figures.forEach(({ kind, points }, index) => {
    if (kind !== 'solid' || points.length < 3) return
    const holes = figures.filter(({ host }) => host === index)
    const path = new GraphicsPath(undefined, true)
    for (const figure of [points, ...holes.map((hole) => hole.points)]) path.poly(figure.flat(), true)
    graphics.path(path)
  })
  return graphics
}

type Resolving = Pick<BuildContext, 'resolver' | 'resolveScope'>
const trims = ['trimStart', 'trimEnd', 'trimOffset'] as const

/** With the trims that live values give it; the same object when there are none. */
export function resolveShape<T extends ShapeParameters>(ctx: Resolving, shape: T): T {
  const bound: ShapeParameters = {}
  for (const name of trims) {
    const reference = (shape as Record<string, unknown>)[`${name}Ref`]
    const value = reference ? rendererPorts.values.resolve(reference, ctx.resolver, ctx.resolveScope) : null
    if (typeof value === 'number' && Number.isFinite(value)) bound[name] = Math.min(1, Math.max(0, value))
  }
  return Object.keys(bound).length ? { ...shape, ...bound } : shape
}

/** What a layer that masks others covers, from its own corner. */
export function layerOutline(ctx: Resolving, { vector, shape, ...layer }: Layer): string {
  const size = { width: layer.width || 100, height: layer.height || 100 }
  if (layer.type === 'vector' && vector?.pathData)
    return scalePathData(vector.pathData, ...boundsScale(size, vector.originalBounds))
  return shapeOutline(shape ? resolveShape(ctx, shape) : { type: 'rect' }, size.width, size.height)
}
