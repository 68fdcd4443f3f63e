import { frameSide } from './frames.ts'
import {
  frac,
  particleKind,
  pick,
  poseOf,
  start,
  TAU,
  travel,
  wave,
  wrap,
  type ParticlePose,
  type Seeding,
} from './kind.ts'

const WHITE = '#ffffff'
const confettiColors = ['#ff4d6d', '#ffd23f', '#3bceac', '#4d9eff', '#b06bff', '#ff8c42']

/** Its picture, its colour, its size and how far it swings. */
function objectOf({ draw, read, slot }: Seeding): [textureKey: string, tint: string, base: number, swayA: number] {
  const isTinted = read.choice('colors') === 'palette'
  const anyTint = () => slot(1 + Math.floor(draw() * 3))
  const tone = isTinted ? 'Plain' : ''
  switch (read.choice('set')) {
    case 'leaves':
      return [pick(['maple', 'oak', 'almond'], draw) + tone, isTinted ? anyTint() : WHITE, 88, 110]
    case 'petals':
      return [pick(['petal', 'petalNarrow'], draw) + tone, isTinted ? anyTint() : WHITE, 46, 80]
    case 'hearts':
      return ['heart', isTinted ? anyTint() : pick(['#e8254f', '#ff5c85', '#ff94ad', '#b81445'], draw), 62, 45]
    case 'stars':
      return [
        pick(['star', 'sparkle'], draw),
        isTinted ? slot(draw() < 0.6 ? 3 : 2) : pick(['#fff3c4', '#ffd966', WHITE], draw),
        48,
        25,
      ]
    case 'feathers':
      return ['feather', isTinted ? slot(3) : WHITE, 110, 150]
    default: {
      const key = `confetti-${Math.floor(draw() * 4)}`
      return [
        key,
        pick(isTinted ? [slot(2), slot(3), WHITE, slot(1)] : confettiColors, draw),
        key === 'confetti-3' ? 38 : 24,
        45,
      ]
    }
  }
}

function init(seeding: Seeding) {
  const { draw, read } = seeding
  const [set, tumble, variety, size] = [read.choice('set'), read.num('tumble'), read.num('variety'), read.num('size')]
  const [place, depth] = [start(draw), 0.3 + 0.7 * draw()]
  const motion = {
    rate: read.num('fall') * (0.45 + 0.55 * depth) * (0.8 + 0.4 * draw()),
    sf: 0.08 + 0.14 * draw(),
    ff: (0.15 + 0.45 * draw()) * (0.3 + tumble),
    spin: (2 * draw() - 1) * tumble * 2.2,
    rot0: draw() * TAU,
    tw: 0.3 + 1.2 * draw(),
  }
  const own = 1 - 0.5 * variety + variety * draw()
  const [textureKey, tint, base, swayA] = objectOf(seeding)
  if (set === 'confetti') motion.ff = 0.7 + 1.6 * draw() * (0.3 + tumble)
  const scale = (base * size * own * (0.6 + 0.4 * depth)) / frameSide(textureKey)
  const alpha = set === 'feathers' ? 0.85 : 0.72 + 0.28 * depth
  const blend = set === 'stars' ? ('add' as const) : undefined
  return { ...place, ...motion, set, tumble, depth, textureKey, tint, swayA, scale, alpha, blend, m: 2 * base * size }
}

/** A scale below 0 mirrors the picture: leaves and confetti turn over. */
function turnOf(object: ReturnType<typeof init>, t: number): Partial<ParticlePose> {
  const { set, sf, ff, tw, phi, phi2, rot0, spin, scale, alpha, tumble } = object
  if (set === 'hearts') {
    const beat = scale * (1 + 0.06 * Math.sin(6.3 * t + TAU * phi))
    return { rotation: 0.25 * wave(sf, t, phi2), scaleX: beat, scaleY: beat }
  }
  if (set === 'stars') return { rotation: rot0 + 0.2 * spin * t, alpha: alpha * (0.55 + 0.45 * wave(tw, t, phi)) }
  if (set === 'feathers') return { rotation: 0.75 * tumble * wave(sf, t, phi + 0.25) + 0.2 * Math.sin(0.3 * t + rot0) }
  const flipped = scale * wave(ff, t, phi2 + 0.25)
  if (set === 'confetti') return { rotation: rot0 + spin * t, scaleY: flipped }
  return { rotation: rot0 + 0.5 * spin * t + 0.35 * wave(sf, t, phi), scaleX: flipped }
}

export const falling = particleKind({
  liveParams: ['wind', 'sway', 'dir'],
  init,
  place(read, t) {
    const [wind, sway, rises] = [read.num('wind'), read.num('sway'), read.choice('dir') === 'up']
    return (object) => {
      const { x0, y0, rate, depth, swayA, sf, phi, m } = object
      const share = frac(y0 + rate * t)
      const x = wrap(1920 * x0 + wind * 70 * (0.3 + depth) * t + sway * swayA * depth * wave(sf, t, phi), m)
      return { ...poseOf(object, x, travel(rises ? 1 - share : share, m)), ...turnOf(object, t) }
    }
  },
})
