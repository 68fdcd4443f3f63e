import { outputDemandGate, type DemandKind } from '../../services/providers/outputDemandGate.ts'
import { Provider } from '../../services/providers/Provider.ts'
import { ProviderRegistry } from '../../services/providers/ProviderRegistry.ts'
import type { ProviderVariable } from '../../services/providers/records.ts'
import {
  formatClock,
  isTimerMoving,
  isTimerRunning,
  msToNextTimerTick,
  primaryTimer,
  timerColors,
  timerDisplay,
  timerProgress,
  timerSeconds,
  timerState,
  type LocalTimer,
} from '../../services/timers/localTimer.ts'
import { useEditorStore } from '../useEditorStore.ts'

/**
 * Sets a provider's values now and, while they are wanted, again after the time that `refresh` answers. Answers how to
 * do so at once, and how to end it.
 */
function tickOnDemand(kind: DemandKind, refresh: (now: number) => number) {
  let timer: ReturnType<typeof setTimeout> | undefined
  const tick = () => {
    const waitMs = refresh(Date.now())
    clearTimeout(timer)
    if (Number.isFinite(waitMs) && outputDemandGate.hasDemand(kind)) timer = setTimeout(tick, waitMs)
  }
  const unsubscribe = outputDemandGate.subscribeGate(tick)
  tick()
  const end = () => {
    unsubscribe()
    clearTimeout(timer)
  }
  return { tick, end }
}

function clockVariables(now: number): ProviderVariable[] {
  const date = new Date(now).toLocaleDateString(undefined, { weekday: 'long', month: 'long', day: 'numeric' })
  return [
    { id: 'time', name: 'Time', value: formatClock(now, { showSeconds: false }), priority: 80 },
    { id: 'timeWithSeconds', name: 'Time with Seconds', value: formatClock(now) },
    { id: 'time24', name: 'Time (24 h)', value: formatClock(now, { format: '24h', showSeconds: false }) },
    { id: 'date', name: 'Date', value: date },
  ]
}

export function startClockProvider(): () => void {
  const provider = new Provider({ id: 'clock', label: 'Clock' })
  const ticks = tickOnDemand('clock', (now) => {
    provider.setVariables(clockVariables(now))
    return 1000 - (now % 1000)
  })
  const ends = [ticks.end, ProviderRegistry.register(provider)]
  return () => ends.forEach((end) => end())
}

function timerVariables(id: string, title: string, timer: LocalTimer | undefined, now: number): ProviderVariable[] {
  const state = timer ? timerState(timer, now) : 'stopped'
  const remaining = timer && timer.kind !== 'clock' ? timerSeconds(timer, now) : 0
  const variables = [
    ['display', 'Time', 'text', timer ? timerDisplay(timer, now) : '00:00'],
    ['name', 'Name', 'text', timer?.name ?? ''],
    ['state', 'State', 'text', state],
    ['color', 'Color', 'color', timerColors[state]],
    ['remaining', 'Seconds', 'number', remaining],
    ['progress', 'Progress', 'number', timer ? Math.round(timerProgress(timer, now) * 1000) / 1000 : 0],
  ] as const
  return variables.map(([part, name, shape, value]) => ({
    id: `${id}.${part}`,
    name: `${title} — ${name}`,
    shape,
    value,
    category: title,
    priority: (part === 'display' ? 80 : 40) + (id === 'primary' ? 10 : 0),
  }))
}

const variablesOfTimers = (timers: readonly LocalTimer[], primary: LocalTimer | undefined, now: number) => [
  ...timerVariables('primary', 'Primary timer', primary, now),
  ...timers.flatMap((timer) => timerVariables(timer.id, timer.name, timer, now)),
]

/** Ten in the morning: what a kept picture shows must not tell when it was drawn. */
const restingMoment = new Date(2026, 0, 4, 10).getTime()
/** What timers say before their start. */
export function restingTimerVariables(timers: readonly LocalTimer[]): ProviderVariable[] {
  const atRest = (timer: LocalTimer) => ({ ...timer, startedAt: null, accumulatedMs: 0 })
  const primary = primaryTimer(timers)
  return variablesOfTimers(timers.map(atRest), primary && atRest(primary), restingMoment)
}

export function startTimerProvider(): () => void {
  const provider = new Provider({ id: 'timer', label: 'Timers' })
  const ticks = tickOnDemand('timer', (now) => {
    const { localTimers: timers } = useEditorStore.getState()
    provider.setVariables(variablesOfTimers(timers, primaryTimer(timers), now))
    provider.setFeedbacks(
      timers.map((timer) => ({ id: `${timer.id}.running`, name: `${timer.name} runs`, value: isTimerRunning(timer) })),
    )
    return Math.min(...timers.filter(isTimerMoving).map((timer) => msToNextTimerTick(timer, now)))
  })
  const ends = [
    ticks.end,
    useEditorStore.subscribe((state, before) => {
      if (state.localTimers !== before.localTimers) ticks.tick()
    }),
    ProviderRegistry.register(provider),
  ]
  return () => ends.forEach((end) => end())
}
