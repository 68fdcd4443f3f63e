import type { GlyphPath } from '../text/glyphPath.ts'

export interface PathCommand {
  /** The letter as written: lower case is relative. */
  type: string
  values: number[]
}
/** What a path is drawn into: a canvas, a graphics object, a list. */
export interface PathPen {
  moveTo(x: number, y: number): unknown
  lineTo(x: number, y: number): unknown
  bezierCurveTo(x1: number, y1: number, x2: number, y2: number, x: number, y: number): unknown
  quadraticCurveTo(x1: number, y1: number, x: number, y: number): unknown
  closePath(): unknown
}

const valueCounts: Record<string, number> = { M: 2, L: 2, T: 2, H: 1, V: 1, C: 6, S: 4, Q: 4, A: 7, Z: 0 }
const isDigit = (code: number) => code >= 48 && code <= 57
const isSign = (char: string | undefined) => char === '-' || char === '+'

class PathReader {
  private at = 0
  private readonly text: string
  constructor(text: string) {
    this.text = text
    this.skipSeparators()
  }
  get ended(): boolean {
    return this.at >= this.text.length
  }
  /** The command letter that comes next, or null before a number. */
  letter(): string | null {
    const char = this.text[this.at]!
    if (!/[a-z]/i.test(char)) return null
    this.at++
    this.skipSeparators()
    return char
  }
  /** NaN where no number stands. */
  number(): number {
    const start = this.at
    if (isSign(this.text[this.at])) this.at++
    this.skipDigits()
    if (this.text[this.at] === '.') {
      this.at++
      this.skipDigits()
    }
    const end = this.at
    if (end > start && /e/i.test(this.text[this.at] ?? '')) {
      this.at++
      if (isSign(this.text[this.at])) this.at++
      if (!this.skipDigits()) this.at = end
    }
    const value = this.at > start ? Number(this.text.slice(start, this.at)) : NaN
    this.skipSeparators()
    return value
  }
  /** Arc flags may stand without a gap: "11" is two of them. */
  flag(): number {
    const char = this.text[this.at]
    if (char !== '0' && char !== '1') return Math.sign(Math.abs(this.number()))
    this.at++
    this.skipSeparators()
    return Number(char)
  }
  private skipDigits(): boolean {
    const start = this.at
    while (isDigit(this.text.charCodeAt(this.at))) this.at++
    return this.at > start
  }
  private skipSeparators(): void {
    while (!this.ended && (this.text[this.at] === ',' || this.text.charCodeAt(this.at) <= 32)) this.at++
  }
}

/** Everything up to the first mistake. */
export function parseSvgPathData(pathData: string): PathCommand[] {
  const commands: PathCommand[] = []
  const reader = new PathReader(pathData)
  let type = ''
  while (!reader.ended) {
    const letter = reader.letter()
    if (letter) type = letter
    else if (!type || type === 'Z' || type === 'z') break
    else if (type === 'M') type = 'L'
    else if (type === 'm') type = 'l'
    const count = valueCounts[type.toUpperCase()]
    if (count === undefined) break
    const isArc = count === 7
    const values = Array.from({ length: count }, (_, index) =>
      isArc && (index === 3 || index === 4) ? reader.flag() : reader.number(),
    )
    if (!values.every(Number.isFinite)) break
    commands.push({ type, values })
  }
  return commands
}

/** Cubics of at most a quarter turn each: both control points and the end of each. */
export function arcToCubicSegments(
  x1: number,
  y1: number,
  radiusX: number,
  radiusY: number,
  rotationDeg: number,
  isLarge: boolean,
  isClockwise: boolean,
  x2: number,
  y2: number,
): number[][] {
  if (x1 === x2 && y1 === y2) return []
  let [rx, ry] = [Math.abs(radiusX), Math.abs(radiusY)]
  if (!rx || !ry) return [[x1, y1, x2, y2, x2, y2]]
  const phi = (rotationDeg * Math.PI) / 180
  const [cos, sin] = [Math.cos(phi), Math.sin(phi)]
  const [dx, dy] = [(x1 - x2) / 2, (y1 - y2) / 2]
  const [px, py] = [cos * dx + sin * dy, cos * dy - sin * dx]
  const reach = Math.sqrt((px / rx) ** 2 + (py / ry) ** 2)
  // Too small to get there: grown until they do.
  if (reach > 1) [rx, ry] = [rx * reach, ry * reach]
  const away = (rx * py) ** 2 + (ry * px) ** 2
  const factor = Math.sqrt(Math.max(0, ((rx * ry) ** 2 - away) / away)) * (isLarge === isClockwise ? -1 : 1)
  const [cx, cy] = [(factor * rx * py) / ry, (-factor * ry * px) / rx]
  const [centreX, centreY] = [cos * cx - sin * cy + (x1 + x2) / 2, sin * cx + cos * cy + (y1 + y2) / 2]
  const start = Math.atan2((py - cy) / ry, (px - cx) / rx)
  let sweep = Math.atan2((-py - cy) / ry, (-px - cx) / rx) - start
  if (!isClockwise && sweep > 0) sweep -= 2 * Math.PI
  if (isClockwise && sweep < 0) sweep += 2 * Math.PI
  const count = Math.max(1, Math.ceil(Math.abs(sweep) / (Math.PI / 2) - 1e-9))
  const step = sweep / count
  const pull = (4 / 3) * Math.tan(step / 4)
  const pointAt = (x: number, y: number) => [cos * rx * x - sin * ry * y, sin * rx * x + cos * ry * y] as const
  return Array.from({ length: count }, (_, index) => {
    const [a, b] = [start + index * step, start + (index + 1) * step]
    const first = pointAt(Math.cos(a) - pull * Math.sin(a), Math.sin(a) + pull * Math.cos(a))
    const second = pointAt(Math.cos(b) + pull * Math.sin(b), Math.sin(b) - pull * Math.cos(b))
    const end = pointAt(Math.cos(b), Math.sin(b))
    // The given end itself, so that closed figures meet without a seam.
    const to = index === count - 1 ? [x2, y2] : [end[0] + centreX, end[1] + centreY]
    return [first[0] + centreX, first[1] + centreY, second[0] + centreX, second[1] + centreY, ...to]
  })
}

class PathTracer {
  private x = 0
  private y = 0
  private startX = 0
  private startY = 0
  /** The control point that a smooth curve mirrors, and the kind of curve that left it. */
  private control: { kind: 'C' | 'Q'; x: number; y: number } | null = null
  private isClosed = false
  private readonly pen: PathPen
  constructor(pen: PathPen) {
    this.pen = pen
  }
  draw({ type, values }: PathCommand): void {
    const command = type.toUpperCase()
    const [ox, oy] = type === command ? [0, 0] : [this.x, this.y]
    if (command === 'Z') return this.close()
    if (command === 'M') return this.move(values[0]! + ox, values[1]! + oy)
    // Not every pen goes on from the corner that closed the last figure.
    if (this.isClosed) this.move(this.startX, this.startY)
    if (command === 'H') return this.line(values[0]! + ox, this.y)
    if (command === 'V') return this.line(this.x, values[0]! + oy)
    if (command === 'A') return this.arc(values, values[5]! + ox, values[6]! + oy)
    const points = values.map((value, index) => value + (index % 2 ? oy : ox))
    if (command === 'L') return this.line(points[0]!, points[1]!)
    if (command === 'C') return this.cubic(points)
    if (command === 'S') return this.cubic([...this.mirrored('C'), ...points])
    return this.quadratic(command === 'T' ? [...this.mirrored('Q'), ...points] : points)
  }
  private mirrored(kind: 'C' | 'Q'): [number, number] {
    const { control, x, y } = this
    return control?.kind === kind ? [2 * x - control.x, 2 * y - control.y] : [x, y]
  }
  private arrive(x: number, y: number, control: PathTracer['control'] = null): void {
    ;[this.x, this.y, this.control] = [x, y, control]
  }
  private move(x: number, y: number): void {
    this.pen.moveTo(x, y)
    ;[this.startX, this.startY, this.isClosed] = [x, y, false]
    this.arrive(x, y)
  }
  private line(x: number, y: number): void {
    this.pen.lineTo(x, y)
    this.arrive(x, y)
  }
  private cubic(points: number[]): void {
    const [x1, y1, x2, y2, x, y] = points as [number, number, number, number, number, number]
    this.pen.bezierCurveTo(x1, y1, x2, y2, x, y)
    this.arrive(x, y, { kind: 'C', x: x2, y: y2 })
  }
  private quadratic(points: number[]): void {
    const [x1, y1, x, y] = points as [number, number, number, number]
    this.pen.quadraticCurveTo(x1, y1, x, y)
    this.arrive(x, y, { kind: 'Q', x: x1, y: y1 })
  }
  private arc([rx, ry, rotation, isLarge, isClockwise]: number[], x: number, y: number): void {
    const parts = arcToCubicSegments(this.x, this.y, rx!, ry!, rotation!, isLarge === 1, isClockwise === 1, x, y)
    parts.forEach((part) => this.cubic(part))
    this.arrive(x, y)
  }
  private close(): void {
    this.pen.closePath()
    this.isClosed = true
    this.arrive(this.startX, this.startY)
  }
}

/** Draws a path, relative commands and arcs included; of a damaged one, the part before the damage. */
export function traceSvgPath(pen: PathPen, pathData: string): void {
  const tracer = new PathTracer(pen)
  for (const command of parseSvgPathData(pathData)) tracer.draw(command)
}

/** The path as absolute moves, lines, curves and closings only. */
export function readPath(pathData: string): GlyphPath {
  const path: GlyphPath = { cmds: [], crds: [] }
  const add = (command: string, ...numbers: number[]) => {
    path.cmds.push(command)
    path.crds.push(...numbers)
  }
  traceSvgPath(
    {
      moveTo: (...point) => add('M', ...point),
      lineTo: (...point) => add('L', ...point),
      bezierCurveTo: (...points) => add('C', ...points),
      quadraticCurveTo: (...points) => add('Q', ...points),
      closePath: () => add('Z'),
    },
    pathData,
  )
  return path
}
