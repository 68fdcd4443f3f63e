import type { BuildContext } from '../engine/types.ts'
import { resolveColor } from '../resolveColor.ts'
import type { EffectOptions, GeneratedPaintOptions } from '../ports.ts'
import type { FillBox } from './fillBox.ts'

/** What every kind of fill needs to know to paint itself. */
export interface PaintJob {
  ctx: BuildContext
  box: FillBox
  /** How media without a fit of their own lie in the box. */
  missingFit: 'cover' | 'fill'
}

export const colorResolver =
  ({ ctx }: Pick<PaintJob, 'ctx'>): EffectOptions['resolveColor'] =>
  (reference, literal) =>
    resolveColor(ctx, reference, literal)

/** What moves by itself stands still in exports, at the moment that they show. */
export function effectOptions(job: Pick<PaintJob, 'ctx'>): EffectOptions {
  const { purpose, motionTimeMs = 0, engine } = job.ctx
  const time = purpose === 'detached' ? { stillT: motionTimeMs / 1000 } : { clock: engine.effectClock }
  return { resolveColor: colorResolver(job), ...time }
}

export function generatedPaintOptions(job: PaintJob): GeneratedPaintOptions {
  const { width, height } = job.box
  return { ...effectOptions(job), renderer: job.ctx.engine.app!.renderer, width, height }
}
