import type { Container, Renderer } from 'pixi.js'
import { nextFrame } from '../../assembly/frameBreaks.ts'
import { withRenderLock } from '../../gpu/renderLock.ts'
import type { PlacedSheet } from '../../text/glyphSheet.ts'
import { coarserGranularity } from '../unitSupport.ts'
import { LayerWentAway, startPlateBake, type PlateBakeInput, type PlateBakeJob, type UnitPlates } from './bake.ts'
import { postBuildNotice, recordBake, toMB, withdrawBuildNotices, type BakeRecord } from './bakeLog.ts'
import { BakeScheduler, type SliceStats } from './BakeScheduler.ts'
import type { BakeRow } from './layout.ts'
import { PlateCache } from './PlateCache.ts'
import { backendOf, isRendererAlive, largestTexture } from './readback.ts'

const CACHE_BYTES = 192 * 2 ** 20
const DEADLINE_MS = 10_000
const SLICE_MS = 4

export interface StyledUnitInput {
  renderer: Renderer
  root: Container
  rows: readonly BakeRow[]
  granularity: string
  /** Texts with the same key look alike. */
  cacheKey: string
  resolution: number
  glyphOrigin: { x: number; y: number }
  layerId: string
  layerName: string
  /** The pieces at a granularity; null when there are none or too many. */
  piecesAt(granularity: string): readonly PlacedSheet[] | null
  /** A slide on its way to the room can't wait for the GPU: it takes what there is. */
  mode: 'cached' | 'sliced' | 'now'
  /** Gets what was baked between frames. */
  onBaked: (plates: HeldPlates) => void
}
/** Whoever has them releases them. */
export interface HeldPlates {
  granularity: string
  plates: UnitPlates
  release(): void
}
interface State {
  cache: PlateCache
  scheduler: BakeScheduler
  /** Who waits for a bake. */
  pending: Map<string, StyledUnitInput[]>
  /** What could not be cut once is not tried again. */
  failed: Set<string>
}

const states = new WeakMap<Renderer, State>()

function stateOf(renderer: Renderer): State {
  const known = states.get(renderer)
  if (known) return known
  const scheduler = new BakeScheduler({
    now: () => performance.now(),
    slot: nextFrame,
    withLock: (work) => withRenderLock('styled-units', work),
    budgetMs: SLICE_MS,
  })
  const state = { cache: new PlateCache(CACHE_BYTES), scheduler, pending: new Map(), failed: new Set<string>() }
  states.set(renderer, state)
  return state
}

const phrases: Record<string, string> = { char: 'per letter', word: 'per word', line: 'per line' }

function notice({ layerId, layerName }: StyledUnitInput, cause: string, granularity: string, message: string): void {
  postBuildNotice(`${layerId}|${cause}|${granularity}`, layerName, message)
}
const warnOfFailure = (layerName: string, error: unknown) =>
  console.warn(`[styled-units] bake failed for "${layerName}"`, error)

/**
 * The painted text cut into pieces, as fine as asked for or as can be. "baking" when they come later, null when
 * there are none.
 */
export async function buildStyledUnits(input: StyledUnitInput): Promise<HeldPlates | 'baking' | null> {
  const { renderer, rows, mode } = input
  if (!rows.length) return null
  const { cache, pending, failed } = stateOf(renderer)
  for (let granularity = input.granularity; granularity !== 'block'; granularity = coarserGranularity(granularity)) {
    const key = `${input.cacheKey}|${granularity}|${input.resolution}`
    const held = hold(input, cache, key, granularity)
    if (held) {
      recordBake({ ...recordOf(input, granularity, held.plates), cacheHit: true })
      return held
    }
    if (failed.has(key)) continue
    if (mode === 'cached') return null
    if (mode === 'sliced' && pending.has(key)) {
      pending.get(key)!.push(input)
      return 'baking'
    }
    const phrase = phrases[granularity]
    const units = input.piecesAt(granularity)
    if (!units) {
      notice(input, 'cap', granularity, `has too many pieces to build ${phrase}; trying one step coarser`)
      continue
    }
    const isAbandoned = () => (pending.get(key) ?? [input]).every(({ root }) => root.destroyed)
    const job = start(input, { units, isAbandoned })
    if (job && mode === 'sliced') {
      void scheduleSlicedBake(input, key, granularity, job)
      return 'baking'
    }
    if (job && (await bakeNow(input, granularity, job))) {
      if (storeBakedPlates(input, key, granularity, job.result!)) return hold(input, cache, key, granularity)
      continue
    }
    notice(input, 'gpu', granularity, `couldn't bake ${phrase}; trying one step coarser`)
  }
  return null
}

function hold(input: StyledUnitInput, cache: PlateCache, key: string, granularity: string): HeldPlates | null {
  const plates = cache.acquire(key)
  if (!plates) return null
  if (granularity === input.granularity) withdrawBuildNotices(input.layerId)
  else notice(input, 'step', granularity, `builds per ${granularity} instead of per ${input.granularity}`)
  return { granularity, plates, release: () => cache.release(plates) }
}

function start(input: StyledUnitInput, bake: Pick<PlateBakeInput, 'units' | 'isAbandoned'>): PlateBakeJob | null {
  try {
    return startPlateBake({ ...input, ...bake, maxTexture: largestTexture(input.renderer) })
  } catch (error) {
    warnOfFailure(input.layerName, error)
    return null
  }
}

function recordOf({ layerName, renderer }: StyledUnitInput, granularity: string, plates: UnitPlates): BakeRecord {
  return {
    layer: layerName,
    granularity,
    units: plates.rows[0]?.plates.length ?? 0,
    rows: plates.rows.length,
    cpuMs: 0,
    gpuMs: null,
    passes: 0,
    cacheHit: false,
    backend: backendOf(renderer),
    plateMB: toMB(plates.bytes),
    peakMB: 0,
    slices: 0,
    maxSliceMs: 0,
  }
}

function record(input: StyledUnitInput, granularity: string, job: PlateBakeJob, stats: Omit<SliceStats, 'wallMs'>) {
  const { passes, peakBytes, gpuMs } = job.report!
  const { cpuMs, slices, maxSliceMs } = stats
  const known = recordOf(input, granularity, job.result!)
  recordBake({ ...known, cpuMs, slices, maxSliceMs, passes, peakMB: toMB(peakBytes) }, gpuMs)
}

async function bakeNow(input: StyledUnitInput, granularity: string, job: PlateBakeJob): Promise<boolean> {
  let cpuMs = 0
  try {
    for (;;) {
      const since = performance.now()
      const answer = job.step()
      cpuMs += performance.now() - since
      if (answer === 'done') break
      if (answer === 'wait') await job.waiting
    }
  } catch (error) {
    warnOfFailure(input.layerName, error)
    return false
  }
  record(input, granularity, job, { cpuMs, slices: 1, maxSliceMs: cpuMs })
  return true
}

/** False when they are too large to keep: then they are gone. */
function storeBakedPlates(input: StyledUnitInput, key: string, granularity: string, plates: UnitPlates): boolean {
  const { cache, failed } = stateOf(input.renderer)
  if (cache.fits(plates.bytes)) {
    cache.insert(key, plates, 0)
    return true
  }
  failed.add(key)
  const [size, cap] = [plates.bytes, cache.capBytes].map((bytes) => Math.round(toMB(bytes)))
  const over = `(${size} MB) are over the ${cap} MB cap; building one step coarser`
  notice(input, 'memory', granularity, `plates ${phrases[granularity]} ${over}`)
  plates.destroy()
  return false
}

async function scheduleSlicedBake(
  input: StyledUnitInput,
  key: string,
  granularity: string,
  job: PlateBakeJob,
): Promise<void> {
  const { cache, scheduler, pending, failed } = stateOf(input.renderer)
  pending.set(key, [input])
  const run = scheduler.run(key, job, DEADLINE_MS)
  const outcome = await run.done
  const waiting = pending.get(key) ?? []
  pending.delete(key)
  if (outcome === 'done') {
    record(input, granularity, job, run.stats)
    if (!storeBakedPlates(input, key, granularity, job.result!)) return
    await withRenderLock('styled-units:mount', () => {
      for (const one of waiting) {
        const held = hold(one, cache, key, granularity)
        if (held) one.onBaked(held)
      }
    })
    return
  }
  // A text that has left can be cut when its slide comes back.
  if (!isRendererAlive(input.renderer) || run.error() instanceof LayerWentAway) return
  failed.add(key)
  const phrase = phrases[granularity]
  if (outcome === 'deadline')
    notice(
      input,
      'deadline',
      granularity,
      `bake ${phrase} missed its ${DEADLINE_MS} ms deadline; it builds as one block`,
    )
  if (outcome !== 'failed') return
  warnOfFailure(input.layerName, run.error())
  notice(input, 'gpu', granularity, `couldn't bake ${phrase}; the next build tries one step coarser`)
}
