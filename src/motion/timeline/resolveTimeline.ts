import { findArrangement, resolveArrangementSlides } from '../../content/songs/arrangements.ts'
import type { Arrangement, ClearCue, PresentationTimeline, TimingOverride } from '../../model/records.ts'
import {
  defaultSpans,
  normalizeCues,
  orderKeyOf,
  remapRecordedTiming,
  spansOfCues,
  type TimedFile,
  type TimelineSpan,
  type TimingOptions,
} from './spans.ts'

export interface ResolvedTimeline {
  source: string
  from: 'override' | 'arrangement' | 'deck' | 'derived'
  spans: TimelineSpan[]
  endMs: number
  loop: boolean
  arrangement: string | null
  recordedAt?: string
  /** For the operator. */
  notes: string[]
  clearCues: ClearCue[]
}
/** What timing needs of a playlist's item. */
export interface TimedItem {
  ref?: { arrangement?: string }
  timingOverride?: TimingOverride
}
type Timing = Pick<ResolvedTimeline, 'spans' | 'endMs' | 'notes' | 'clearCues'>

/** The ids of the slides in the order in which they are played. */
export const slideOrderOf = (file: TimedFile, arrangement?: string | null): string[] =>
  resolveArrangementSlides(
    file.slides.toSorted((a, b) => a.order - b.order),
    file.arrangements,
    arrangement,
    file.id,
  ).map(({ id }) => id)

function derive(file: TimedFile, order: string[], options: TimingOptions): Timing {
  const slides = new Map(file.slides.map((slide) => [slide.id, slide]))
  const spans: TimelineSpan[] = []
  for (const [position, id] of order.entries())
    spans.push(
      ...defaultSpans(file, slides.get(id), { startMs: spans.at(-1)?.endMs ?? 0, id: `derived-${position}` }, options),
    )
  return { spans, endMs: spans.at(-1)?.endMs ?? 0, notes: [], clearCues: [] }
}

function remapNotes(label: string, defaulted: number, hadClears: boolean): string[] {
  const change = defaulted
    ? `${defaulted} ${defaulted === 1 ? 'slide' : 'slides'} on default timing`
    : 'timing re-mapped by slide'
  const dropped = hadClears ? ['Clear commands from the recording were dropped — the order changed since'] : []
  return [`${label} edited since recording — ${change}`, ...dropped]
}

function fit(
  file: TimedFile,
  timeline: PresentationTimeline,
  order: string[],
  label: string,
  options: TimingOptions,
): Timing {
  const cues = normalizeCues(timeline.cues)
  const endMs = Math.max(timeline.endMs || 0, cues.at(-1)?.atMs ?? 0)
  const clears = Array.isArray(timeline.clearCues) ? timeline.clearCues : []
  if (timeline.orderKey && timeline.orderKey !== orderKeyOf(order)) {
    const { defaulted, ...remapped } = remapRecordedTiming(file, { endMs }, cues, order, options)
    return { ...remapped, notes: remapNotes(label, defaulted, clears.length > 0), clearCues: [] }
  }
  const known = new Set(file.slides.map(({ id }) => id))
  const kept = cues.filter(({ slideId }) => known.has(slideId))
  const gone = cues.length - kept.length
  const named = gone === 1 ? '1 cue names a slide' : `${gone} cues name slides`
  return {
    spans: spansOfCues(kept, endMs),
    endMs,
    notes: gone ? [`${named} no longer in the presentation — the previous slide holds`] : [],
    clearCues: clears.filter((cue) => cue?.atMs >= 0 && cue.atMs <= endMs),
  }
}

function choose(file: TimedFile, arrangement: Arrangement | undefined, override: TimingOverride | undefined) {
  const name = arrangement?.name.trim() ?? null
  const isMeant = (override?.fileId ?? file.id) === file.id && (override?.arrangement ?? null) === name
  if (override?.timeline && isMeant) return { timeline: override.timeline, from: 'override' as const, notes: [] }
  const notes = override?.timeline
    ? ["This week's timing was made for a different presentation or arrangement — ignored."]
    : []
  return arrangement
    ? { timeline: arrangement.timeline, from: 'arrangement' as const, notes }
    : { timeline: file.timeline, from: 'deck' as const, notes }
}

/** The timing that applies, fitted to the slides as they are now. Never fails: what doesn't fit becomes a note. */
export function resolvePresentationTimeline(
  file: TimedFile,
  item?: TimedItem | null,
  options: TimingOptions = {},
): ResolvedTimeline {
  const applied = findArrangement(file.arrangements, item ? item.ref?.arrangement : options.arrangement)
  const arrangement = applied?.name.trim() ?? null
  const order = slideOrderOf(file, arrangement)
  const { timeline, from, notes } = choose(file, applied, item?.timingOverride)
  if (!timeline)
    return { ...derive(file, order, options), source: 'derived', from: 'derived', loop: false, arrangement, notes }
  const timing = fit(file, timeline, order, applied ? 'Arrangement' : 'Presentation', options)
  const { source = 'recorded', loop = false, recordedAt } = timeline
  return {
    ...timing,
    source,
    from,
    loop,
    arrangement,
    ...(recordedAt && { recordedAt }),
    notes: [...notes, ...timing.notes],
  }
}
