import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { HeskSlide, PresentationTimeline } from '../../model/records.ts'
import { CuePlayer } from './CuePlayer.ts'
import { resolvePresentationTimeline } from './resolveTimeline.ts'
import { orderKeyOf, type TimedFile } from './spans.ts'

beforeEach(() => void vi.useFakeTimers({ now: 0 }))
afterEach(() => void vi.useRealTimers())

interface Cue {
  atMs: number
  clear?: string
}
function play(times: (number | Cue)[], endMs: number, loop = false) {
  const fired: string[] = []
  const player = new CuePlayer<Cue>({
    now: () => Date.now(),
    leadMs: () => 100,
    fire: (_cue, index, dueAt, lateMs) => void fired.push(`${index} due ${dueAt}${lateMs ? ` late ${lateMs}` : ''}`),
    onEnd: () => void fired.push('end'),
  })
  player.play({
    presentationId: 'p',
    cues: times.map((at) => (typeof at === 'number' ? { atMs: at } : at)),
    endMs,
    loop,
  })
  return { player, fired }
}

it('fires each cue one lead ahead, and none twice after a pause', () => {
  const { player, fired } = play([0, 0, 1000], 2000)
  vi.advanceTimersByTime(600)
  player.pause()
  vi.advanceTimersByTime(10_000)
  player.resume()
  vi.advanceTimersByTime(1500)
  expect(fired).toEqual(['0 due 100', '1 due 100', '2 due 11100', 'end'])
})

it('loops without lateness, skips the passes of a long sleep, and ends a loop that has no length', () => {
  const { fired } = play([0, 4000], 5000, true)
  vi.advanceTimersByTime(5000)
  vi.setSystemTime(5000 + 3_596_300)
  vi.advanceTimersByTime(4000)
  expect(fired).toEqual(['0 due 100', '1 due 4100', '0 due 5100', '0 due 3605100 late 300'])
  vi.setSystemTime(0)
  const empty = play([0], 0, true)
  vi.advanceTimersByTime(100)
  expect(empty.fired).toEqual(['0 due 100', 'end'])
})

it('shows the last slide that a sleep missed, also when it was cleared since', () => {
  const { fired } = play([0, 1000, 2000, { atMs: 3000, clear: 'overlays' }], 60_000)
  vi.setSystemTime(10_000)
  vi.advanceTimersByTime(1000)
  expect(fired.map((line) => line[0])).toEqual(['0', '2', '3'])
})

const recorded: PresentationTimeline = {
  orderKey: orderKeyOf(['A', 'B', 'C']),
  cues: [
    { id: 'a', atMs: 0, slideId: 'A' },
    { id: 'a1', atMs: 2000, slideId: 'A', buildStep: 1 },
    { id: 'b', atMs: 5000, slideId: 'B' },
    { id: 'c', atMs: 9000, slideId: 'C' },
  ],
  clearCues: [{ id: 'x', atMs: 11_000, kind: 'all' }],
  endMs: 12_000,
}
const fileOf = (ids: string, more: Partial<TimedFile> = {}): TimedFile => ({
  id: 'file',
  slides: ids.split('').map((id, order) => ({ id, order, variants: {} }) as HeskSlide),
  timeline: recorded,
  ...more,
})
const split = { id: 'a1', atMs: 2000, slideId: 'A', continues: true }
const short = { id: 's', name: 'Short ', slideIds: ['B', 'B'] }
const dropped = 'Clear commands from the recording were dropped — the order changed since'

it.each([
  ['as recorded', fileOf('ABC'), null, 'a 0, a1 2000, b 5000, c 9000, 12000', []],
  [
    'in another order',
    fileOf('CAD'),
    null,
    'c 0, a 3000, a1 5000, remap-2 8000, 16000',
    ['Presentation edited since recording — 1 slide on default timing', dropped],
  ],
  [
    'with all parts of a slide that was split',
    fileOf('CA', { timeline: { ...recorded, cues: recorded.cues.with(1, split), clearCues: [] } }),
    null,
    'c 0, a 3000, a1 5000, 8000',
    ['Presentation edited since recording — timing re-mapped by slide'],
  ],
  [
    'with a slide that comes more often',
    fileOf('ABC', { arrangements: [{ ...short, timeline: recorded }] }),
    { ref: { arrangement: 'Short' } },
    'b 0, b~1 4000, 8000',
    ['Arrangement edited since recording — timing re-mapped by slide', dropped],
  ],
  [
    "without the timing of the deck or of another arrangement's week",
    fileOf('ABC', { arrangements: [short] }),
    { ref: { arrangement: 'Short' }, timingOverride: { timeline: recorded, fileId: 'file', arrangement: null } },
    'derived-0 0, derived-1 8000, 16000',
    ["This week's timing was made for a different presentation or arrangement — ignored."],
  ],
  [
    'with slides that are gone',
    fileOf('BC', { timeline: { cues: recorded.cues, endMs: 10 } }),
    null,
    'b 5000, c 9000, 9000',
    ['2 cues name slides no longer in the presentation — the previous slide holds'],
  ],
])('resolves a timing %s', (_name, file, item, times, notes) => {
  const resolved = resolvePresentationTimeline(file, item)
  const starts = resolved.spans.map(({ cueId, startMs }) => `${cueId} ${startMs}`)
  expect([[...starts, resolved.endMs].join(', '), resolved.notes]).toEqual([times, notes])
})
