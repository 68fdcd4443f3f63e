import { Container, Graphics, type LineCap, type LineJoin } from 'pixi.js'
import type { Layer } from '../../layers/layer.ts'
import type { BuildContext, BuildResult, LayerRenderer } from '../engine/types.ts'

interface Drawing {
  /** x0, y0, x1, y1, … */
  points?: number[]
  stroke?: string
  strokeWidth?: number
  lineCap?: LineCap
  lineJoin?: LineJoin
}

/** A pen's line, smoothed between its points. */
function drawSmoothLine(graphics: Graphics, points: readonly number[]): void {
  const last = points.length - 2
  graphics.moveTo(points[0]!, points[1]!)
  for (let at = 2; at < last; at += 2) {
    const [x, y] = [points[at]!, points[at + 1]!]
    graphics.quadraticCurveTo(x, y, (x + points[at + 2]!) / 2, (y + points[at + 3]!) / 2)
  }
  graphics.lineTo(points[last]!, points[last + 1]!)
}

function renderDrawingLayer(_ctx: BuildContext, layer: Layer): BuildResult | null {
  const { points = [], stroke, strokeWidth, lineCap, lineJoin } = (layer.drawing ?? {}) as Drawing
  if (points.length < 2) return null
  const line = new Graphics()
  const [color, width] = [stroke || '#000000', strokeWidth || 2]
  // A single tap of the pen leaves a dot.
  if (points.length < 4) line.circle(points[0]!, points[1]!, width / 2).fill(color)
  else {
    drawSmoothLine(line, points)
    line.stroke({ color, width, cap: lineCap ?? 'round', join: lineJoin ?? 'round' })
  }
  return { node: new Container({ label: `drawing-${layer.id}`, children: [line] }), contentElement: line }
}

export default { type: 'drawing', build: renderDrawingLayer } satisfies LayerRenderer
