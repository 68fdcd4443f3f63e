import { useEditorStore } from '../../../hooks/useEditorStore.ts'

export interface PresentationTimers {
  liveItemId: string | null
  /** Epoch milliseconds. */
  startedAt: number | null
  /** How long each item ran before it left the air, in milliseconds. */
  frozen: Readonly<Record<string, number>>
  /** In the order in which they first went on air. */
  triggerOrder?: readonly string[]
}

/** The clocks of a playlist's items after another one went on air; null when it is the same. */
export function advancePresentationTimers(
  timers: PresentationTimers,
  itemId: string | null,
  now: number,
): PresentationTimers | null {
  const { liveItemId, startedAt, triggerOrder = [] } = timers
  if (itemId === liveItemId) return null
  const frozen = { ...timers.frozen }
  if (liveItemId !== null && startedAt !== null) frozen[liveItemId] = Math.max(0, now - startedAt)
  if (itemId === null) return { liveItemId: null, startedAt: null, frozen, triggerOrder }
  delete frozen[itemId]
  const isKnown = triggerOrder.includes(itemId)
  return {
    liveItemId: itemId,
    startedAt: now,
    frozen,
    triggerOrder: isKnown ? triggerOrder : [...triggerOrder, itemId],
  }
}

export function ovcMarkPresentationLive(itemId: string | null): void {
  const state = useEditorStore.getState()
  const before = {
    liveItemId: state.ovcPresentationTimerLiveItemId,
    startedAt: state.ovcPresentationTimerStartedAt,
    frozen: state.ovcPresentationTimerFrozen,
    triggerOrder: state.ovcPresentationTimerTriggerOrder,
  }
  const timers = advancePresentationTimers(before, itemId, Date.now())
  if (!timers) return
  useEditorStore.setState({
    ovcPresentationTimerLiveItemId: timers.liveItemId,
    ovcPresentationTimerStartedAt: timers.startedAt,
    ovcPresentationTimerFrozen: timers.frozen,
    ovcPresentationTimerTriggerOrder: timers.triggerOrder ?? [],
  })
}

/** The item on air begins anew; the others have not run. */
export function ovcResetPresentationTimers(): void {
  const { ovcPresentationTimerLiveItemId: liveItemId } = useEditorStore.getState()
  useEditorStore.setState({
    ovcPresentationTimerStartedAt: liveItemId ? Date.now() : null,
    ovcPresentationTimerFrozen: {},
    ovcPresentationTimerTriggerOrder: liveItemId ? [liveItemId] : [],
  })
}
