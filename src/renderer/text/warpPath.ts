import { eachCommand, type GlyphPath } from '../../text/glyphPath.ts'
import type { WarpMap } from './textWarp.ts'

/** Long straight edges must bend too, so they are cut into steps of about this many pixels. */
const stepPx = 8

/** An outline with every point moved by a warp of the layer's box. */
export function bendPath(path: GlyphPath, warp: WarpMap, width: number, height: number): GlyphPath {
  const bent: GlyphPath = { cmds: [], crds: [] }
  const add = (command: string, points: number[]) => {
    bent.cmds.push(command)
    for (let at = 0; at < points.length; at += 2) {
      const [u, v] = warp(points[at]! / Math.max(1, width), points[at + 1]! / Math.max(1, height))
      bent.crds.push(u * width, v * height)
    }
  }
  let [x, y] = [0, 0]
  let start = [0, 0]
  const lineTo = (toX: number, toY: number) => {
    const steps = Math.max(1, Math.ceil(Math.hypot(toX - x, toY - y) / stepPx))
    for (let step = 1; step <= steps; step++) add('L', [x + ((toX - x) * step) / steps, y + ((toY - y) * step) / steps])
  }
  eachCommand(path, (command, numbers) => {
    if (command === 'L') lineTo(numbers[0]!, numbers[1]!)
    else if (command === 'Z') {
      if (x !== start[0] || y !== start[1]) lineTo(start[0]!, start[1]!)
      add('Z', [])
    } else add(command, numbers)
    if (command === 'M') start = numbers
    const end = command === 'Z' ? start : numbers.slice(-2)
    ;[x, y] = [end[0]!, end[1]!]
  })
  return bent
}
