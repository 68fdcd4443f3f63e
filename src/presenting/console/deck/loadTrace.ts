import { rendererPorts } from '../../../renderer/ports.ts'
import { median } from '../health/stageTiming.ts'

const phases = ['read', 'materialize', 'prepare', 'commit', 'firstStill', 'firstStillAfterCommit'] as const
/** Whole milliseconds. */
export type LoadRecord = {
  fileId: string | null
  slides: number
  readMs?: number
  materializeMs?: number
  prepareMs?: number
  commitMs?: number
  firstStillMs?: number
  firstStillAfterCommitMs?: number
  totalMs: number
}
export interface LoadTrace {
  /** "commit" counts from the click, the others from the phase before. */
  phase(name: 'read' | 'materialize' | 'prepare' | 'commit'): void
  firstStill(): void
  size(slides: number): void
  end(): void
}

const KEPT = 50
const records: LoadRecord[] = []
let current: LoadTrace | null = null
/** What the loader of the row has begun, the console's own loading goes on with. */
export const currentLoadTrace = (): LoadTrace | null => current

/** How long an operator waits from the click on a row until its slides are there. */
export function startPresentationLoadTrace(fileId: string | null): LoadTrace {
  current?.end()
  const startedAt = performance.now()
  const sinceMs = (from: number) => Math.round(performance.now() - from)
  const record: LoadRecord = { fileId, slides: 0, totalMs: 0 }
  let markedAt = startedAt
  let committedAt: number | null = null
  const trace: LoadTrace = {
    phase(name) {
      record[`${name}Ms`] = sinceMs(name === 'commit' ? startedAt : markedAt)
      markedAt = performance.now()
      if (name === 'commit') committedAt = markedAt
      record.totalMs = sinceMs(startedAt)
    },
    firstStill() {
      if (current !== trace || record.firstStillMs !== undefined) return
      record.firstStillMs = record.totalMs = sinceMs(startedAt)
      if (committedAt !== null) record.firstStillAfterCommitMs = sinceMs(committedAt)
    },
    size: (slides) => void (record.slides = slides),
    end() {
      if (current !== trace) return
      current = null
      if (records.push(record) > KEPT) records.shift()
      rendererPorts.health.record('ovc.load.phases', { ...record })
    },
  }
  return (current = trace)
}

/** For the developer console. */
export function printPresentationLoadTraces(): readonly LoadRecord[] {
  current?.end()
  console.log(`[ovc.load] ${records.length} presentation switch(es) traced — all times in ms, click → grid`)
  if (!records.length) return records
  const medianOf = (name: keyof LoadRecord) => median(records.flatMap((one) => (one[name] as number | undefined) ?? []))
  const medians = [...phases.map((phase) => `${phase}=${medianOf(`${phase}Ms`)}`), `TOTAL=${medianOf('totalMs')}`]
  console.log(`[ovc.load] medians: ${medians.join(' ')}`)
  console.table(records)
  return records
}
