import type { RenderEngine } from '../../renderer/engine/RenderEngine.ts'

export interface RecoveryEvent {
  surface: string
  phase: 'lost' | 'recovering' | 'failed' | 'ready'
  reason: string
}
type Listener = (event: RecoveryEvent) => void

/** The editor window's own picture of the program. */
export const LIVE_OUTPUT_SURFACE = 'live-output'

/** A graphics driver that goes on failing would only make the picture flicker. */
const limit = { recoveries: 3, withinMs: 60_000 }
const losses = new Map<string, { count: number; first: number }>()
const lastEvents = new Map<string, RecoveryEvent>()
const listeners = new Set<Listener>()

export const lastRecoveryEvent = (surface: string): RecoveryEvent | null => lastEvents.get(surface) ?? null
export function onRecoveryEvent(listener: Listener): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}
function report(event: RecoveryEvent): void {
  lastEvents.set(event.surface, event)
  for (const listener of Array.from(listeners)) listener(event)
}
/** After each successful start: whoever shows the loss can take its notice away. */
export const reportSurfaceReady = (surface: string): void => report({ surface, phase: 'ready', reason: '' })

function countLoss(surface: string, now: number): { count: number; first: number } {
  const known = losses.get(surface)
  const isRecent = known !== undefined && now - known.first <= limit.withinMs
  const record = isRecent ? { ...known, count: known.count + 1 } : { count: 1, first: now }
  losses.set(surface, record)
  return record
}

/** Starts a surface anew when its GPU device is lost, but not for ever. */
export function attachDeviceLostRecovery(
  engine: Pick<RenderEngine, 'onDeviceLost'>,
  { surface, onRecover }: { surface: string; onRecover: () => Promise<void> },
): () => void {
  return engine.onDeviceLost((reason) => {
    const now = performance.now()
    const { count, first } = countLoss(surface, now)
    report({ surface, phase: 'lost', reason })
    if (count > limit.recoveries) {
      const seconds = Math.floor((now - first) / 1000)
      console.error(
        `[renderEngineRecovery] ${surface}: ${count - 1} auto-recoveries in ${seconds}s — giving up, operator retry only`,
      )
      return report({ surface, phase: 'failed', reason })
    }
    report({ surface, phase: 'recovering', reason })
    onRecover().catch((error: unknown) => {
      console.error(`[renderEngineRecovery] ${surface}: recovery trigger threw:`, error)
      report({ surface, phase: 'failed', reason: error instanceof Error ? error.message : String(error) })
    })
  })
}
