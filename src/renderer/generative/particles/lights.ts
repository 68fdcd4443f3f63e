import { frameSide } from './frames.ts'
import { frac, particleKind, poseOf, start, TAU, travel, wave, wrap, type Seeding } from './kind.ts'

const shining = { textureKey: 'soft', blend: 'add' } as const

function discOf({ draw, read }: Seeding, depth: number): [textureKey: string, diameter: number, alpha: number] {
  const isSharp = draw() < read.num('focus') && depth < 0.75
  const shape = read.choice('shape')
  const key = shape === 'hex' || (shape === 'mixed' && draw() < 0.5) ? 'bokehHex' : 'bokehCircle'
  if (depth > 0.78) return ['bokehSoft', 200 + 220 * draw(), 0.1 + 0.1 * draw()]
  if (isSharp) return [key, 26 + 60 * draw(), 0.45 + 0.35 * draw()]
  const [diameter, alpha] = [70 + 110 * draw(), 0.18 + 0.25 * draw()]
  return [draw() < 0.5 ? 'bokehSoft' : key, diameter, alpha]
}

export const bokeh = particleKind({
  liveParams: ['twinkle'],
  init(seeding) {
    const { draw, read, slot } = seeding
    const [place, depth] = [start(draw), draw()]
    const [textureKey, diameter, alpha] = discOf(seeding, depth)
    const [m, color] = [diameter * read.num('size'), draw()]
    const tint = color < 0.9 ? slot(color < 0.45 ? 2 : 3) : '#ffffff'
    const flow = { driftPx: read.num('drift') * 22 * (0.4 + depth), rise: read.num('rise') * (0.3 + depth) }
    const wander = { wx: 20 + 50 * draw(), wy: 15 + 40 * draw(), fw: 0.02 + 0.05 * draw(), tw: 0.1 + 0.4 * draw() }
    return {
      ...place,
      ...shining,
      ...flow,
      ...wander,
      depth,
      textureKey,
      tint,
      alpha: alpha * read.num('glow'),
      scale: m / 128,
      m,
    }
  },
  place(read, t) {
    const twinkle = read.num('twinkle')
    return (disc) => {
      const { x0, y0, driftPx, rise, wx, wy, fw, tw, phi, phi2, m } = disc
      const x = wrap(x0 * (1920 + 2 * m) + driftPx * t + wx * wave(fw, t, phi), m)
      const y = travel(frac(y0 + (wy * wave(fw, t, phi2) - 40 * rise * t) / (1080 + 2 * m)), m)
      return { ...poseOf(disc, x, y), alpha: Math.min(1, disc.alpha * (1 - twinkle * 0.4 * (1 + wave(tw, t, phi2)))) }
    }
  },
})

export const embers = particleKind({
  liveParams: ['wind', 'flicker'],
  init({ draw, read, slot }) {
    const [place, depth] = [start(draw), draw() ** 1.5]
    const rate = read.num('rise') * (0.5 + 0.7 * depth) * (0.8 + 0.4 * draw())
    const scale = ((20 + 44 * depth) * read.num('size')) / frameSide('soft')
    const flutter = { sf: 0.1 + 0.3 * draw(), ff: 1.5 + 3 * draw(), life: 0.55 + 0.45 * draw() }
    return {
      ...place,
      ...shining,
      ...flutter,
      depth,
      rate,
      scale,
      alpha: 0.7 + 0.3 * depth,
      tint: slot(1 + Math.floor(draw() * 3)),
      m: 40,
    }
  },
  place(read, t) {
    const [wind, flicker] = [read.num('wind'), read.num('flicker')]
    return (spark) => {
      const { x0, y0, rate, depth, sf, ff, life, phi, phi2, m } = spark
      const share = frac(y0 + rate * t)
      const x = wrap(2000 * x0 + share * (600 * wind * (0.4 + depth) + 70 * wave(sf, t, phi)), m)
      const glow = Math.max(0, 1 - (share / life) ** 2) * (1 - flicker * (0.5 + 0.5 * wave(ff, t, phi2)))
      return { ...poseOf(spark, x, travel(1 - share, m)), alpha: spark.alpha * glow }
    }
  },
})

export const lights = particleKind({
  liveParams: ['wander', 'pulse'],
  init({ draw, read, slot }) {
    const [place, depth] = [start(draw), draw()]
    const reach = { ax: 40 + 110 * draw(), ay: 30 + 80 * draw() }
    const pace = { fx: 0.01 + 0.04 * draw(), fy: 0.01 + 0.04 * draw(), pl: 0.08 + 0.25 * draw() }
    const scale = ((32 + 56 * depth ** 2) * read.num('size')) / frameSide('soft')
    return { ...place, ...shining, ...reach, ...pace, depth, scale, alpha: 1, tint: slot(draw() < 0.6 ? 3 : 2), m: 0 }
  },
  place(read, t) {
    const [wander, pulse] = [read.num('wander'), read.num('pulse')]
    return (light) => {
      const { x0, y0, ax, ay, fx, fy, pl, phi, phi2 } = light
      const x = 1920 * x0 + wander * ax * (wave(fx, t, phi) + 0.4 * wave(2.3 * fx, t, phi2))
      const y = 1080 * y0 + wander * ay * (wave(fy, t, phi2) + 0.4 * wave(1.7 * fy, t, phi + 0.25))
      return { ...poseOf(light, x, y), alpha: 1 - pulse + pulse * (0.5 + 0.5 * wave(pl, t, phi)) ** 3 }
    }
  },
})

export const starStreaks = particleKind({
  liveParams: ['streak'],
  init: ({ draw, read, slot }) => ({
    ...start(draw),
    ...shining,
    theta: draw() * TAU,
    rate: read.num('fly') * (0.6 + 0.8 * draw()),
    jit: 0.8 + 0.5 * draw(),
    scale: read.num('size') * (0.3 + 0.5 * draw()),
    alpha: 0.6 + 0.4 * draw(),
    tint: draw() < 0.8 ? '#ffffff' : slot(3),
    depth: 0,
    m: 0,
  }),
  place(read, t) {
    const streak = read.num('streak')
    return ({ y0, rate, jit, theta, scale, alpha }) => {
      const share = frac(y0 + rate * t)
      const [radius, near] = [(22 * jit) / (1.015 - share), share ** 2]
      const scaleX = scale * (0.05 + 0.45 * near)
      const [x, y] = [960 + radius * Math.cos(theta), 540 + radius * Math.sin(theta)]
      return {
        x,
        y,
        rotation: theta + Math.PI / 2,
        scaleX,
        scaleY: scaleX * (1 + 14 * streak * near),
        alpha: alpha * Math.min(1, 4 * near),
      }
    }
  },
})
