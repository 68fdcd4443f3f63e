import { warpTypes } from '../../fills/createFill.ts'
import type { Fill } from '../../fills/fill.ts'
import { rendererPorts } from '../ports.ts'
import { createRepeaterGenerator } from '../styles/repeater.ts'
import type { FillStackRow } from './fillStack.ts'
import { effectOptions, generatedPaintOptions, type PaintJob } from './paintJob.ts'

/** What a row that is no paint does to everything below it. */
export function effectRow(job: PaintJob, fill: Fill): FillStackRow {
  const { width, height } = job.box
  if (warpTypes.includes(fill.type))
    return {
      generate: (beneath) => rendererPorts.effects.warp(fill, beneath, generatedPaintOptions(job)) ?? beneath,
    }
  const area = { x: 0, y: 0, width, height }
  if (fill.type === 'repeater') return { generate: createRepeaterGenerator(job.ctx, fill.repeater, area) }
  return { label: fill.type, filters: rendererPorts.effects.filters(fill, { ...effectOptions(job), area }) }
}
