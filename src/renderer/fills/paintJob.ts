import type { BuildContext } from '../engine/types.ts'
import { resolveColor } from '../resolveColor.ts'
import type { EffectOptions } from '../ports.ts'
import type { FillBox } from './fillBox.ts'

/** What every kind of fill needs to know to paint itself. */
export interface PaintJob {
  ctx: BuildContext
  box: FillBox
  /** How media without a fit of their own lie in the box. */
  missingFit: 'cover' | 'fill'
  /** The seconds at which a marker in its stack freezes all that moves by itself. */
  stillT?: number
}

export const colorResolver =
  ({ ctx }: Pick<PaintJob, 'ctx'>): EffectOptions['resolveColor'] =>
  (reference, literal) =>
    resolveColor(ctx, reference, literal)

/** What moves by itself stands still in exports, at the moment that they show. */
export function effectOptions(job: Pick<PaintJob, 'ctx' | 'stillT'>): EffectOptions {
  const { purpose, detachedMotionTimeMs = 0, engine } = job.ctx
  const detachedTimeSec = purpose === 'detached' ? detachedMotionTimeMs / 1000 : undefined
  const stillT = job.stillT ?? detachedTimeSec
  const time = stillT === undefined ? { clock: engine.effectClock } : { stillT }
  return { resolveColor: colorResolver(job), ...time }
}
