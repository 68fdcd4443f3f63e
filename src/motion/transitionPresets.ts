import type { EasingName } from './easings.ts'

export interface TransitionPreset {
  name: string
  label: string
  durationMs: number
  outEasing: EasingName
  inEasing: EasingName
  /** By which share of the stage the old picture leaves and the new slide arrives. */
  push?: { dx: number; dy: number }
  /** The old picture shrinks and darkens below the new slide; `travel` is its share of the push. */
  recede?: { scale: number; dim: number; travel: number }
  /** All goes to black, and the new slide comes out of it. */
  isThroughBlack?: true
  /** The new slide goes on zooming slowly afterwards. */
  continueMotion?: true
}

const mixes = { outEasing: 'linear', inEasing: 'linear' } as const
const moves = { durationMs: 500, outEasing: 'easeOutCubic', inEasing: 'easeOutCubic' } as const
const push = (side: string, dx: number, dy: number): TransitionPreset => ({
  ...moves,
  name: `push-${side}`,
  label: `Push ${side}`,
  push: { dx, dy },
})

const presets: TransitionPreset[] = [
  { ...mixes, name: 'cut', label: 'Cut', durationMs: 0 },
  // Unequal easings would dim the middle of the change.
  { ...mixes, name: 'dissolve', label: 'Dissolve', durationMs: 500 },
  { ...mixes, name: 'fade-black', label: 'Fade to Black', durationMs: 1000, isThroughBlack: true },
  push('left', -1, 0),
  push('right', 1, 0),
  push('up', 0, -1),
  push('down', 0, 1),
  {
    ...moves,
    name: 'swipe',
    label: 'Swipe',
    push: { dx: -1, dy: 0 },
    recede: { scale: 0.92, dim: 0.5, travel: 0.25 },
  },
  { ...mixes, name: 'zoom-cross', label: 'Zoom', durationMs: 800, continueMotion: true },
]
export const transitionPresetTable: ReadonlyMap<string, TransitionPreset> = new Map(
  presets.map((preset) => [preset.name, preset]),
)

/** Names that older records store. */
const aliases: Record<string, string> = { none: 'cut', fade: 'dissolve', crossfade: 'dissolve' }

/** A stored type, with its direction where it has one. A change that this version doesn't know still is one: it dissolves. */
export function findTransitionPreset(type: string, direction?: string): TransitionPreset {
  const name = type === 'push' ? `push-${direction ?? 'left'}` : (aliases[type] ?? type)
  return transitionPresetTable.get(name) ?? transitionPresetTable.get('dissolve')!
}

export interface AmbientPreset {
  scalePerSecond: number
  maxScale: number
}
export const ambientPresetTable: Readonly<Record<string, AmbientPreset>> = {
  'forward-zoom': { scalePerSecond: 0.01, maxScale: 1.15 },
}
