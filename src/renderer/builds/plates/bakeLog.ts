import type { Container } from 'pixi.js'

/** How one text was cut into pieces. */
export interface BakeRecord {
  layer: string
  granularity: string
  units: number
  rows: number
  cpuMs: number
  /** Null until the GPU has finished. */
  gpuMs: number | null
  passes: number
  cacheHit: boolean
  backend: 'webgl' | 'webgpu'
  plateMB: number
  peakMB: number
  slices: number
  maxSliceMs: number
}
/** How smoothly one build played. */
export interface FrameSummary {
  layer: string
  frames: number
  p95Ms: number
  maxMs: number
}

const KEPT = 50
const QUIET_MS = 400
const TAG = '[styled-units]'

const bakes: BakeRecord[] = []
const frames: FrameSummary[] = []

/** The latest cuts and builds, in the order in which they happened. */
export const styledUnitStats: { readonly bakes: readonly BakeRecord[]; readonly frames: readonly FrameSummary[] } = {
  bakes,
  frames,
}

function keep<Entry>(list: Entry[], entry: Entry): void {
  list.push(entry)
  if (list.length > KEPT) list.shift()
}

const rounded = (value: number) => String(Math.round(value * 10) / 10)
export const toMB = (bytes: number): number => bytes / 2 ** 20

export function formatBakeLogLine(record: BakeRecord): string {
  const { layer, units, granularity, cpuMs, gpuMs, slices, maxSliceMs, plateMB, peakMB, passes, backend } = record
  const subject = `"${layer}" ${units} units by ${granularity}`
  if (record.cacheHit) return `${subject} · cache hit · plates ${rounded(plateMB)} MB`
  const gpu = gpuMs === null ? '…' : `${rounded(gpuMs)} ms`
  const sliced = slices ? ` in ${slices} slices (max ${rounded(maxSliceMs)} ms)` : ''
  const size = `plates ${rounded(plateMB)} MB (peak ${rounded(peakMB)} MB)`
  return `${subject} · bake ${rounded(cpuMs)} ms CPU / ${gpu} GPU${sliced} · ${size} · ${passes} passes · ${backend}`
}

export function recordBake(record: BakeRecord, gpuMs?: Promise<number>): void {
  keep(bakes, record)
  console.info(TAG, formatBakeLogLine(record))
  void gpuMs?.then((ms) => (record.gpuMs = ms))
}

const told = new Map<string, string>()

/** Says once why a text builds otherwise than asked for. */
export function postBuildNotice(key: string, layerName: string, message: string): void {
  if (told.has(key)) return
  told.set(key, message)
  console.info(TAG, `"${layerName}" ${message}`)
}

/** The latest word on a layer, whose id begins the key. */
export const buildNoticeFor = (layerId: string): string | undefined =>
  [...told].findLast(([key]) => key.startsWith(`${layerId}|`))?.[1]

/** It builds as asked for now. */
export function withdrawBuildNotices(layerId: string): void {
  for (const key of told.keys()) if (key.startsWith(`${layerId}|`)) told.delete(key)
}

function summarize(layer: string, intervals: readonly number[]): void {
  const sorted = intervals.toSorted((a, b) => a - b)
  const p95Ms = sorted[Math.ceil(sorted.length * 0.95) - 1]!
  const summary = { layer, frames: sorted.length, p95Ms, maxMs: sorted.at(-1)! }
  keep(frames, summary)
  const times = `95 % within ${rounded(p95Ms)} ms, longest ${rounded(summary.maxMs)} ms`
  console.info(`${TAG} "${layer}" ${summary.frames} frames · ${times}`)
}

/** Measures the frames of a build for as long as its pieces are drawn. */
export function watchBuildFrames(pieces: Container, layer: string): void {
  let intervals: number[] = []
  let last = 0
  let timer: ReturnType<typeof setTimeout> | undefined
  const finish = () => {
    if (timer === undefined) return
    clearTimeout(timer)
    timer = undefined
    if (intervals.length >= 2) summarize(layer, intervals)
    intervals = []
  }
  pieces.onRender = () => {
    if (!pieces.visible) return
    const now = performance.now()
    if (timer !== undefined) intervals.push(now - last)
    last = now
    clearTimeout(timer)
    timer = setTimeout(finish, QUIET_MS)
  }
  pieces.once('destroyed', finish)
}
