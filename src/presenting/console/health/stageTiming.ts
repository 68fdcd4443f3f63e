import type { OutputTraceReport } from '../../../../bridge/areas/outputs.ts'
import { rendererPorts } from '../../../renderer/ports.ts'

const phases = ['cueToPostMs', 'ipcMs', 'reactMs', 'buildMs', 'totalMs'] as const
export type StageTiming = Record<(typeof phases)[number], number> & { destinationId: string; layers?: number }

const KEPT = 200
const posts = new Map<string, { postAt: number; cueAt: number; destinationId: string }>()
const timings: StageTiming[] = []
let count = 0

/** What a payload carries so that its output can tell when it was painted. */
export function tracePost(destinationId: string, cueAt: number): { id: string } {
  const id = `${cueAt}:${++count}`
  posts.set(id, { postAt: Date.now(), cueAt, destinationId })
  // A picture that was overtaken is never reported.
  if (posts.size > KEPT) posts.delete(posts.keys().next().value!)
  return { id }
}

export function recordStageTiming(report: OutputTraceReport): void {
  const post = posts.get(String(report['id']))
  if (!post) return
  posts.delete(String(report['id']))
  const { recvAt = 0, effectAt = 0, paintAt = 0, layers } = report as Record<string, number | undefined>
  const timing: StageTiming = {
    destinationId: report.destinationId ?? post.destinationId,
    cueToPostMs: Math.round(post.postAt - post.cueAt),
    ipcMs: Math.round(recvAt - post.postAt),
    reactMs: Math.round(effectAt - recvAt),
    buildMs: Math.round(paintAt - effectAt),
    totalMs: Math.round(paintAt - post.cueAt),
    ...(layers !== undefined && { layers }),
  }
  if (timings.push(timing) > KEPT) timings.shift()
  rendererPorts.health.record('stage.timing', timing)
}

export const median = (values: number[]) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]

/** For the developer console. */
export function printStageTimings(): readonly StageTiming[] {
  console.log(`[stage.timing] ${timings.length} advance(s) traced — all times in ms, cue → painted frame`)
  for (const destinationId of new Set(timings.map((timing) => timing.destinationId))) {
    const own = timings.filter((timing) => timing.destinationId === destinationId)
    const [cueToPost, ipc, react, build, total] = phases.map((phase) => median(own.map((timing) => timing[phase])))
    const medians = `cueToPost=${cueToPost} ipc=${ipc} react=${react} build=${build} TOTAL=${total} (median)`
    console.log(`[stage.timing] ${destinationId}: n=${own.length} ${medians}`)
  }
  console.table(timings)
  return timings
}
