/*
 * Tests the parts of the plate code that need no GPU: rectangles, packing, the byte tables for the
 * programs, the decoding of what is read back, the cache, the scheduler and the log line. Time is
 * faked for each test, so the scheduler tests move frame by frame through
 * advanceTimersByTimeAsync. The small Job class plays a bake by giving prepared answers.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { SlicedJob, StepAnswer } from './bake.ts'
import { formatBakeLogLine } from './bakeLog.ts'
import { BakeScheduler } from './BakeScheduler.ts'
import { packShelfPages, packShelves } from './packing.ts'
import { PlateCache } from './PlateCache.ts'
import { clampRect, emptyRect, expandRect, hasUncoveredInk, unionRect, type Rect } from './rects.ts'
import { decodeInkReadback, encodeCandidates, jfaSteps, writeTexel } from './tables.ts'

const rect = (x0: number, y0: number, x1: number, y1: number): Rect => ({ x0, y0, x1, y1 })
/**
 * Edges that only touch don't count, since x1 and y1 lie just outside a rectangle.
 */
const overlap = (a: Rect, b: Rect) => a.x0 < b.x1 && b.x0 < a.x1 && a.y0 < b.y1 && b.y0 < a.y1

it('keeps empty rectangles empty, and finds ink that none of them covers', () => {
  expect(clampRect(rect(-5, 2, 4, 9), 3, 5)).toEqual(rect(0, 2, 3, 5))
  expect(clampRect(rect(10, 0, 20, 5), 8, 8)).toEqual(emptyRect)
  expect(expandRect(emptyRect, 9, 1, 1)).toEqual(emptyRect)
  expect(unionRect(emptyRect, emptyRect)).toEqual(emptyRect)
  expect(hasUncoveredInk(rect(0, 0, 20, 10), [rect(0, 0, 20, 10)])).toBe(false)
  // The rectangle ends at 17 of 20, and the three columns left over are enough to be found.
  expect(hasUncoveredInk(rect(0, 0, 20, 10), [rect(0, 0, 17, 10)])).toBe(true)
})

it('packs pieces without overlaps, on pages where one sheet is too small', () => {
  const sizes = Array.from({ length: 40 }, (_, index) => rect(0, 0, 10 + (index % 7) * 3, 8 + (index % 5) * 4))
  // The empty rectangle goes last, so the indices of the others still match their origins.
  const sheet = packShelves([...sizes, emptyRect], 2, 400, 400)!
  const placed = sizes.map((one, index) => expandRect(one, 0, sheet.origins[index]!.x, sheet.origins[index]!.y))
  expect(placed.some((one, index) => placed.slice(index + 1).some((other) => overlap(one, other)))).toBe(false)
  expect(placed.every((one) => one.x1 + 2 <= sheet.width && one.y1 + 2 <= sheet.height)).toBe(true)
  // With padding the forty pieces cover 14970 pixels, so the sheet is made 141 wide and would have
  // to be more than 100 high, far above the 40 allowed.
  expect(packShelves(sizes, 2, 400, 40)).toBeNull()
  const { pages, placements } = packShelfPages(sizes, 2, 80)!
  expect(pages.length).toBeGreaterThan(1)
  expect(pages.every(({ width, height }) => width <= 80 && height <= 80)).toBe(true)
  for (const [index, spot] of placements.entries()) {
    const { width, height } = pages[spot!.page]!
    // Strictly less, because the padding of 2 has to follow the piece on both axes.
    expect([spot!.x + sizes[index]!.x1 < width, spot!.y + sizes[index]!.y1 < height]).toEqual([true, true])
  }
  // 78 and twice the padding make 82, more than the edge of 80; 76 would be the widest that fits.
  expect(packShelfPages([rect(0, 0, 78, 5)], 2, 80)).toBeNull()
})

it('stores what the programs read', () => {
  const bytes = new Uint8Array(8)
  // Two numbers of 16 bits fill a texel, the low byte first. Numbers out of range are clamped:
  // 70000 is stored as 65535 and -4 as 0.
  writeTexel(bytes, 0, 0x1234, 0xabcd)
  writeTexel(bytes, 1, 70_000, -4)
  expect([...bytes]).toEqual([0x34, 0x12, 0xcd, 0xab, 255, 255, 0, 0])
  // The steps halve from a power of two that is no less than the given distance, here 8 for 5, and
  // one more step of 1 follows at the end.
  expect([jfaSteps(0), jfaSteps(5), jfaSteps(64)]).toEqual([
    [1, 1],
    [8, 4, 2, 1, 1],
    [64, 32, 16, 8, 4, 2, 1, 1],
  ])
  // Thirty pieces lie on the same spot, each reaching into both columns of the table. The count in
  // the first row stops at 15, which together with the count itself fills the 16 rows.
  const crowded = encodeCandidates(
    Array.from({ length: 30 }, () => rect(0, 0, 40, 8)),
    64,
    32,
  )
  expect([crowded.width, crowded.height, crowded.bytes[0], crowded.bytes[4]]).toEqual([2, 16, 15, 15])
})

it('reads the ink boxes in either order of the channels', () => {
  const rgba = new Uint8Array(32)
  // A box takes two neighbouring texels, first left and right, then top and bottom, so these two
  // give 3, 4, 300, 9.
  writeTexel(rgba, 0, 3, 300)
  writeTexel(rgba, 1, 4, 9)
  // With a stride of 16 bytes a row has four texels, so number 4 starts the second row. Its end
  // isn't beyond its start, which makes the box empty.
  writeTexel(rgba, 4, 7, 7)
  // Swaps bytes 0 and 2 of each texel, red and blue, and leaves the odd ones, green and alpha, in
  // place.
  const bgra = rgba.map((_value, index) => rgba[index % 2 ? index : index ^ 2]!)
  const boxes = [
    [rect(3, 4, 300, 9), emptyRect],
    [emptyRect, emptyRect],
  ]
  expect(decodeInkReadback({ bytes: rgba, stride: 16, bgra: false }, 2, 2)).toEqual(boxes)
  expect(decodeInkReadback({ bytes: bgra, stride: 16, bgra: true }, 2, 2)).toEqual(boxes)
})

it('ends plates only when nobody holds them, the longest unused first', () => {
  const cache = new PlateCache<{ bytes: number; destroy: () => void }>(100)
  const plates = (bytes = 40) => ({ bytes, destroy: vi.fn() })
  const ended = (...all: ReturnType<typeof plates>[]) => all.map(({ destroy }) => destroy.mock.calls.length)
  const [shared, newer, idle, late, last] = [plates(), plates(), plates(), plates(), plates()]
  cache.insert('text', shared)
  expect(cache.acquire('text')).toBe(shared)
  // Takes over the key while the old plate is still held twice, by its insert and by acquire. So
  // the first release below must not end it, and the second must.
  cache.insert('text', newer, 0)
  cache.release(shared)
  expect(ended(shared)).toEqual([0])
  cache.release(shared)
  expect([ended(shared, newer), cache.acquire('text')]).toEqual([[1, 0], newer])
  cache.insert('idle', idle, 0)
  // Three plates of 40 would make 120 of 100 bytes, so the idle one, which nobody holds, has to
  // go. 80 remain, which leaves room for 20 but not for 21.
  cache.insert('late', late)
  expect([ended(newer, idle, late), cache.fits(20), cache.fits(21)]).toEqual([[0, 1, 0], true, false])
  // Now all three are held, so none may be ended and the total goes over the limit.
  cache.insert('last', last)
  expect([ended(newer, late, last), cache.totalBytes]).toEqual([[0, 0, 0], 120])
})

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

class Job implements SlicedJob {
  phase = 'work'
  waiting: Promise<unknown> | null = null
  cancel = vi.fn()
  steps = 0
  constructor(private readonly answers: (StepAnswer | Error)[]) {}
  step(): StepAnswer {
    // A job that has run out of answers is done, so a list of one answer makes two steps.
    const answer = this.answers[this.steps++] ?? 'done'
    if (answer instanceof Error) throw answer
    return answer
  }
}
const createScheduler = () =>
  new BakeScheduler({
    // The faked clock stands still while steps run, so a slice here ends by what a step answers
    // and not by the budget.
    now: () => Date.now(),
    slot: () => new Promise((resolve) => setTimeout(resolve, 16)),
    withLock: async (work) => work(),
    budgetMs: 4,
  })

it('gives the frame back after work for the GPU, and lets others go on while one waits for it', async () => {
  const scheduler = createScheduler()
  const first = new Job(['more', 'yield', 'wait'])
  let arrive = () => {}
  first.waiting = new Promise<void>((resolve) => {
    arrive = resolve
  })
  const second = new Job(['yield'])
  const runs = [scheduler.run('first', first, 1000), scheduler.run('second', second, 1000)]
  await vi.advanceTimersByTimeAsync(16)
  // The first frame goes on after more and stops at yield, before the second job gets a turn.
  expect([first.steps, second.steps]).toEqual([2, 0])
  await vi.advanceTimersByTimeAsync(32)
  // In the next two frames the first job begins to wait, and the second needs both its steps, a
  // yield and the end.
  expect([first.steps, second.steps]).toEqual([3, 2])
  arrive()
  await vi.advanceTimersByTimeAsync(32)
  expect(await Promise.all(runs.map(({ done }) => done))).toEqual(['done', 'done'])
  // The slices of the first job are more with yield, then wait, then the step that ends it.
  expect([runs[0]!.stats.slices, scheduler.size]).toEqual([3, 0])
})

it('gives up a bake that takes too long, even while it waits, and one that fails', async () => {
  const scheduler = createScheduler()
  const stuck = new Job(['wait'])
  // Never resolves, so only the deadline can end this job.
  stuck.waiting = new Promise(() => {})
  const late = scheduler.run('stuck', stuck, 500)
  await vi.advanceTimersByTimeAsync(600)
  expect([await late.done, stuck.cancel.mock.calls.length]).toEqual(['deadline', 1])
  const broken = scheduler.run('broken', new Job([new Error('context lost')]), 500)
  await vi.advanceTimersByTimeAsync(32)
  expect([await broken.done, String(broken.error())]).toEqual(['failed', 'Error: context lost'])
})

it('tells what a bake cost', () => {
  const record = { layer: 'Verse', granularity: 'word', units: 8, rows: 3, cpuMs: 12.34, gpuMs: null, passes: 30 }
  const sizes = { cacheHit: false, backend: 'webgl' as const, plateMB: 1.5, peakMB: 6, slices: 0, maxSliceMs: 0 }
  // The time on the CPU is rounded to one decimal, and a GPU time of null shows as dots.
  expect(formatBakeLogLine({ ...record, ...sizes })).toBe(
    '"Verse" 8 units by word · bake 12.3 ms CPU / … GPU · plates 1.5 MB (peak 6 MB) · 30 passes · webgl',
  )
  // A hit has baked nothing, so the times, the peak, the passes and the backend are left out.
  expect(formatBakeLogLine({ ...record, ...sizes, cacheHit: true })).toBe(
    '"Verse" 8 units by word · cache hit · plates 1.5 MB',
  )
})
