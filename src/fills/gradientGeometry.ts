import type { GradientFill } from './fill.ts'

interface Point {
  x: number
  y: number
}
export type GradientGeometry =
  | { kind: 'linear'; start: Point; end: Point }
  | { kind: 'radial'; center: Point; radius: number }

/** 0° runs to the right and 90° up; the line reaches the box's edges both ways. Radial ones stay round in any box. */
export function gradientGeometry(gradient: GradientFill, width: number, height: number): GradientGeometry {
  const { type, angle = 0, centerX = 0.5, centerY = 0.5, radius = 0.5 } = gradient
  if (type === 'radial')
    return {
      kind: 'radial',
      center: { x: centerX * width, y: centerY * height },
      radius: radius * Math.max(width, height),
    }
  const radians = (angle * Math.PI) / 180
  const [dx, dy] = [(Math.cos(radians) * width) / 2, (Math.sin(radians) * height) / 2]
  return {
    kind: 'linear',
    start: { x: width / 2 - dx, y: height / 2 + dy },
    end: { x: width / 2 + dx, y: height / 2 - dy },
  }
}
