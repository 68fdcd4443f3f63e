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
export function effectOptions(job: PaintJob): EffectOptions {
  const { purpose, motionTimeMs = 0 } = job.ctx
  return { resolveColor: colorResolver(job), ...(purpose === 'detached' && { stillT: motionTimeMs / 1000 }) }
}

export function generatedPaintOptions(job: PaintJob): GeneratedPaintOptions {
  const { width, height } = job.box
  return { ...effectOptions(job), renderer: job.ctx.engine.app!.renderer, width, height }
}
