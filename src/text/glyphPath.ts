/** An outline as commands "M", "L", "C", "Q", "Z" and the numbers that they take, all in one list. */
export interface GlyphPath {
  cmds: string[]
  crds: number[]
}
export interface Polyline {
  points: { x: number; y: number }[]
  closed: boolean
}
export interface Box {
  x: number
  y: number
  width: number
  height: number
}

const numbersOf: Record<string, number> = { M: 2, L: 2, C: 6, Q: 4, Z: 0 }

export function eachCommand(path: GlyphPath, visit: (command: string, numbers: number[]) => void): void {
  let at = 0
  for (const command of path.cmds) {
    const count = numbersOf[command] ?? 0
    visit(command, path.crds.slice(at, at + count))
    at += count
  }
}

export function appendGlyphPath(into: GlyphPath, path: GlyphPath): void {
  // No spread: an outline can hold more numbers than a call takes arguments.
  for (const command of path.cmds) into.cmds.push(command)
  for (const number of path.crds) into.crds.push(number)
}

export function mapGlyphPath(path: GlyphPath, map: (x: number, y: number) => [number, number]): GlyphPath {
  const crds: number[] = []
  for (let at = 0; at < path.crds.length; at += 2) crds.push(...map(path.crds[at]!, path.crds[at + 1]!))
  return { cmds: path.cmds.slice(), crds }
}

/** Of all points, control points included; null for an empty path. */
export function glyphPathBox({ crds }: GlyphPath): Box | null {
  if (!crds.length) return null
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity]
  for (let at = 0; at < crds.length; at += 2) {
    left = Math.min(left, crds[at]!)
    right = Math.max(right, crds[at]!)
    top = Math.min(top, crds[at + 1]!)
    bottom = Math.max(bottom, crds[at + 1]!)
  }
  return { x: left, y: top, width: right - left, height: bottom - top }
}

/** Largest contour first, so that holes lie above what they are cut from. */
export function orderContoursByArea(path: GlyphPath): GlyphPath {
  const contours: GlyphPath[] = []
  eachCommand(path, (command, numbers) => {
    if (command === 'M' || !contours.length) contours.push({ cmds: [], crds: [] })
    const contour = contours.at(-1)!
    contour.cmds.push(command)
    contour.crds.push(...numbers)
  })
  if (contours.length < 2) return path
  const area = (contour: GlyphPath) => {
    const box = glyphPathBox(contour)
    return box ? box.width * box.height : 0
  }
  const ordered: GlyphPath = { cmds: [], crds: [] }
  const sized = contours.map((contour) => ({ contour, area: area(contour) }))
  for (const { contour } of sized.toSorted((a, b) => b.area - a.area)) appendGlyphPath(ordered, contour)
  return ordered
}

export function glyphPathToPathData(path: GlyphPath): string {
  const parts: string[] = []
  eachCommand(path, (command, numbers) => {
    if (command in numbersOf) parts.push(command, ...numbers.map(String))
  })
  return parts.join(' ')
}

/** Points of a cubic after its start; halves it until both control points lie within the tolerance of the chord. */
function flattenCubic([x0, y0, x1, y1, x2, y2, x3, y3]: number[], limit: number, add: number[], depth = 0): void {
  const [dx, dy] = [x3! - x0!, y3! - y0!]
  const chord = dx * dx + dy * dy
  const away = (x: number, y: number) => {
    const along = chord ? Math.min(1, Math.max(0, ((x - x0!) * dx + (y - y0!) * dy) / chord)) : 0
    return (x - x0! - along * dx) ** 2 + (y - y0! - along * dy) ** 2
  }
  if (depth >= 16 || Math.max(away(x1!, y1!), away(x2!, y2!)) <= limit) {
    add.push(x3!, y3!)
    return
  }
  const half = (a: number, b: number) => (a + b) / 2
  const [ax, ay, bx, by] = [half(x0!, x1!), half(y0!, y1!), half(x1!, x2!), half(y1!, y2!)]
  const [cx, cy] = [half(x2!, x3!), half(y2!, y3!)]
  const [dX, dY, eX, eY] = [half(ax, bx), half(ay, by), half(bx, cx), half(by, cy)]
  const [mx, my] = [half(dX, eX), half(dY, eY)]
  flattenCubic([x0!, y0!, ax, ay, dX, dY, mx, my], limit, add, depth + 1)
  flattenCubic([mx, my, eX, eY, cx, cy, x3!, y3!], limit, add, depth + 1)
}

/** The quadratic from (x0, y0) as the control points and end of a cubic. */
export const raiseQuadratic = (x0: number, y0: number, [cx, cy, x, y]: number[]): number[] => [
  x0 + (2 / 3) * (cx! - x0),
  y0 + (2 / 3) * (cy! - y0),
  x! + (2 / 3) * (cx! - x!),
  y! + (2 / 3) * (cy! - y!),
  x!,
  y!,
]

export function flattenGlyphPath(path: GlyphPath, tolerance: number): Polyline[] {
  const lines: Polyline[] = []
  let points: Polyline['points'] = []
  const end = (closed: boolean) => {
    if (points.length) lines.push({ points, closed })
    points = []
  }
  eachCommand(path, (command, numbers) => {
    if (command === 'Z') return end(true)
    if (command === 'M') end(false)
    const added: number[] = []
    const last = points.at(-1)
    if ((command === 'C' || command === 'Q') && last) {
      const curve = command === 'Q' ? raiseQuadratic(last.x, last.y, numbers) : numbers
      flattenCubic([last.x, last.y, ...curve], tolerance * tolerance, added)
    } else added.push(...numbers.slice(-2))
    for (let at = 0; at < added.length; at += 2) points.push({ x: added[at]!, y: added[at + 1]! })
  })
  end(false)
  return lines
}
