import type { ResolvedTransition } from './resolved.ts'
import { findTransitionPreset } from './transitionPresets.ts'

/** As slides, presentations and the console store it; `duration` is the older name. */
export interface TransitionRecord {
  type?: string
  direction?: string
  durationMs?: number
  duration?: number
  params?: Record<string, unknown>
}
interface TransitionSources {
  variant?: { transition?: TransitionRecord | null } | null
  presentationDefault?: TransitionRecord | null
  globalDefault?: TransitionRecord | null
  keepLiveVideoPlaying?: boolean
}

export const numberOr = <T>(value: unknown, otherwise: T): number | T =>
  typeof value === 'number' && Number.isFinite(value) ? value : otherwise

/** The first that is set: the slide's own, the presentation's, the console's. Without any it is a cut. */
export function resolveSlideTransition(sources: TransitionSources): ResolvedTransition {
  const { variant, presentationDefault, globalDefault } = sources
  const keeps = sources.keepLiveVideoPlaying ? ({ keepLiveVideoPlaying: true } as const) : {}
  const stored = variant?.transition ?? presentationDefault ?? globalDefault
  if (!stored?.type) return { preset: 'cut', durationMs: 0, ...keeps }
  const preset = findTransitionPreset(stored.type, stored.direction)
  const { params } = stored
  const chosen = numberOr(stored.durationMs ?? stored.duration ?? params?.['durationMs'], preset.durationMs)
  return {
    preset: preset.name,
    durationMs: preset.name === 'cut' ? 0 : chosen > 0 ? chosen : preset.durationMs,
    ...(preset.continueMotion && { ambient: 'forward-zoom' }),
    ...(params && { params }),
    ...keeps,
  }
}
