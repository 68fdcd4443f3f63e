import { bindTo, withWords } from '../../content/pour/pourItem.ts'
import { roleOfLayer } from '../../content/pour/roles.ts'
import { clockPlacesOf, type ClockChoice, type Clocks } from '../../content/quickCreate/clocks.ts'
import type { Layer } from '../../layers/layer.ts'
import { generateUuid } from '../../model/ids.ts'
import { DEFAULT_TIMER_MS, timerDisplay } from '../../services/timers/localTimer.ts'
import { useEditorStore } from '../useEditorStore.ts'

export const newClock = (name: string): ClockChoice => ({
  id: generateUuid(),
  name,
  kind: 'countdown',
  durationMs: DEFAULT_TIMER_MS,
})
export const initialClocks = (role: string): Clocks =>
  Object.fromEntries(
    clockPlacesOf(role).map(({ base, defaultName, isOptional }) => [base, isOptional ? null : newClock(defaultName)]),
  )
export const timerTemplate = (timerId: string): string => `{timer.${timerId}.display}`

/** A format without a box for a clock gets none. */
export const withClocks = (layers: readonly Layer[], clocks: Clocks): Layer[] =>
  layers.map((layer) => {
    const clock = layer.text && clocks[roleOfLayer(layer)]
    if (clock === undefined) return layer
    if (!clock) return { ...layer, visible: false }
    const fallback = timerDisplay({ ...clock, startedAt: null, accumulatedMs: 0 }, Date.now())
    return withWords(layer, { content: fallback, dataBinding: bindTo(timerTemplate(clock.id), { fallback }) })
  })

/** Among the program's timers, where they can be started. */
export function keepClocks(clocks: Clocks = {}): void {
  for (const clock of Object.values(clocks)) {
    if (!clock) continue
    const { id, name, kind, durationMs, targetMinutes } = clock
    const settings = {
      name: name.trim() || 'Countdown',
      kind,
      durationMs,
      ...(targetMinutes !== undefined && { targetMinutes }),
    }
    useEditorStore.getState().ltUpdateTimer(useEditorStore.getState().ltAddTimer({ id }), settings)
  }
}
