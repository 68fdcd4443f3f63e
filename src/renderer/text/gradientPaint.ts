import type { GradientFill } from '../../fills/fill.ts'
import type { GlyphPaint } from './glyphRaster.ts'
import type { ResolveColor } from './textColors.ts'

type Pen = Pick<CanvasRenderingContext2D, 'createLinearGradient' | 'createRadialGradient'>

/** 0° runs to the right and 90° up; the line reaches the box's edges both ways. */
function createLine(pen: Pen, { type, angle = 0, ...radial }: GradientFill, width: number, height: number) {
  if (type === 'radial') {
    const [x, y] = [(radial.centerX ?? 0.5) * width, (radial.centerY ?? 0.5) * height]
    return pen.createRadialGradient(x, y, 0, x, y, (radial.radius ?? 0.5) * Math.max(width, height))
  }
  const radians = (angle * Math.PI) / 180
  const [dx, dy] = [(Math.cos(radians) * width) / 2, (Math.sin(radians) * height) / 2]
  return pen.createLinearGradient(width / 2 - dx, height / 2 + dy, width / 2 + dx, height / 2 - dy)
}

/** Any CSS colour at a share of its own opacity. */
const faded = (color: string, opacity: number): string =>
  opacity >= 1 ? color : `color-mix(in srgb, ${color} ${Math.max(0, opacity) * 100}%, transparent)`

export function gradientPaint(gradient: GradientFill, resolveColor: ResolveColor): GlyphPaint {
  const stops = gradient.colorStops.map(({ offset, color, colorRef, opacity }) => ({
    offset: Math.min(1, Math.max(0, offset)),
    color: faded(resolveColor(colorRef, color), opacity ?? 1),
  }))
  return (pen, width, height) => {
    const line = createLine(pen, gradient, width, height)
    for (const { offset, color } of stops) line.addColorStop(offset, color)
    return line
  }
}
