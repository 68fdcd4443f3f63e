import { Graphics, type Container, type FillGradient, type FillInput, type StrokeInput } from 'pixi.js'
import type { GradientFill } from '../../fills/fill.ts'
import { strokeFlowClock } from '../clocks.ts'
import type { BuildContext } from '../engine/types.ts'
import { createFillGradient } from '../fills/gradient.ts'
import { own } from '../gpu/ownership.ts'
import { resolveColor } from '../resolveColor.ts'
import { dashPolyline, fittedGap, isTapered, polylineLength, strokeOutlineWithProfile, toPoints } from './dashes.ts'
import { drawLinePath, drawSVGPath } from './outline.ts'
import { flattenGeometry, geometryPathData, type FlatLine, type LineGeometry, type StrokePass } from './strokePasses.ts'

export interface StrokeOptions {
  label: string
  /** The box that gradients are laid out over. */
  gradW: number
  gradH: number
  tx?: number
  ty?: number
}

function createShapeGradientFill(
  ctx: BuildContext,
  gradient: GradientFill,
  { gradW, gradH }: StrokeOptions,
): FillGradient {
  const stops = gradient.colorStops.map((stop) => ({ ...stop, color: resolveColor(ctx, stop.colorRef, stop.color) }))
  return createFillGradient(gradient, gradW, gradH, stops)
}

const paintOf = ({ color, alpha }: StrokePass, gradient: FillGradient | null) =>
  gradient ? { fill: gradient, alpha } : { color, alpha }

/** Where the pattern stands after a time; it repeats, so the number stays small for a whole day. */
function flowOffset({ dash, dashOffset, flow }: StrokePass, line: FlatLine, elapsedMs: number): number {
  if (!flow || !dash) return dashOffset
  const points = toPoints(line.points)
  const gap = line.closed ? fittedGap(polylineLength([...points, points[0]!]), dash.length, dash.gap) : dash.gap
  const period = dash.length + (gap ?? dash.gap)
  return (dashOffset + (flow.speed * elapsedMs) / 1000) % period
}

/** Draws a line pass, again and again while its dashes flow. */
export function drawStrokeBody(
  graphics: Graphics,
  pass: StrokePass,
  gradient: FillGradient | null,
  elapsedMs: number,
): void {
  graphics.clear()
  const { width, cap, join, dash, widthProfile } = pass
  const style: StrokeInput = { ...paintOf(pass, gradient), width, cap, join }
  const geom = pass.geom as LineGeometry
  const isUniform = !isTapered(widthProfile)
  if (!dash && isUniform) {
    drawLinePath(graphics, geometryPathData(geom)).stroke(style)
    return
  }
  const pieces = flattenGeometry(geom).flatMap((line): FlatLine[] => {
    if (!dash) return [line]
    const offset = flowOffset(pass, line, elapsedMs)
    const dashes = dashPolyline(line.points, dash.length, dash.gap, line.closed, offset)
    // A line too short for its pattern comes back whole.
    const isWhole = dashes.length === 1 && dashes[0]!.length === line.points.length
    return dashes.map((points) => ({ points, closed: isWhole && line.closed }))
  })
  if (isUniform) {
    for (const { points, closed } of pieces) if (points.length >= 4) graphics.poly(points, closed)
    graphics.stroke(style)
    return
  }
  const polygons = pieces
    .map(({ points, closed }) => strokeOutlineWithProfile(points, width, widthProfile, closed))
    .filter((polygon) => polygon.length >= 6)
  polygons.forEach((polygon) => graphics.poly(polygon, true))
  if (polygons.length) graphics.fill(paintOf(pass, gradient) as FillInput)
}

function isOnStage(ctx: BuildContext, node: Container): boolean {
  let top = node
  while (top.parent) top = top.parent
  return top === ctx.engine.app?.stage
}

function passNode(ctx: BuildContext, pass: StrokePass, options: StrokeOptions): Graphics {
  const graphics = new Graphics({ label: options.label })
  const gradient = pass.gradient && createShapeGradientFill(ctx, pass.gradient, options)
  own(graphics, gradient?.texture)
  graphics.position.set((options.tx ?? 0) + pass.dx, (options.ty ?? 0) + pass.dy)
  const { geom } = pass
  if (geom.kind === 'region') {
    const area = geom.hole ? `${geom.d} ${geom.hole}` : geom.d
    return drawSVGPath(graphics, area, 'evenodd').fill(paintOf(pass, gradient) as FillInput)
  }
  const redraw = (elapsedMs: number) => drawStrokeBody(graphics, pass, gradient, elapsedMs)
  const isStill = ctx.purpose === 'detached'
  redraw(isStill ? (ctx.detachedMotionTimeMs ?? 0) : strokeFlowClock.getElapsedMs())
  if (pass.flow && !isStill) strokeFlowClock.register(graphics, redraw, () => isOnStage(ctx, graphics))
  return graphics
}

/** Strokes behind go below everything that the container holds, the others on top. */
export function appendResolvedStrokes(
  ctx: BuildContext,
  container: Container,
  passes: readonly StrokePass[],
  options: StrokeOptions,
): void {
  let behind = 0
  for (const pass of passes) {
    const node = passNode(ctx, pass, options)
    if (pass.placement === 'behind') container.addChildAt(node, behind++)
    else container.addChild(node)
  }
}
