import { expect, it } from 'vitest'
import { parseDurationText, primaryTimer, timerDisplay, timerState, type LocalTimer } from './localTimer.ts'

it.each([
  ['5', 300_000],
  [' 1.5 H', 5_400_000],
  ['90s', 90_000],
  ['4:30', 270_000],
  ['1:00:00', 3_600_000],
  ...['', '1:2:3:4', '4:3.5', '-5', 'soon'].map((text) => [text, null] as [string, null]),
])('reads the duration "%s"', (text, ms) => expect(parseDurationText(text)).toBe(ms))

const now = new Date(2026, 0, 4, 23, 50).getTime()
const timer = (more: Partial<LocalTimer>): LocalTimer => ({
  id: 't',
  name: '',
  kind: 'countdown',
  durationMs: 300_000,
  startedAt: null,
  accumulatedMs: 0,
  ...more,
})

it.each<[Partial<LocalTimer>, string, string]>([
  [{ durationMs: 30_000 }, '00:30', 'stopped'],
  [{ startedAt: now - 400 }, '05:00', 'running'],
  [{ accumulatedMs: 299_500 }, '00:01', 'warning'],
  [{ startedAt: now - 5000, accumulatedMs: 300_000 }, '-00:05', 'over'],
  [{ kind: 'elapsed', startedAt: now - 3_661_900 }, '1:01:01', 'running'],
  [{ kind: 'untilTime', targetMinutes: 0 }, '10:00', 'running'],
  [{ kind: 'untilTime', targetMinutes: 23 * 60 + 45 }, '-05:00', 'over'],
  [{ kind: 'clock', showSeconds: false }, '11:50 PM', 'running'],
])('shows %j', (fields, display, state) =>
  expect([timerDisplay(timer(fields), now), timerState(timer(fields), now)]).toEqual([display, state]),
)

it('keeps the timer that was paused on the stage, unless another one runs', () => {
  const timers = [timer({ id: 'clock', kind: 'clock' }), timer({ id: 'new' }), timer({ id: 'paused', usedAt: 9 })]
  expect(primaryTimer(timers)?.id).toBe('paused')
  expect(primaryTimer([...timers, timer({ id: 'runs', usedAt: 1, startedAt: 1 })])?.id).toBe('runs')
})
