import { slideBuildStepCount } from '../../layers/buildSteps.ts'
import { pickVariantEntry } from '../../model/pickVariantEntry.ts'
import { normalizePresentationSettings } from '../../model/presentationSettings.ts'
import type { HeskFile, HeskSlide, TimelineCue } from '../../model/records.ts'

/** What timing needs of a presentation, in its file or in the editor. */
export type TimedFile = Pick<HeskFile, 'id' | 'slides' | 'arrangements' | 'timeline' | 'presentationSettings'>
export interface TimingOptions {
  /** For a presentation that is in no playlist. */
  arrangement?: string | null | undefined
  clipLengthMs?: (slideId: string) => number | null | undefined
}

/** A stretch of time in which one slide, or one step of it, is shown. */
export interface TimelineSpan {
  cueId: string
  slideId: string
  buildStep?: number
  startMs: number
  endMs: number
  lengthFrom: 'cue' | 'slide' | 'clip' | 'interval'
  continues?: boolean
}

export const orderKeyOf = (slideIds: readonly string[]): string => JSON.stringify(slideIds)

/** In the order of their times, without those that name no slide or time. */
export const normalizeCues = (cues: readonly TimelineCue[] | undefined): TimelineCue[] =>
  (Array.isArray(cues) ? (cues as TimelineCue[]) : [])
    .filter((cue) => typeof cue?.slideId === 'string' && cue.slideId && Number.isFinite(cue.atMs))
    .map((cue) => ({ ...cue, atMs: Math.max(0, Math.round(cue.atMs)) }))
    .sort((a, b) => a.atMs - b.atMs)

export const spansOfCues = (cues: readonly TimelineCue[], endMs: number): TimelineSpan[] =>
  cues.map(({ id, slideId, buildStep, atMs, continues }, index) => ({
    cueId: id,
    slideId,
    ...(buildStep !== undefined && { buildStep }),
    startMs: atMs,
    endMs: cues[index + 1]?.atMs ?? endMs,
    lengthFrom: 'cue',
    ...(continues && { continues }),
  }))

export function defaultLengthOf(file: TimedFile, slide: HeskSlide, { clipLengthMs }: TimingOptions = {}) {
  if (slide.displayDurationMs) return { lengthMs: slide.displayDurationMs, lengthFrom: 'slide' as const }
  const clipMs = Math.round(clipLengthMs?.(slide.id) ?? 0)
  if (clipMs > 0) return { lengthMs: clipMs, lengthFrom: 'clip' as const }
  const { intervalMs } = normalizePresentationSettings(file.presentationSettings).autoAdvance
  return { lengthMs: intervalMs, lengthFrom: 'interval' as const }
}

/** A slide's steps share its time evenly. An overlay takes no slide's place, and so no time. */
export function defaultSpans(
  file: TimedFile,
  slide: HeskSlide | undefined,
  { startMs, id }: { startMs: number; id: string },
  options?: TimingOptions,
): TimelineSpan[] {
  if (!slide || slide.tier === 'overlay') return []
  const { lengthMs, lengthFrom } = defaultLengthOf(file, slide, options)
  const count = slideBuildStepCount(pickVariantEntry(slide, slide.primaryFormatId)?.[1].layers ?? []) + 1
  const at = (step: number) => startMs + Math.round((step * lengthMs) / count)
  return Array.from({ length: count }, (_, step) => ({
    cueId: step ? `${id}-${step}` : id,
    slideId: slide.id,
    ...(count > 1 && { buildStep: step }),
    startMs: at(step),
    endMs: at(step + 1),
    lengthFrom,
  }))
}

/** One time that a slide was on the screen, with its steps. */
export interface RecordedShowing {
  slideId: string
  startMs: number
  lengthMs: number
  cues: { id: string; offsetMs: number; buildStep?: number; continues?: boolean }[]
}
export const continuesShowing = (
  before: Pick<TimelineCue, 'slideId' | 'buildStep'> | undefined,
  cue: Pick<TimelineCue, 'slideId' | 'buildStep'>,
): boolean => before?.slideId === cue.slideId && (cue.buildStep ?? 0) > (before.buildStep ?? 0)

export function segmentRecordedShowings(cues: readonly TimelineCue[], endMs: number): RecordedShowing[] {
  const showings: RecordedShowing[] = []
  for (const [index, cue] of cues.entries()) {
    const { id, slideId, atMs, buildStep, continues } = cue
    const before = cues[index - 1]
    // A cut leaves the slide on the screen: what lies behind it belongs to the same showing.
    const isCut = continues === true && before?.slideId === slideId
    if (!isCut && !continuesShowing(before, cue)) showings.push({ slideId, startMs: atMs, lengthMs: 0, cues: [] })
    const showing = showings.at(-1)!
    showing.cues.push({
      id,
      offsetMs: atMs - showing.startMs,
      ...(buildStep !== undefined && { buildStep }),
      ...(isCut && { continues }),
    })
    showing.lengthMs = Math.max(0, (cues[index + 1]?.atMs ?? endMs) - showing.startMs)
  }
  return showings
}

/** Lays the times that slides had in a recording end to end in another order. */
export function remapRecordedTiming(
  file: TimedFile,
  timeline: { endMs: number },
  cues: readonly TimelineCue[],
  order: readonly string[],
  options?: TimingOptions,
): { spans: TimelineSpan[]; endMs: number; defaulted: number } {
  const showings = segmentRecordedShowings(cues, timeline.endMs)
  const slides = new Map(file.slides.map((slide) => [slide.id, slide]))
  const spans: TimelineSpan[] = []
  let defaulted = 0
  for (const [position, slideId] of order.entries()) {
    const startMs = spans.at(-1)?.endMs ?? 0
    const own = showings.filter((showing) => showing.slideId === slideId)
    const appearance = order.slice(0, position).filter((id) => id === slideId).length
    const showing = own[appearance] ?? own.at(-1)
    if (!showing) {
      const usual = defaultSpans(file, slides.get(slideId), { startMs, id: `remap-${position}` }, options)
      if (usual.length) defaulted++
      spans.push(...usual)
      continue
    }
    const mark = appearance < own.length ? '' : `~${appearance}`
    const moved = showing.cues.map((cue) => ({ ...cue, id: cue.id + mark, slideId, atMs: startMs + cue.offsetMs }))
    spans.push(...spansOfCues(moved, startMs + showing.lengthMs))
  }
  return { spans, endMs: spans.at(-1)?.endMs ?? 0, defaulted }
}
