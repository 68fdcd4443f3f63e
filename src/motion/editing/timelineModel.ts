import { stepOf } from '../../layers/buildSteps.ts'
import type { Layer } from '../../layers/layer.ts'
import type { BuildParams } from '../buildCharacteristics.ts'
import { textBuildTiming } from '../buildTracks.ts'
import type { ResolvedTextBuild } from '../resolved.ts'
import { isPlayableTextBuild } from '../resolveTextBuild.ts'
import { fitSideTiming, withKeys, type timingBaseline } from './buildParams.ts'
import { hasOutSide, overlayLeaveLimit } from './transitions.ts'

/** Text of an overlay leaves when that is taken down, all other at the change of slides. */
export type Band = 'slide' | 'overlay'
export type StartOption = 'with-slide' | 'with-previous' | 'after-previous' | 'on-click'
/** What somebody chose for a row, and how far from that moment it starts. */
export type RememberedStarts = Readonly<Record<string, { option: StartOption; relMs: number }>>

export interface TimelineInput {
  layer: Layer
  build: ResolvedTextBuild
  /** Of its pieces. */
  count: number
}
export interface TimelineRow {
  id: string
  name: string
  build: ResolvedTextBuild
  count: number
  hasIn: boolean
  inStartMs: number
  inEndMs: number
  inLengthMs: number
  start: StartOption
  refMs: number
  /** The row before it has moved since `option` was chosen. */
  stale?: { option: StartOption; snapDelayMs: number }
  buildStep: number
  hasOut: boolean
  outDelayMs: number
  outLengthMs: number
  /** From here on its way out is cut off. */
  overrunAfterMs?: number
}
export interface TimelineModel {
  band: Band
  rows: TimelineRow[]
  /** Where the chart puts the change of slides. */
  triggerMs: number
  longestOutMs: number
  endMs: number
}

const snapMs = 15
const isNear = (one: number, other: number) => Math.abs(one - other) <= snapMs

export function referenceMs(option: StartOption, previous: TimelineRow | undefined): number {
  if (option === 'with-previous') return previous?.inStartMs ?? 0
  return option === 'after-previous' ? (previous?.inEndMs ?? 0) : 0
}

export function deriveStart(delayMs: number, buildStep: number, previous: TimelineRow | undefined): StartOption {
  if (buildStep) return 'on-click'
  if (!previous || isNear(delayMs, 0)) return 'with-slide'
  if (delayMs >= previous.inEndMs - snapMs) return 'after-previous'
  return isNear(delayMs, previous.inStartMs) ? 'with-previous' : 'with-slide'
}

function startOf(
  delayMs: number,
  buildStep: number,
  previous: TimelineRow | undefined,
  chosen?: RememberedStarts[string],
) {
  const start = deriveStart(delayMs, buildStep, previous)
  if (!chosen || buildStep || chosen.option === 'on-click') return { start }
  const { option, relMs } = chosen
  const expectedMs = referenceMs(option, previous) + relMs
  if (isNear(delayMs, expectedMs)) return { start: option }
  return option === 'with-slide'
    ? { start }
    : { start, stale: { option, snapDelayMs: Math.max(0, Math.round(expectedMs)) } }
}

function rowOf(
  { layer, build, count }: TimelineInput,
  previous: TimelineRow | undefined,
  band: Band,
  remembered: RememberedStarts,
): TimelineRow {
  const timing = textBuildTiming(build, count)
  const hasIn = isPlayableTextBuild(build) && count > 0
  const hasOut = hasIn && hasOutSide(build)
  const inStartMs = hasIn ? Math.max(0, build.delayMs ?? 0) : 0
  const inEndMs = hasIn ? timing.inEndMs : inStartMs
  const outDelayMs = hasOut ? Math.max(0, build.outDelayMs ?? 0) : 0
  const buildStep = Math.floor(stepOf(layer))
  const started = startOf(inStartMs, buildStep, previous, remembered[layer.id])
  const isCutOff = band === 'overlay' && hasOut && timing.outEndMs > overlayLeaveLimit
  return {
    id: layer.id,
    name: layer.name || layer.id,
    build,
    count,
    hasIn,
    inStartMs,
    inEndMs,
    inLengthMs: inEndMs - inStartMs,
    ...started,
    refMs: referenceMs(started.start, previous),
    buildStep,
    hasOut,
    outDelayMs,
    outLengthMs: hasOut ? timing.outEndMs - outDelayMs : 0,
    ...(isCutOff && { overrunAfterMs: overlayLeaveLimit }),
  }
}

export function buildTimelineModel(
  band: Band,
  inputs: readonly TimelineInput[],
  remembered: RememberedStarts = {},
): TimelineModel {
  const rows: TimelineRow[] = []
  for (const input of inputs) rows.push(rowOf(input, rows.at(-1), band, remembered))
  const lastInMs = Math.max(0, ...rows.map(({ inEndMs }) => inEndMs))
  const triggerMs = Math.max(1000, Math.ceil((lastInMs + 300) / 500) * 500)
  const longestOutMs = Math.max(0, ...rows.map((row) => row.outDelayMs + row.outLengthMs))
  return { band, rows, triggerMs, longestOutMs, endMs: triggerMs + Math.max(1000, longestOutMs + 400) }
}

export interface RowEdit {
  key: 'delayMs' | 'inLengthMs' | 'outDelayMs' | 'outLengthMs' | 'buildStep'
  value: number
}

/** Lengths are reckoned from the timing at the start of the gesture: scaling each result again would add up its roundings. */
export function editRowParams(
  params: BuildParams,
  { key, value }: RowEdit,
  baseline: ReturnType<typeof timingBaseline>,
  count: number,
): BuildParams {
  if (key === 'delayMs' || key === 'outDelayMs')
    return withKeys(params, { [key]: Math.max(0, Math.round(value)) || undefined })
  const side = key === 'inLengthMs' ? 'in' : 'out'
  const timing = baseline[side]
  return timing && key !== 'buildStep' ? fitSideTiming(params, side, timing, count, value) : params
}
