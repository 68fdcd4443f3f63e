export type TimerKind = 'countdown' | 'elapsed' | 'untilTime' | 'clock'
export const timerKindLabels: Record<TimerKind, string> = {
  countdown: 'Countdown',
  elapsed: 'Elapsed',
  untilTime: 'Until time',
  clock: 'Clock',
}

export interface LocalTimer {
  id: string
  name: string
  kind: TimerKind
  durationMs: number
  /** Minutes after midnight, for "untilTime". */
  targetMinutes?: number
  /** How far from zero it turns amber. */
  warnAtMs?: number
  format?: '12h' | '24h'
  showSeconds?: boolean
  /** Epoch milliseconds of its start; null while it stands. */
  startedAt: number | null
  accumulatedMs: number
  /** Of its last start: a timer that is paused stays the one that stage screens show. */
  usedAt?: number
}

const SECOND_MS = 1000
const MINUTE_MS = 60 * SECOND_MS
const HOUR_MS = 60 * MINUTE_MS
export const DEFAULT_TIMER_MS = 5 * MINUTE_MS
export const DEFAULT_WARN_AT_MS = MINUTE_MS
/** For this long a time of day is over; after that the same time of the next day is meant. */
const OVER_FOR_MS = 3 * HOUR_MS

export type TimerState = 'stopped' | 'running' | 'warning' | 'over'
export const timerColors: Record<TimerState, string> = {
  stopped: '#FFFFFF',
  running: '#FFFFFF',
  warning: '#FFB020',
  over: '#FF453A',
}

export const isTimerRunning = ({ startedAt }: LocalTimer): boolean => startedAt !== null
/** Its value changes by itself: a time of day needs no start. */
export const isTimerMoving = (timer: LocalTimer): boolean =>
  isTimerRunning(timer) || timer.kind === 'untilTime' || timer.kind === 'clock'
const countsDown = ({ kind }: LocalTimer) => kind === 'countdown' || kind === 'untilTime'

export const timerElapsedMs = ({ startedAt, accumulatedMs }: LocalTimer, now: number): number =>
  accumulatedMs + (startedAt === null ? 0 : Math.max(0, now - startedAt))

function untilTimeOfDay(targetMinutes: number, now: number): number {
  const onDay = (days: number) => {
    const today = new Date(now)
    return new Date(today.getFullYear(), today.getMonth(), today.getDate() + days, 0, targetMinutes).getTime() - now
  }
  return [-1, 0].map(onDay).find((ms) => ms > -OVER_FOR_MS) ?? onDay(1)
}

/** What is left of one that counts down, below zero when it is over; else what has gone by. */
export function timerValueMs(timer: LocalTimer, now: number): number {
  if (timer.kind === 'untilTime') return untilTimeOfDay(timer.targetMinutes ?? 0, now)
  return timer.kind === 'countdown' ? timer.durationMs - timerElapsedMs(timer, now) : timerElapsedMs(timer, now)
}
export const isTimerOver = (timer: LocalTimer, now: number): boolean =>
  countsDown(timer) && timerValueMs(timer, now) <= 0

export function timerState(timer: LocalTimer, now: number): TimerState {
  const hasBegun = isTimerMoving(timer) || timer.accumulatedMs > 0
  if (!hasBegun) return 'stopped'
  if (isTimerOver(timer, now)) return 'over'
  if (countsDown(timer) && timerValueMs(timer, now) <= (timer.warnAtMs ?? DEFAULT_WARN_AT_MS)) return 'warning'
  return isTimerMoving(timer) ? 'running' : 'stopped'
}

const twoDigits = (count: number) => String(count).padStart(2, '0')

/** "04:30", "1:00:00", "-00:05". */
export function formatDuration(ms: number): string {
  const seconds = Math.floor(Math.abs(ms) / SECOND_MS)
  const [hours, minutes] = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60]
  return `${ms < 0 && seconds ? '-' : ''}${hours ? `${hours}:` : ''}${twoDigits(minutes)}:${twoDigits(seconds % 60)}`
}
export function formatClock(now: number, looks: Pick<LocalTimer, 'format' | 'showSeconds'> = {}): string {
  const { format = '12h', showSeconds = true } = looks
  const time = new Date(now)
  const rest = `:${twoDigits(time.getMinutes())}${showSeconds ? `:${twoDigits(time.getSeconds())}` : ''}`
  if (format === '24h') return twoDigits(time.getHours()) + rest
  return `${time.getHours() % 12 || 12}${rest} ${time.getHours() < 12 ? 'AM' : 'PM'}`
}

/** In whole seconds. A countdown reads zero at the moment that it ends, not a second before. */
export const timerSeconds = (timer: LocalTimer, now: number): number =>
  (countsDown(timer) ? Math.ceil : Math.floor)(timerValueMs(timer, now) / SECOND_MS) || 0
export const timerDisplay = (timer: LocalTimer, now: number): string =>
  timer.kind === 'clock' ? formatClock(now, timer) : formatDuration(timerSeconds(timer, now) * SECOND_MS)
/** From 0 to 1; only a timer with a duration has any. */
export const timerProgress = (timer: LocalTimer, now: number): number =>
  ['countdown', 'elapsed'].includes(timer.kind) && timer.durationMs > 0
    ? Math.min(1, timerElapsedMs(timer, now) / timer.durationMs)
    : 0

/** Until its display changes next. */
export function msToNextTimerTick(timer: LocalTimer, now: number): number {
  const value = timer.kind === 'clock' ? now : timerValueMs(timer, now)
  const phase = ((value % SECOND_MS) + SECOND_MS) % SECOND_MS
  return countsDown(timer) ? phase || SECOND_MS : SECOND_MS - phase
}

/** The one that was started last, a running one before all that stand. */
export function primaryTimer(timers: readonly LocalTimer[]): LocalTimer | undefined {
  const rank = (timer: LocalTimer) => (timer.kind === 'clock' ? 0 : isTimerRunning(timer) ? 2 : 1)
  return timers.toSorted((a, b) => rank(b) - rank(a) || (b.usedAt ?? 0) - (a.usedAt ?? 0))[0]
}
/** The timer behind a variable such as "primary.display". */
export function timerOfVariable(timers: readonly LocalTimer[], variableId: string): LocalTimer | undefined {
  const [timerId] = variableId.split('.')
  return timerId === 'primary' ? primaryTimer(timers) : timers.find(({ id }) => id === timerId)
}
export const timerColorVariable = (variableId: string): string => `${variableId.split('.')[0] || 'primary'}.color`

/** It begins anew; a time of day starts out as the next full hour. */
export function changeTimerKind(timer: LocalTimer, kind: TimerKind, now = Date.now()): Partial<LocalTimer> {
  if (kind === timer.kind) return {}
  const targetMinutes = timer.targetMinutes ?? ((new Date(now).getHours() + 1) % 24) * 60
  return { kind, startedAt: null, accumulatedMs: 0, ...(kind === 'untilTime' && { targetMinutes }) }
}

const unitMs: Record<string, number> = { s: SECOND_MS, m: MINUTE_MS, h: HOUR_MS }
/** "90s", "1.5h", "4:30", "1:00:00", or minutes; null for anything else. */
export function parseDurationText(text: string): number | null {
  const typed = text.trim().toLowerCase()
  const amount = /^(\d+(?:\.\d+)?|\.\d+)\s*([smh])?$/.exec(typed)
  if (amount) return Math.round(Number(amount[1]) * unitMs[amount[2] ?? 'm']!)
  if (!/^\d+(:\d+){1,2}$/.test(typed)) return null
  return typed.split(':').reduce((seconds, part) => seconds * 60 + Number(part), 0) * SECOND_MS
}

/** Minutes after midnight of "9:30", "19:05" or "7:15 pm"; null for anything else. */
export function parseTimeOfDay(text: string): number | null {
  const [, hours, minutes, half] = /^(\d{1,2}):([0-5]\d)\s*([ap]m)?$/.exec(text.trim().toLowerCase()) ?? []
  if (hours === undefined || Number(hours) > (half ? 12 : 23)) return null
  return (half ? (Number(hours) % 12) + (half === 'pm' ? 12 : 0) : Number(hours)) * 60 + Number(minutes)
}
export const formatTimeOfDay = (minutes = 0): string =>
  `${twoDigits(Math.floor(minutes / 60))}:${twoDigits(minutes % 60)}`
