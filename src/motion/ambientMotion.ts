import { easingOf, type EasingName } from './easings.ts'

/** How a layer moves for as long as it is up, as it is stored. */
export interface LayerMotion {
  preset: string
  speed?: number
  intensity?: number
  seed?: number
}
export interface AmbientMotionPreset {
  name: string
  label: string
  /** "hold" eases once into its end, "linear-once" turns evenly, "loop" swings to and fro. */
  loop: 'hold' | 'linear-once' | 'loop'
  channel: 'drift' | 'rotate' | 'opacity'
  /** A share of the size, degrees, a share of the opacity, or pixels, as the channel needs. */
  amplitude: number
  durationMs: number
  easing: EasingName
}
export interface MotionBounds {
  width: number
  height: number
  /** How far the layer may travel before an edge of its picture shows. */
  slackX?: number
  slackY?: number
}
export interface MotionPose {
  dx: number
  dy: number
  scale: number
  rotationDeg: number
  opacity: number
}

const presets: AmbientMotionPreset[] = [
  {
    name: 'push-in',
    label: 'Slow push-in',
    loop: 'hold',
    channel: 'drift',
    amplitude: 0.08,
    durationMs: 20_000,
    easing: 'easeInOutSine',
  },
  {
    name: 'drift',
    label: 'Drift',
    loop: 'loop',
    channel: 'drift',
    amplitude: 16,
    durationMs: 16_000,
    easing: 'linear',
  },
  { name: 'sway', label: 'Sway', loop: 'loop', channel: 'rotate', amplitude: 2, durationMs: 9000, easing: 'linear' },
  {
    name: 'spin',
    label: 'Spin',
    loop: 'linear-once',
    channel: 'rotate',
    amplitude: 360,
    durationMs: 24_000,
    easing: 'linear',
  },
  {
    name: 'pulse',
    label: 'Pulse',
    loop: 'loop',
    channel: 'opacity',
    amplitude: 0.35,
    durationMs: 4000,
    easing: 'linear',
  },
]
export const ambientMotionPresetTable: ReadonlyMap<string, AmbientMotionPreset> = new Map(
  presets.map((preset) => [preset.name, preset]),
)

/** Sideways travel of a push-in, as a share of its growth: enough to feel like a camera. */
const HOLD_TRAVEL_PX = 60
const rest: MotionPose = Object.freeze({ dx: 0, dy: 0, scale: 1, rotationDeg: 0, opacity: 1 })

/** Two layers with the same motion must not move as one. */
function scatter(seed = 0) {
  const part = (salt: number) => {
    const value = Math.sin((seed + 1) * salt) * 43_758.5453
    return value - Math.floor(value)
  }
  const angle = part(78.233) * 2 * Math.PI
  return { phase: seed ? part(12.9898) : 0, x: Math.cos(angle), y: Math.sin(angle) }
}

const positive = (value: number | undefined, otherwise: number) =>
  value !== undefined && Number.isFinite(value) ? Math.max(0, value) : otherwise
const wrap = (cycle: number) => cycle - Math.floor(cycle)

/** It has a beginning, which somebody must see, and an end. */
export const isOneShotMotion = (motion: unknown): boolean =>
  ambientMotionPresetTable.get((motion as Partial<LayerMotion> | undefined)?.preset ?? '')?.loop === 'hold'

/** The size at which a box that is turned still covers what it covered before. */
function coverWhenTurned({ width, height }: MotionBounds, degrees: number): number {
  const [sin, cos] = [Math.abs(Math.sin((degrees * Math.PI) / 180)), Math.abs(Math.cos((degrees * Math.PI) / 180))]
  return cos + sin * Math.max(width / height, height / width)
}

/** A layer at a moment of its motion, from where it rests. What this version doesn't know stands still. */
export function evaluateLayerMotion(motion: unknown, elapsedMs: number, bounds?: MotionBounds): MotionPose {
  const { preset: name, speed, intensity, seed } = (motion ?? {}) as Partial<LayerMotion>
  const preset = ambientMotionPresetTable.get(name ?? '')
  const rate = positive(speed, 1)
  const amplitude = (preset?.amplitude ?? 0) * positive(intensity, 1)
  if (!preset || !amplitude || !rate || !Number.isFinite(elapsedMs)) return rest
  const ease = easingOf(preset.easing)
  const cycle = (elapsedMs * rate) / Math.max(1, preset.durationMs)
  const { phase, x, y } = scatter(seed)
  if (preset.loop === 'hold') {
    const progress = ease(cycle)
    const travel = amplitude * HOLD_TRAVEL_PX * progress
    return { ...rest, dx: x * travel, dy: y * travel, scale: 1 + amplitude * progress }
  }
  // Cut to one cycle it would jump back, unless that is a full turn.
  if (preset.loop === 'linear-once') return { ...rest, rotationDeg: amplitude * (cycle + phase) }
  const turn = wrap(cycle + phase)
  if (preset.channel === 'opacity')
    return { ...rest, opacity: 1 - (amplitude * (1 - Math.cos(2 * Math.PI * turn))) / 2 }
  const wave = Math.sin(2 * Math.PI * turn)
  const swing = Math.sign(wave) * ease(Math.abs(wave))
  const box = bounds && bounds.width > 0 && bounds.height > 0 ? bounds : null
  if (preset.channel === 'rotate')
    return { ...rest, rotationDeg: amplitude * swing, scale: box ? coverWhenTurned(box, amplitude) : 1 }
  return drift({ x, y }, amplitude, amplitude / preset.amplitude, swing, box)
}

/** Inside its box a picture grows by as much as it travels, less what it has to spare: no edge may show. */
function drift(
  direction: { x: number; y: number },
  amplitude: number,
  ratio: number,
  swing: number,
  box: MotionBounds | null,
): MotionPose {
  if (!box) return { ...rest, dx: direction.x * amplitude * swing, dy: direction.y * amplitude * swing }
  const { width, height, slackX = 0, slackY = 0 } = box
  const travel = (slack: number) => Math.max(amplitude, Math.min(slack, slack * ratio))
  const [travelX, travelY] = [travel(slackX), travel(slackY)]
  const cover = (reach: number, slack: number, side: number) => 1 + (2 * Math.max(0, reach - slack)) / side
  return {
    ...rest,
    dx: direction.x * travelX * swing,
    dy: direction.y * travelY * swing,
    scale: Math.max(cover(travelX, slackX, width), cover(travelY, slackY, height)),
  }
}
