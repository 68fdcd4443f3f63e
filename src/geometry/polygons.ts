/** As x0, y0, x1, y1, …; the first corner points up. */
export function polygonVertices(
  cx: number,
  cy: number,
  rx: number,
  ry: number,
  sides: number,
  rotationDeg = 0,
): number[] {
  return starVertices(cx, cy, rx, ry, 1, sides / 2, rotationDeg)
}

export function starVertices(
  cx: number,
  cy: number,
  rx: number,
  ry: number,
  innerRatio: number,
  points: number,
  rotationDeg = 0,
): number[] {
  return Array.from({ length: Math.round(points * 2) }, (_, index) => {
    const angle = (index * Math.PI) / points - Math.PI / 2 + (rotationDeg * Math.PI) / 180
    const reach = index % 2 ? innerRatio : 1
    return [cx + rx * reach * Math.cos(angle), cy + ry * reach * Math.sin(angle)]
  }).flat()
}

type Point = [x: number, y: number]
export const pointsOf = (flat: readonly number[]): Point[] =>
  Array.from({ length: flat.length >> 1 }, (_, index) => [flat[index * 2]!, flat[index * 2 + 1]!])

const distance = (a: Point, b: Point) => Math.hypot(b[0] - a[0], b[1] - a[1])
const towards = (from: Point, to: Point, reach: number): Point => {
  const share = reach / (distance(from, to) || 1)
  return [from[0] + (to[0] - from[0]) * share, from[1] + (to[1] - from[1]) * share]
}
const step = (command: string, ...points: Point[]): string => [command, ...points.flat()].join(' ')

/** Corners that `reachAt` answers 0 for stay sharp; the others are cut that far from them and rounded. */
function softenCorners(corners: readonly Point[], reachAt: (index: number) => number): string {
  const parts = corners.flatMap((corner, index) => {
    const reach = reachAt(index)
    const move = index ? 'L' : 'M'
    if (reach <= 0) return [step(move, corner)]
    const before = corners[(index + corners.length - 1) % corners.length]!
    const after = corners[(index + 1) % corners.length]!
    return [step(move, towards(corner, before, reach)), step('Q', corner, towards(corner, after, reach))]
  })
  return [...parts, 'Z'].join(' ')
}

export function buildRoundedPolygonPath(
  cx: number,
  cy: number,
  rx: number,
  ry: number,
  sides: number,
  cornerRadius: number,
  rotationDeg = 0,
): string {
  const corners = pointsOf(polygonVertices(cx, cy, rx, ry, sides, rotationDeg))
  const shortest = Math.min(...corners.map((corner, index) => distance(corner, corners[(index + 1) % corners.length]!)))
  // A little less than half an edge, so that neighbouring corners never touch.
  const reach = Math.min(cornerRadius, (shortest / 2) * 0.99)
  return softenCorners(corners, () => reach)
}

/** Only the outer points are rounded. */
export function buildRoundedStarPath(
  cx: number,
  cy: number,
  rx: number,
  ry: number,
  innerRatio: number,
  points: number,
  roundness: number,
  rotationDeg = 0,
): string {
  const corners = pointsOf(starVertices(cx, cy, rx, ry, innerRatio, points, rotationDeg))
  const shortest = Math.min(...corners.map((corner, index) => distance(corner, corners[(index + 1) % corners.length]!)))
  return softenCorners(corners, (index) => (index % 2 ? 0 : roundness * 0.45 * shortest))
}

/** Points right; the head begins at `corner.x` of the width, the shaft at `corner.y` of the height. */
export function arrowPoints(width: number, height: number, corner: { x: number; y: number }): Point[] {
  const [neck, top] = [width * corner.x, height * corner.y]
  return [
    [0, top],
    [neck, top],
    [neck, 0],
    [width, height / 2],
    [neck, height],
    [neck, height - top],
    [0, height - top],
  ]
}
/** Each head is `corner.x` of the width long. */
export function doubleArrowPoints(width: number, height: number, corner: { x: number; y: number }): Point[] {
  const [neck, top] = [width * corner.x, height * corner.y]
  const upper: Point[] = [
    [0, height / 2],
    [neck, 0],
    [neck, top],
    [width - neck, top],
    [width - neck, 0],
    [width, height / 2],
  ]
  return [
    ...upper,
    ...upper
      .slice(1, 5)
      .map(([x, y]): Point => [x, height - y])
      .reverse(),
  ]
}
