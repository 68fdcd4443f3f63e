import type { ParamReader } from '../paramReader.ts'

/** All kinds move in this frame, which is laid over the fill. */
export const DESIGN_FRAME = { width: 1920, height: 1080 }
export const TAU = 2 * Math.PI

export interface Particle {
  x0: number
  y0: number
  phi: number
  phi2: number
  /** 0 is far, 1 near and drawn on top. */
  depth: number
  textureKey: string
  tint: string
  alpha: number
  scale: number
  /** How far it travels outside the frame before it comes in again on the other side. */
  m: number
  blend?: 'add'
}
export interface ParticlePose {
  x: number
  y: number
  rotation: number
  scaleX: number
  scaleY: number
  alpha: number
}
export interface Seeding {
  /** The order of the draws is part of a kind: stored seeds must keep their fields. */
  draw: () => number
  read: ParamReader
  /** One of the fill's tints, for 1 to 3; white where it has none. */
  slot: (k: number) => string
}
export interface ParticleKind<Seed extends Particle = Particle> {
  /** Read with every frame; a change of any other parameter seeds the field anew. */
  liveParams: readonly string[]
  init(seeding: Seeding): Seed
  /** Answers where each particle is at that time. */
  place(read: ParamReader, t: number): (particle: Seed) => ParticlePose
}

export const frac = (value: number) => value - Math.floor(value)
export const wrap = (x: number, m: number) => frac((x + m) / (1920 + 2 * m)) * (1920 + 2 * m) - m
export const travel = (share: number, m: number) => -m + share * (1080 + 2 * m)
export const wave = (frequency: number, t: number, phase: number) => Math.sin(TAU * (frequency * t + phase))
export const start = (draw: Seeding['draw']) => ({ x0: draw(), y0: draw(), phi: draw(), phi2: draw() })
export const pick = <Item>(items: readonly Item[], draw: Seeding['draw']) => items[Math.floor(draw() * items.length)]!

/** Upright, and as it was seeded. */
export const poseOf = ({ scale, alpha }: Particle, x: number, y: number): ParticlePose => ({
  x,
  y,
  rotation: 0,
  scaleX: scale,
  scaleY: scale,
  alpha,
})

/** Lets a kind's `place` know the fields that its `init` gives. */
export const particleKind = <Seed extends Particle>(kind: ParticleKind<Seed>) => kind as unknown as ParticleKind
