import type { Layer } from '../../layers/layer.ts'
import { ambientMotionPresetTable, type AmbientMotionPreset, type LayerMotion } from '../ambientMotion.ts'

/** As fractions of a preset's own. */
export const motionRanges = { speed: { min: 0.1, max: 4, default: 1 }, intensity: { min: 0.1, max: 3, default: 1 } }

/** Words that turn round can't be read. */
export const motionPresetsFor = (type: Layer['type']): AmbientMotionPreset[] =>
  [...ambientMotionPresetTable.values()].filter(
    ({ name }) => type !== 'adjustment' && (type !== 'text' || name !== 'spin'),
  )

export const newMotionSeed = (): number => 1 + Math.floor(Math.random() * 999_999)
export const defaultMotionFor = (type: Layer['type']): LayerMotion => ({
  preset: type === 'text' ? 'drift' : 'push-in',
  seed: newMotionSeed(),
})

export const motionOf = ({ motion }: Layer): LayerMotion | undefined =>
  typeof (motion as LayerMotion | undefined)?.preset === 'string' ? (motion as LayerMotion) : undefined

/** Within the ranges, and without what is the default anyway. A speed of 0 is a motion that is parked. */
export function normalizeMotion({ speed = 1, intensity = 1, ...motion }: LayerMotion): LayerMotion {
  const within = (value: number, { min, max }: { min: number; max: number }) => Math.min(max, Math.max(min, value))
  return {
    ...motion,
    ...(speed !== 1 && { speed: speed && within(speed, motionRanges.speed) }),
    ...(intensity !== 1 && { intensity: within(intensity, motionRanges.intensity) }),
  }
}

/** What one of several chosen layers gets when the motion of `edited` is changed: the same, but never in step with it. */
export function motionForTarget(
  target: Layer,
  edited: Layer,
  motion: LayerMotion | undefined,
): LayerMotion | undefined {
  if (!motion || target.id === edited.id) return motion && normalizeMotion(motion)
  const own = motionOf(target)
  if (!motionPresetsFor(target.type).some(({ name }) => name === motion.preset)) return own
  const isShuffled = motion.seed !== motionOf(edited)?.seed
  return normalizeMotion({ ...motion, seed: isShuffled || own?.seed === undefined ? newMotionSeed() : own.seed })
}
