import type { GenerativeRecipe } from '../../fills/fill.ts'
import { own } from '../gpu/ownership.ts'
import { fillOutline } from './fillBox.ts'
import { createFillGradient } from './gradient.ts'
import type { Painted } from './mediaNode.ts'
import { colorResolver, type PaintJob } from './paintJob.ts'

/** For a generated background that can't be drawn here and has no clip: its colours, so that words stay readable. */
export function paintRecipePoster(job: PaintJob, { colors = [] }: GenerativeRecipe): Painted | null {
  if (!colors.length) return null
  const colorStops = colors.map(({ color, colorRef }, index) => ({
    color: colorResolver(job)(colorRef, color),
    offset: index / Math.max(1, colors.length - 1),
    opacity: 1,
  }))
  const paint = createFillGradient({ type: 'linear', angle: 90, colorStops }, job.box.width, job.box.height, colorStops)
  const node = fillOutline(job.box, paint)
  own(node, paint.texture)
  return { node, covers: true }
}
