import { frameSide } from './frames.ts'
import { frac, particleKind, poseOf, start, TAU, travel, wave, wrap } from './kind.ts'

export const snow = particleKind({
  liveParams: ['wind', 'gust', 'sway'],
  init({ draw, read, slot }) {
    const [style, place, depth] = [read.choice('style'), start(draw), draw() ** 1.25]
    const isFlurry = style === 'flurries'
    const rate = read.num('fall') * (0.35 + 0.95 * depth) * (0.85 + 0.3 * draw()) * (isFlurry ? 1.3 : 1)
    const sway = { f1: 0.12 + 0.3 * draw(), f2: 0.5 + 0.9 * draw(), a1: 18 + 45 * depth, a2: 3 + 9 * depth }
    const isBlurred = depth > 1 - 0.25 * read.num('dof')
    const isCrystal = style === 'crystals' && !isBlurred && depth > 0.3
    const textureKey = isCrystal ? `crystal${Math.floor(draw() * 3)}` : isBlurred ? 'flakeSoft' : 'flake'
    const spin = isCrystal ? (draw() - 0.5) * 0.8 : 0
    const size =
      (isFlurry ? 2 + 9 * depth : 3 + 19 * depth) * read.num('size') * (isCrystal ? 1.7 : isBlurred ? 2.6 : 1)
    const alpha = read.num('opacity') * (0.28 + 0.72 * depth) * (isBlurred ? 0.55 : 1)
    const scale = size / frameSide(textureKey)
    return { ...place, ...sway, depth, rate, textureKey, spin, alpha, scale, tint: slot(3), rot0: draw() * TAU, m: 40 }
  },
  place(read, t) {
    const [wind, sway] = [read.num('wind'), read.num('sway')]
    const gust = read.num('gust') * 140 * Math.sin(0.21 * t + 2 * Math.sin(0.07 * t))
    return (flake) => {
      const { x0, y0, depth, rate, a1, a2, f1, f2, phi, phi2, spin, rot0, m } = flake
      const swing = a1 * wave(f1, t, phi) + a2 * wave(f2, t, phi2)
      const x = wrap(1920 * x0 + wind * 80 * (0.3 + depth) * t + gust * depth + sway * swing, m)
      return { ...poseOf(flake, x, travel(frac(y0 + rate * t), m)), rotation: spin && rot0 + spin * t }
    }
  },
})

export const rain = particleKind({
  liveParams: ['wind', 'length'],
  init({ draw, read, slot }) {
    const [place, depth] = [start(draw), 0.25 + 0.75 * draw() ** 1.4]
    const rate = read.num('fall') * (0.5 + 0.5 * depth) * (0.9 + 0.2 * draw())
    const alpha = read.num('opacity') * (0.25 + 0.75 * depth)
    return { ...place, depth, rate, scale: 0.5 + 0.9 * depth, alpha, tint: slot(3), textureKey: 'streak', m: 120 }
  },
  place(read, t) {
    const [rotation, length] = [0.45 * read.num('wind'), read.num('length')]
    return ({ x0, y0, rate, scale, alpha, m }) => {
      const share = frac(y0 + rate * t)
      const x = wrap(1920 * x0 - Math.tan(rotation) * 1320 * share, m)
      return { x, y: travel(share, m), rotation, scaleX: scale, scaleY: scale * length, alpha }
    }
  },
})
