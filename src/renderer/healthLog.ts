import { toastService } from '../services/app/toastService.ts'

const troubles = new Set([
  'gpu.error',
  'engine.recovery',
  'present.stall',
  'render.slow',
  'transition.snapshotDeclined',
])
/** A machine that is slow is slow all the time. */
const REPEAT_AFTER_MS = 10_000

const loggedAt = new Map<string, number>()
let hasWarned = false

/** Which renderer a surface really got, and what goes wrong on it, for the program's log. */
export function logHealthEvent(event: string, fields: Record<string, string | number | boolean | null>): void {
  if (event === 'engine.init') {
    console.info(
      `[RenderEngine] ${fields['surface'] || 'canvas'} draws with ${fields['renderer']} (${fields['driver'] ?? 'no WebGL'})`,
    )
    if (fields['renderer'] !== 'canvas' || hasWarned) return
    hasWarned = true
    toastService.warning('This computer has no working graphics driver: effects and moving backgrounds are not shown.')
  }
  if (!troubles.has(event) || performance.now() - (loggedAt.get(event) ?? -Infinity) < REPEAT_AFTER_MS) return
  loggedAt.set(event, performance.now())
  console.info(`[RenderEngine] ${event} ${JSON.stringify(fields)}`)
}
