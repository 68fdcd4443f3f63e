import type { StoredMotion } from '../../hooks/editorStore/consoleRecords.ts'
import type { ResolvedTextBuild, ResolvedTransition } from '../../motion/resolved.ts'

interface TransitionSources {
  variant?: { transition?: { type?: string; direction?: string; durationMs?: number; duration?: number } | null } | null
  presentationDefault?: StoredMotion | null | undefined
  globalDefault?: StoredMotion | null | undefined
  keepLiveVideoPlaying?: boolean
}
/** The first that is set: the slide's own, the presentation's, the console's. */
export function resolveSlideTransition(sources: TransitionSources): ResolvedTransition {
  const stored: NonNullable<TransitionSources['variant']>['transition'] =
    sources.variant?.transition ?? sources.presentationDefault ?? sources.globalDefault
  const keeps = sources.keepLiveVideoPlaying ? ({ keepLiveVideoPlaying: true } as const) : {}
  if (!stored?.type || stored.type === 'cut' || stored.type === 'none')
    return { preset: 'cut', durationMs: 0, ...keeps }
  const preset = stored.type === 'push' ? `push-${stored.direction ?? 'left'}` : stored.type
  return { preset, durationMs: stored.durationMs ?? stored.duration ?? 500, ...keeps }
}

const noTextBuild: ResolvedTextBuild = {
  preset: 'none',
  known: true,
  durationMs: 0,
  staggerMs: 0,
  granularity: 'block',
  easing: 'linear',
  holdMs: 0,
  outDurationMs: 0,
  riseEm: 0,
  masked: false,
  params: {},
  characteristics: { granularity: 'block' },
}
/** Words come all at once until text builds play on outputs. */
export const resolveTextBuild = (_sources: object): ResolvedTextBuild => noTextBuild
