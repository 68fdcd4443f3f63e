import { createSeededRandom } from '../../../fills/repeaterLayout.ts'

type Pen = OffscreenCanvasRenderingContext2D
type Point = readonly [x: number, y: number]

/** One picture of the atlas. White takes a particle's tint. */
export interface AtlasEntry {
  w: number
  h: number
  draw(pen: Pen): void
}

const TAU = 2 * Math.PI
const white = (opacity: number) => `rgba(255, 255, 255, ${opacity})`
const polar = (radius: number, angle: number): Point => [radius * Math.cos(angle), radius * Math.sin(angle)]
const around = (count: number, pointAt: (angle: number, index: number) => Point) =>
  Array.from({ length: count }, (_, index) => pointAt((TAU * index) / count, index))

function through(points: readonly Point[], isClosed = true): Path2D {
  const path = new Path2D()
  for (const [x, y] of points) path.lineTo(x, y)
  if (isClosed) path.closePath()
  return path
}
function stroke(pen: Pen, lineWidth: number, path: Path2D | string): void {
  pen.lineWidth = lineWidth
  pen.stroke(new Path2D(path))
}
const line = (pen: Pen, width: number, ...points: Point[]) => stroke(pen, width, through(points, false))

function withStops(gradient: CanvasGradient, opacities: Record<number, number>): CanvasGradient {
  for (const [offset, opacity] of Object.entries(opacities)) gradient.addColorStop(Number(offset), white(opacity))
  return gradient
}

const centred = (side: number, draw: AtlasEntry['draw']): AtlasEntry => ({
  w: side,
  h: side,
  draw(pen) {
    pen.translate(side / 2, side / 2)
    draw(pen)
  },
})

const glowing = (side: number, opacities: Record<number, number>) =>
  centred(side, (pen) => {
    pen.fillStyle = withStops(pen.createRadialGradient(0, 0, 0, 0, 0, side / 2 - 1), opacities)
    pen.fillRect(-side / 2, -side / 2, side, side)
  })

const hexagon = (radius: number, turn = 0) => through(around(6, (angle) => polar(radius, angle + turn)))

const crystal = (seed: number) =>
  centred(96, (pen) => {
    const random = createSeededRandom(seed)
    const places = [0.3 + 0.15 * random(), 0.55 + 0.15 * random(), 0.78 + 0.1 * random()]
    const branches = places.map((place, k) => [40 * place, 40 * (0.35 - 0.08 * k) * (0.7 + 0.6 * random())] as const)
    Object.assign(pen, { lineCap: 'round', shadowColor: white(0.9), shadowBlur: 5 })
    for (let arm = 0; arm < 6; arm++) {
      line(pen, 3.2, [0, 0], [40, 0])
      for (const [place, length] of branches) {
        const [x, y] = polar(length, TAU / 6)
        line(pen, 2.2, [place + x, y], [place, 0], [place + x, -y])
      }
      pen.rotate(TAU / 6)
    }
    pen.fill(hexagon(7))
  })

const leafOutlines = {
  maple: () =>
    through(
      around(200, (turn) => {
        const angle = turn - Math.PI / 2
        const radius =
          50 * (0.5 + 0.5 * Math.abs(Math.cos(2.5 * turn)) ** 0.55) * (1 - 0.25 * Math.max(0, Math.sin(angle)))
        return [radius * Math.cos(angle), 0.95 * radius * Math.sin(angle) - 4]
      }),
    ),
  oak: () =>
    through(
      around(200, (angle) => {
        const lobe = 1 + 0.16 * Math.sin(9 * angle)
        return [26 * Math.cos(angle) * lobe, 52 * Math.sin(angle) * lobe]
      }),
    ),
  almond: () => new Path2D('M0 -54 C34 -30 30 30 0 54 C-30 30 -34 -30 0 -54'),
}

function shade(pen: Pen, [from, to]: readonly [string, string], outline: Path2D): void {
  const gradient = pen.createLinearGradient(-40, -50, 40, 50)
  gradient.addColorStop(0, from)
  gradient.addColorStop(1, to)
  pen.fillStyle = gradient
  pen.fill(outline)
}

const plain = ['#ffffff', '#cfcfcf'] as const

const leaf = (shape: keyof typeof leafOutlines, colors: readonly [string, string] = plain) =>
  centred(128, (pen) => {
    shade(pen, colors, leafOutlines[shape]())
    pen.strokeStyle = 'rgba(92, 48, 16, 0.45)'
    line(pen, 2, [0, -46], [0, 60])
    if (shape === 'maple')
      for (const angle of [-0.9, -0.35, 0.35, 0.9])
        line(pen, 1.3, [0, 8], [42 * Math.sin(angle), 8 - 42 * Math.cos(angle)])
    else for (let y = -36; y <= 36; y += 12) line(pen, 1.3, [-18, y - 4], [0, y + 8], [18, y - 4])
  })

const petal = (reach: number, colors: readonly [string, string] = plain) =>
  centred(64, (pen) =>
    shade(pen, colors, new Path2D(`M0 29 C${reach} 6 ${reach} -34 0 -23 C-${reach} -34 -${reach} 6 0 29`)),
  )

const star = (points: number, inner: number) =>
  centred(64, (pen) => {
    Object.assign(pen, { shadowColor: white(0.8), shadowBlur: 5 })
    pen.fill(through(around(2 * points, (angle, index) => polar(index % 2 ? inner : 26, angle - Math.PI / 2))))
  })

const feather = centred(128, (pen) => {
  pen.strokeStyle = white(0.85)
  for (let y = -54; y <= 40; y += 2.2) {
    const along = (y + 56) / 100
    const reach = 24 * Math.max(0, Math.sin(Math.PI * Math.min(1, 1.05 * along))) ** 0.7
    const from = `M${5 * Math.sin(2.4 * along)} ${y}`
    stroke(pen, 1.1, `${from} q${0.6 * reach} -4 ${reach} -10 ${from} q${-0.6 * reach} -4 ${-0.95 * reach} -9`)
  }
  pen.strokeStyle = white(1)
  stroke(pen, 2.2, 'M0 58 Q6 0 1 -56')
})

const bokehHex = centred(128, (pen) => {
  pen.fillStyle = withStops(pen.createRadialGradient(0, 0, 0, 0, 0, 58), { 0: 0.3, 0.7: 0.38, 1: 0.5 })
  pen.fill(hexagon(56, TAU / 12))
  Object.assign(pen, { strokeStyle: white(0.8), lineJoin: 'round', shadowColor: white(0.8), shadowBlur: 5 })
  stroke(pen, 3, hexagon(55, TAU / 12))
})

const streak: AtlasEntry = {
  w: 4,
  h: 80,
  draw(pen) {
    pen.fillStyle = withStops(pen.createLinearGradient(0, 0, 0, 80), { 0: 0, 0.8: 1, 1: 0 })
    pen.fillRect(1, 0, 2, 80)
  },
}

const slip = (w: number, h: number): AtlasEntry => ({ w, h, draw: (pen) => pen.fillRect(0, 0, w, h) })
const ribbon = Array.from({ length: 21 }, (_, step): Point => [7 + 4 * Math.sin(0.7 * (step + 1)), 2 * (step + 1)])

export const particleFrames: Record<string, AtlasEntry> = {
  flake: glowing(32, { 0: 1, 0.5: 0.9, 1: 0 }),
  flakeSoft: glowing(64, { 0: 0.8, 0.5: 0.45, 1: 0 }),
  soft: glowing(64, { 0: 1, 0.18: 0.9, 0.4: 0.25, 1: 0 }),
  bokehCircle: glowing(128, { 0: 0.35, 0.75: 0.45, 0.88: 0.75, 0.96: 0 }),
  bokehSoft: glowing(128, { 0: 0.8, 0.55: 0.55, 1: 0 }),
  bokehHex,
  crystal0: crystal(11),
  crystal1: crystal(23),
  crystal2: crystal(47),
  maple: leaf('maple', ['#f07a24', '#b3261a']),
  oak: leaf('oak', ['#d9a033', '#8a5219']),
  almond: leaf('almond', ['#f2c53d', '#d1621c']),
  maplePlain: leaf('maple'),
  oakPlain: leaf('oak'),
  almondPlain: leaf('almond'),
  petal: petal(32, ['#fff0f4', '#ff8fb0']),
  petalNarrow: petal(22, ['#ffdbe6', '#f06b98']),
  petalPlain: petal(32),
  petalNarrowPlain: petal(22),
  heart: centred(96, (pen) => pen.fill(new Path2D('M0 42 C-76 -8 -28 -64 0 -22 C28 -64 76 -8 0 42'))),
  star: star(5, 11),
  sparkle: star(4, 6),
  feather,
  streak,
  'confetti-0': slip(12, 26),
  'confetti-1': slip(16, 16),
  'confetti-2': centred(16, (pen) => pen.fill(through(around(32, (angle) => polar(7.5, angle))))),
  'confetti-3': { w: 14, h: 44, draw: (pen) => line(pen, 4, ...ribbon) },
}

export function frameSide(key: string): number {
  const { w, h } = particleFrames[key]!
  return Math.max(w, h)
}
