import type { Fill } from '../../fills/fill.ts'
import { rendererPorts } from '../ports.ts'
import { createRepeaterGenerator } from '../styles/repeater.ts'
import type { FillStackRow } from './fillStack.ts'
import { isWarp } from './ownMotion.ts'
import { effectOptions, type PaintJob } from './paintJob.ts'

/** What a row that is no paint does to everything below it. */
export async function effectRow(job: PaintJob, fill: Fill, isBeneathMoving: boolean): Promise<FillStackRow> {
  if (isWarp(fill)) {
    const { buildWarpStage } = await import('../generative/warps/buildWarpStage.ts')
    return { generate: await buildWarpStage(job, fill, isBeneathMoving) }
  }
  const area = { x: 0, y: 0, width: job.box.width, height: job.box.height }
  if (fill.type === 'repeater') return { generate: createRepeaterGenerator(job.ctx, fill.repeater, area) }
  return { label: fill.type, filters: rendererPorts.effects.filters(fill, { ...effectOptions(job), area }) }
}
