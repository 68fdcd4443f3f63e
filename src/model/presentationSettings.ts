import type { PresentationSettings } from './records.ts'

export interface NormalizedSettings extends PresentationSettings {
  mode: 'normal' | 'loop' | 'trivia'
  autoAdvance: { enabled: boolean; intervalMs: number }
  loopAtEnd: boolean
  trivia?: TriviaSettings
}

export const defaultPresentationSettings = (): NormalizedSettings => ({
  mode: 'normal',
  autoAdvance: { enabled: false, intervalMs: 8000 },
  loopAtEnd: false,
})

const triviaDefaults = {
  autoLeaderboard: true,
  defaultQuestionMs: 15_000,
  scoring: 'linear',
  basePoints: 1000,
  revealDwellMs: 4000,
  shuffleQuestions: false,
  allowLateJoin: true,
  tieBreak: 'cumulativeSpeed',
  countdownSeconds: 3,
  autoAdvanceGame: true,
}
export type TriviaSettings = typeof triviaDefaults
export const withTriviaDefaults = (given?: Partial<TriviaSettings> | null): TriviaSettings => ({
  ...triviaDefaults,
  ...given,
})

const copiedWhenSet = ['defaultTransition', 'defaultTextBuild', 'defaultThemeId', 'stageTemplateRef', 'attendeeBrowse']

/** How a presentation is played, from settings of any version. */
export function normalizePresentationSettings(stored?: PresentationSettings | null): NormalizedSettings {
  const given = stored ?? {}
  const mode = given.mode ?? (given['loop'] === true ? 'loop' : 'normal')
  const { backgroundEnabled, layers, trivia } = given as Record<string, object | undefined>
  return {
    mode,
    autoAdvance: { ...defaultPresentationSettings().autoAdvance, ...given.autoAdvance },
    loopAtEnd: given.loopAtEnd ?? mode === 'loop',
    ...Object.fromEntries(copiedWhenSet.filter((name) => given[name]).map((name) => [name, given[name]])),
    ...(given['keepLiveVideoPlaying'] === true && { keepLiveVideoPlaying: true }),
    ...(backgroundEnabled !== undefined && { backgroundEnabled }),
    ...(layers && Object.keys(layers).length > 0 && { layers }),
    ...(mode === 'trivia' && { trivia: withTriviaDefaults(trivia) }),
  }
}

/** What a file keeps. Until a person says whether the first slide follows the last, that goes on following the mode. */
export function patchPresentationSettings(
  stored: PresentationSettings | undefined,
  patch: Partial<PresentationSettings>,
): PresentationSettings {
  const patched = { ...stored, ...patch }
  const { loopAtEnd: _byMode, ...settings } = normalizePresentationSettings(patched)
  return patched.loopAtEnd === undefined ? settings : { ...settings, loopAtEnd: patched.loopAtEnd }
}

/** The change that lets a presentation advance by itself, at this pace, or no longer. */
export function advanceByItself(
  { mode, loopAtEnd }: NormalizedSettings,
  enabled: boolean,
  intervalMs: number,
): Partial<PresentationSettings> {
  const autoAdvance = { enabled, intervalMs }
  const played = enabled ? 'loop' : 'normal'
  if (mode === 'trivia' || mode === played) return { autoAdvance }
  return { autoAdvance, mode: played, ...(enabled && !loopAtEnd && { loopAtEnd: undefined }) }
}

/** How far attendees may browse on their phones: "off", "all", or what else the settings hold. */
export function resolveAttendeeBrowseMode({ mode, autoAdvance, attendeeBrowse }: NormalizedSettings): string {
  const stored = typeof attendeeBrowse === 'string' ? attendeeBrowse : undefined
  if (mode === 'trivia') return 'off'
  if (mode === 'loop') return stored === 'off' ? 'off' : 'all'
  return stored ?? (autoAdvance.enabled ? 'all' : 'off')
}
