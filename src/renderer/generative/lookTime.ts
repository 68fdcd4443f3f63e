import type { Fill, WarpSettings } from '../../fills/fill.ts'
import type { Size } from '../../layers/mask.ts'
import { numberOf } from '../effects/settings.ts'
import { colorResolver, type PaintJob } from '../fills/paintJob.ts'
import { createTarget } from '../gpu/targets.ts'

type Settings = Partial<Pick<WarpSettings, 'speed' | 'colors' | 'renderScale'>>

/** The look's own seconds are `show × lookSpeed + offset`; `stillTimeSec` stands in for the show's time where that doesn't pass. */
export interface LookTime {
  lookSpeed: number
  offset: number
  stillTimeSec?: number
}

/** `pace` is a generator's own factor: unlike the speed it counts for a still frame too. */
export function lookTimeOf({ ctx, stillT }: PaintJob, { id }: Fill, { speed }: Settings, pace = 1): LookTime {
  if (stillT !== undefined) return { lookSpeed: pace, offset: 0, stillTimeSec: stillT }
  const lookSpeed = numberOf(speed, 1, -100, 100) * pace
  const detachedTimeSec = ctx.purpose === 'detached' ? (ctx.detachedMotionTimeMs ?? 0) / 1000 : undefined
  if (detachedTimeSec !== undefined) return { lookSpeed, offset: 0, stillTimeSec: detachedTimeSec }
  const { editorVideoHold: isEditor, generativeAnimator } = ctx.engine
  return { lookSpeed, offset: isEditor ? generativeAnimator.steadyingOffset(id, lookSpeed) : 0 }
}

export function momentOf(
  { lookSpeed, offset, stillTimeSec }: LookTime,
  showSeconds: number,
): { show: number; look: number } {
  const show = stillTimeSec ?? showSeconds
  return { show, look: show * lookSpeed + offset }
}

export const resolvedColors = (job: PaintJob, { colors = [] }: Settings): string[] =>
  colors.map(({ color, colorRef }) => colorResolver(job)(colorRef, color))

/** Every graphics card has textures of this size. */
const LARGEST_SIDE_PX = 4096

/** The pixels that a box gets at so many to a design unit. */
export function pixelsFor({ width, height }: Size, density: number): Size {
  const fitting = Math.min(density, LARGEST_SIDE_PX / Math.max(width, height))
  return { width: Math.max(1, Math.round(width * fitting)), height: Math.max(1, Math.round(height * fitting)) }
}

export const renderScaleOf = ({ renderScale }: Settings, otherwise: number) => numberOf(renderScale, otherwise, 0.1, 1)

export const plainTarget = (label: string, pixels: Size) => createTarget({ label, ...pixels, resolution: 1 })
