import type { Fill } from '../../fills/fill.ts'
import { rendererPorts } from '../ports.ts'
import { createRepeaterGenerator } from '../styles/repeater.ts'
import { fillCategory } from './fillCategory.ts'
import type { FillStackRow } from './fillStack.ts'
import { effectOptions, type PaintJob } from './paintJob.ts'

async function buildWarpRow(job: PaintJob, fill: Fill, isBeneathMoving: boolean): Promise<FillStackRow> {
  const { buildWarpStage } = await import('../generative/warps/buildWarpStage.ts')
  return { generate: await buildWarpStage(job, fill, isBeneathMoving) }
}

/** What a row that is no paint does to everything below it. */
export async function effectRow(job: PaintJob, fill: Fill, isBeneathMoving: boolean): Promise<FillStackRow> {
  const category = fillCategory(fill)
  if (category === 'warp') return buildWarpRow(job, fill, isBeneathMoving)
  const area = { x: 0, y: 0, width: job.box.width, height: job.box.height }
  if (category === 'generator') return { generate: createRepeaterGenerator(job.ctx, fill.repeater, area) }
  return { label: fill.type, filters: rendererPorts.effects.filters(fill, { ...effectOptions(job), area }) }
}
