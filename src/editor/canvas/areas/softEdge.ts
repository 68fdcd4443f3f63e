import type { SelectionEdge } from './pixelSelection.ts'
import { coverageBounds, cropChannels, type Coverage } from './shapes.ts'

const insideLevel = 128
const far = 1e20

/** Squared distances along one line of a field, in place: the lower envelope of a parabola at each of its points. */
function lineTransformer(longest: number) {
  const [heights, apexes, borders] = [new Float64Array(longest), new Int32Array(longest), new Float64Array(longest + 1)]
  return (field: Float32Array, first: number, stride: number, count: number): void => {
    for (let at = 0; at < count; at++) heights[at] = field[first + at * stride]!
    const crossing = (one: number, other: number) =>
      (heights[one]! - heights[other]! + one * one - other * other) / (2 * (one - other))
    let last = 0
    apexes[0] = 0
    borders[0] = -Infinity
    for (let at = 1; at < count; at++) {
      while (crossing(at, apexes[last]!) <= borders[last]!) last--
      borders[last + 1] = crossing(at, apexes[last]!)
      apexes[++last] = at
    }
    for (let at = 0, nearest = 0; at < count; at++) {
      while (nearest < last && borders[nearest + 1]! < at) nearest++
      field[first + at * stride] = (at - apexes[nearest]!) ** 2 + heights[apexes[nearest]!]!
    }
  }
}

/** For each pixel, how far the nearest one on the other side of the edge is: below 0 inside, above 0 outside. */
export function signedDistanceField({ alpha, width, height }: Coverage): Float32Array {
  const transform = lineTransformer(Math.max(width, height))
  const squaredTo = (isInside: boolean) => {
    const field = new Float32Array(alpha.length)
    for (let at = 0; at < field.length; at++) field[at] = alpha[at]! >= insideLevel === isInside ? 0 : far
    for (let column = 0; column < width; column++) transform(field, column, width, height)
    for (let row = 0; row < height; row++) transform(field, row * width, 1, width)
    return field
  }
  const [toInside, toOutside] = [squaredTo(true), squaredTo(false)]
  for (let at = 0; at < toInside.length; at++) toInside[at] = Math.sqrt(toInside[at]!) - Math.sqrt(toOutside[at]!)
  return toInside
}

/** Moves the edge and softens it. The border of the coverage is no edge. */
export function applyExpandAndFeather(coverage: Coverage, { expand, feather }: SelectionEdge): Coverage {
  const bounds = (expand || feather > 0) && coverageBounds(coverage)
  if (!bounds) return coverage
  const { width, height } = coverage
  const margin = Math.ceil(Math.max(0, expand) + feather) + 1
  const [x, y] = [Math.max(0, bounds.x - margin), Math.max(0, bounds.y - margin)]
  const part = {
    width: Math.min(width, bounds.x + bounds.width + margin) - x,
    height: Math.min(height, bounds.y + bounds.height + margin) - y,
  }
  const distances = signedDistanceField({ ...part, alpha: cropChannels(coverage.alpha, width, { x, y, ...part }) })
  const alpha = new Uint8Array(width * height)
  distances.forEach((distance, at) => {
    const beyond = distance - expand
    const share = feather > 0 ? Math.min(1, Math.max(0, (beyond + feather) / (2 * feather))) : Number(beyond > 0)
    alpha[(y + Math.floor(at / part.width)) * width + x + (at % part.width)] = Math.round(
      255 * (1 - share * share * (3 - 2 * share)),
    )
  })
  return { alpha, width, height }
}
