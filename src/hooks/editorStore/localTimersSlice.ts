import { readPageSettings } from '../../../bridge/pageSettings.ts'
import { readLocal, writeLocal } from '../../services/app/localValues.ts'
import { generateUuid } from '../../model/ids.ts'
import { showControlPorts } from '../../services/providers/runActions.ts'
import { DEFAULT_TIMER_MS, timerElapsedMs, type LocalTimer } from '../../services/timers/localTimer.ts'
import type { SliceCreator } from './state.ts'

export type TimerSettings = Partial<Omit<LocalTimer, 'startedAt' | 'accumulatedMs' | 'usedAt'>>

export interface LocalTimersSlice {
  localTimers: readonly LocalTimer[]
  /** Answers its id. A timer that has the given id already stays as it is. */
  ltAddTimer: (settings?: TimerSettings) => string
  ltUpdateTimer: (id: string, fields: Partial<LocalTimer>) => void
  ltRemoveTimer: (id: string) => void
  ltStartTimer: (id: string) => void
  ltPauseTimer: (id: string) => void
  ltResetTimer: (id: string) => void
}

const storageKey = 'hesk-editor-timers'
/** A restart in the middle of a service finds its timers running; next Sunday finds them at their start. */
const GOES_ON_WITHIN_MS = 3 * 3_600_000
const atStart = { startedAt: null, accumulatedMs: 0 }
const usual = { name: 'Timer', kind: 'countdown', durationMs: DEFAULT_TIMER_MS, ...atStart } as const

function readTimers(): LocalTimer[] {
  const stored = readLocal<Partial<LocalTimer>[]>(storageKey)
  // When the editor's page is loaded anew, the program and the service go on.
  const { startedAt = Date.now() } = readPageSettings(globalThis.location?.search)
  return (Array.isArray(stored) ? stored : [])
    .filter((timer) => typeof timer?.id === 'string')
    .map((timer) => ({
      ...usual,
      ...(timer as Pick<LocalTimer, 'id'>),
      ...(startedAt - (timer.usedAt ?? 0) > GOES_ON_WITHIN_MS && atStart),
    }))
}

export const createLocalTimersSlice: SliceCreator<LocalTimersSlice> = (set, get) => {
  const keep = (localTimers: readonly LocalTimer[]) => {
    set({ localTimers })
    writeLocal(storageKey, localTimers)
  }
  const operate = (op: string, change: (timer: LocalTimer, now: number) => Partial<LocalTimer>) => (id: string) => {
    if (showControlPorts.relay({ id: 'ov_timer_operation', args: { timerId: id, op } })) return
    const timer = get().localTimers.find((one) => one.id === id)
    if (timer) get().ltUpdateTimer(id, change(timer, Date.now()))
  }
  return {
    localTimers: readTimers(),
    ltAddTimer(settings = {}) {
      const { id = generateUuid() } = settings
      const given = Object.fromEntries(Object.entries(settings).filter(([, value]) => value !== undefined))
      const { localTimers } = get()
      if (!localTimers.some((timer) => timer.id === id)) keep([...localTimers, { ...usual, ...given, id }])
      return id
    },
    ltUpdateTimer: (id, fields) =>
      keep(get().localTimers.map((timer) => (timer.id === id ? { ...timer, ...fields, id } : timer))),
    ltRemoveTimer: (id) => keep(get().localTimers.filter((timer) => timer.id !== id)),
    ltStartTimer: operate('start', ({ startedAt }, now) => (startedAt === null ? { startedAt: now, usedAt: now } : {})),
    ltPauseTimer: operate('stop', (timer, now) => ({ startedAt: null, accumulatedMs: timerElapsedMs(timer, now) })),
    ltResetTimer: operate('reset', () => atStart),
  }
}
