import type { PresentationSettings } from '../../services/projectFolder/model/records.ts'

export interface NormalizedSettings extends PresentationSettings {
  mode: 'normal' | 'loop' | 'trivia'
  autoAdvance: { enabled: boolean; intervalMs: number }
  loopAtEnd: boolean
}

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
const copiedWhenSet = ['defaultTransition', 'defaultTextBuild', 'defaultThemeId', 'stageTemplateRef', 'attendeeBrowse']

/** How a presentation is played, from settings of any version. */
export function normalizePresentationSettings(stored?: PresentationSettings | null): NormalizedSettings {
  const given = stored ?? {}
  const mode = given.mode ?? (given['loop'] === true ? 'loop' : 'normal')
  const { backgroundEnabled, layers, trivia } = given as Record<string, object | undefined>
  return {
    mode,
    autoAdvance: { ...(given.autoAdvance ?? { enabled: false, intervalMs: 8000 }) },
    loopAtEnd: given.loopAtEnd ?? mode === 'loop',
    ...Object.fromEntries(copiedWhenSet.filter((name) => given[name]).map((name) => [name, given[name]])),
    ...(given['keepLiveVideoPlaying'] === true && { keepLiveVideoPlaying: true }),
    ...(backgroundEnabled !== undefined && { backgroundEnabled }),
    ...(layers && Object.keys(layers).length > 0 && { layers }),
    ...(mode === 'trivia' && { trivia: { ...triviaDefaults, ...trivia } }),
  }
}
