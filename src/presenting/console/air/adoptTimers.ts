import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { boundVariableOf, textBindingOf } from '../../../layers/textBinding.ts'
import type { HeskFile } from '../../../model/records.ts'
import { DEFAULT_TIMER_MS, parseDurationText } from '../../../services/timers/localTimer.ts'

const { getState, subscribe } = useEditorStore

function adoptTimersOf({ slides }: HeskFile): void {
  const layers = slides.flatMap(({ variants }) => Object.values(variants).flatMap((variant) => variant.layers))
  for (const layer of layers) {
    const { providerId = '', variableId = '' } = boundVariableOf(layer) ?? {}
    const [id = '', value] = variableId.split('.')
    if (providerId !== 'timer' || value !== 'display' || id === 'primary') continue
    // What it says before its start.
    const durationMs = parseDurationText(textBindingOf(layer)?.fallback ?? '')
    const kind = durationMs === 0 ? 'elapsed' : 'countdown'
    getState().ltAddTimer({ id, name: layer.name, kind, durationMs: durationMs || DEFAULT_TIMER_MS })
  }
}

/** Each computer has its own timers: a countdown made at home would stand still in church, with nothing to start it. */
export const followDeckTimers = (): (() => void) =>
  subscribe(({ ovcActivePresentationFile: deck }, { ovcActivePresentationFile: before }) => {
    // After its slides: they come first.
    if (deck && deck.id !== before?.id) setTimeout(() => adoptTimersOf(deck))
  })
