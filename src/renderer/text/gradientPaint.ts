import type { GradientFill } from '../../fills/fill.ts'
import { gradientGeometry } from '../../fills/gradientGeometry.ts'
import { colorWithAlpha } from '../fills/gradient.ts'
import type { GlyphPaint, GradientPen } from './glyphRaster.ts'
import type { ResolveColor } from './textColors.ts'

function createLine(pen: GradientPen, gradient: GradientFill, width: number, height: number): CanvasGradient {
  const geometry = gradientGeometry(gradient, width, height)
  if (geometry.kind === 'linear') {
    const { start, end } = geometry
    return pen.createLinearGradient(start.x, start.y, end.x, end.y)
  }
  const { center, radius } = geometry
  return pen.createRadialGradient(center.x, center.y, 0, center.x, center.y, radius)
}

export function gradientPaint(gradient: GradientFill, resolveColor: ResolveColor): GlyphPaint {
  const stops = gradient.colorStops.map(({ offset, color, colorRef, opacity }) => ({
    offset: Math.min(1, Math.max(0, offset)),
    color: colorWithAlpha(resolveColor(colorRef, color), opacity ?? 1),
  }))
  return (pen, width, height) => {
    const line = createLine(pen, gradient, width, height)
    for (const { offset, color } of stops) line.addColorStop(offset, color)
    return line
  }
}
