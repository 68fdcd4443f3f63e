import { withFreshFillIds } from '../../layers/copies.ts'
import { generateUuid } from '../../model/ids.ts'
import type { PresentationTimeline, StoreSlide, StoreVariant, TimelineCue } from '../../model/records.ts'
import { mapSlideLayers } from '../../model/variantLayers.ts'
import { editTiming, snapTime } from './editing.ts'
import { clipOfLayers, withClipPoints, withoutClipFade } from './slideClip.ts'
import { continuesShowing } from './spans.ts'

/** Each edit answers another one, or null when it would change nothing. New slides are those of new ids. */
export interface TimelineEditResult {
  slides: readonly StoreSlide[]
  timeline: PresentationTimeline
}
export interface TimelineClip {
  slideId: string
  startMs: number
  endMs: number
  /** The first shows the slide, the others its further steps. */
  cues: TimelineCue[]
}
const { minSpanMs } = editTiming

export function clipsOfTimeline({ cues, endMs }: PresentationTimeline): TimelineClip[] {
  const clips: TimelineClip[] = []
  for (const [index, cue] of cues.entries()) {
    if (!continuesShowing(cues[index - 1], cue))
      clips.push({ slideId: cue.slideId, startMs: cue.atMs, endMs, cues: [] })
    clips.at(-1)!.cues.push(cue)
    clips.at(-1)!.endMs = cues[index + 1]?.atMs ?? endMs
  }
  return clips
}
export const cutPointsOf = (timeline: PresentationTimeline): number[] => [
  ...clipsOfTimeline(timeline).map(({ startMs }) => startMs),
  timeline.endMs,
]

const slideOf = ({ slides }: TimelineEditResult, clip: TimelineClip | undefined) =>
  slides.find(({ id }) => id === clip?.slideId)
const replacing = (slides: readonly StoreSlide[], ...changed: StoreSlide[]) =>
  slides.map((slide) => changed.find(({ id }) => id === slide.id) ?? slide)
const inOrder = (cues: TimelineCue[]) => cues.toSorted((a, b) => a.atMs - b.atMs)
const entering = ({ continues: _continues, ...cue }: TimelineCue): TimelineCue => cue

/** All that lies at or after a time comes later, clears too; nothing goes before `floorMs`. */
function rippled(timeline: PresentationTimeline, fromMs: number, byMs: number, floorMs = 0): PresentationTimeline {
  const move = <Cue extends { atMs: number }>(cue: Cue) =>
    cue.atMs >= fromMs ? { ...cue, atMs: Math.max(floorMs, cue.atMs + byMs) } : cue
  const { cues, clearCues, endMs } = timeline
  return {
    ...timeline,
    cues: cues.map(move),
    ...(clearCues && { clearCues: clearCues.map(move) }),
    endMs: endMs + byMs,
  }
}

/** How far its in point can still go back. */
function headroomMs(slide: StoreSlide): number {
  const clip = clipOfLayers(slide.layers)
  return clip ? Math.floor((clip.startTime * 1000) / clip.rate) : Infinity
}

function withTransition(slide: StoreSlide, transition: StoreVariant['transition'] | null): StoreSlide {
  const variants = Object.entries(slide.variants).map(
    ([key, { transition: _old, ...variant }]) => [key, transition ? { ...variant, transition } : variant] as const,
  )
  return { ...slide, variants: Object.fromEntries(variants) }
}

export function bladeTimeline(doc: TimelineEditResult, time: number): TimelineEditResult | null {
  const [atMs, { timeline, slides }] = [Math.round(time), doc]
  const clip = clipsOfTimeline(timeline).find(
    ({ startMs, endMs }) => atMs >= startMs + minSpanMs && atMs <= endMs - minSpanMs,
  )
  const slide = slideOf(doc, clip)
  if (!clip || !slide || clip.cues.some((cue) => cue.atMs === atMs)) return null
  const { buildStep } = clip.cues.findLast((cue) => cue.atMs < atMs)!
  const cut = { id: generateUuid(), atMs, slideId: slide.id, continues: true, ...(buildStep && { buildStep }) }
  if (!clipOfLayers(slide.layers)) return { slides, timeline: { ...timeline, cues: inOrder([...timeline.cues, cut]) } }

  const offsetMs = atMs - clip.startMs
  const first = withoutClipFade(withClipPoints(slide, 0, offsetMs), 'fadeOut')
  const second = withClipPoints(mapSlideLayers(slide, withFreshFillIds), offsetMs, clip.endMs - clip.startMs)
  const rest = withoutClipFade(second, 'fadeIn')
  const copy = { ...withTransition(rest, { type: 'cut', durationMs: 0 }), id: generateUuid() }
  const cues = timeline.cues.map((cue) =>
    clip.cues.includes(cue) && cue.atMs > atMs ? { ...cue, slideId: copy.id } : cue,
  )
  return {
    slides: slides.flatMap((one) => (one === slide ? [first, copy] : one)),
    timeline: { ...timeline, cues: inOrder([...cues, { ...cut, slideId: copy.id }]) },
  }
}

/** A positive change makes "out" longer and "in" shorter. */
export function rippleTrimTimeline(
  doc: TimelineEditResult,
  index: number,
  edge: 'in' | 'out',
  change: number,
): TimelineEditResult | null {
  const clip = clipsOfTimeline(doc.timeline)[index]
  const slide = slideOf(doc, clip)
  if (!clip || !slide) return null
  const { startMs, endMs, cues } = clip
  const lengthMs = endMs - startMs
  if (edge === 'out') {
    const byMs = Math.max(Math.round(change), cues.at(-1)!.atMs + minSpanMs - endMs)
    return byMs
      ? {
          slides: replacing(doc.slides, withClipPoints(slide, 0, lengthMs + byMs)),
          timeline: rippled(doc.timeline, endMs, byMs),
        }
      : null
  }
  const byMs = Math.max(
    -headroomMs(slide),
    Math.min(Math.round(change), (cues[1]?.atMs ?? endMs) - startMs - minSpanMs),
  )
  return byMs
    ? {
        slides: replacing(doc.slides, withClipPoints(slide, byMs, lengthMs)),
        timeline: rippled(doc.timeline, startMs + 1, -byMs, startMs),
      }
    : null
}

function aroundCut(doc: TimelineEditResult, cut: number) {
  const [a, b] = clipsOfTimeline(doc.timeline).slice(cut, cut + 2)
  const [before, after] = [slideOf(doc, a), slideOf(doc, b)]
  return a && b && before && after ? { a, b, before, after } : null
}
const withCue = (timeline: PresentationTimeline, cue: TimelineCue) => ({
  ...timeline,
  cues: timeline.cues.map((one) => (one.id === cue.id ? cue : one)),
})

export function rollTimelineCut(doc: TimelineEditResult, cut: number, change: number): TimelineEditResult | null {
  const around = aroundCut(doc, cut)
  if (!around) return null
  const { a, b, before, after } = around
  const least = Math.max(a.cues.at(-1)!.atMs + minSpanMs - b.startMs, before === after ? -Infinity : -headroomMs(after))
  const most = (b.cues[1]?.atMs ?? b.endMs) - minSpanMs - b.startMs
  const byMs = Math.min(most, Math.max(least, Math.round(change)))
  if (least > most || !byMs) return null
  const trimmed =
    before === after
      ? []
      : [withClipPoints(before, 0, a.endMs - a.startMs + byMs), withClipPoints(after, byMs, b.endMs - b.startMs)]
  return {
    slides: replacing(doc.slides, ...trimmed),
    timeline: withCue(doc.timeline, { ...b.cues[0]!, atMs: b.startMs + byMs }),
  }
}

export function setTimelineCutTransition(
  doc: TimelineEditResult,
  cut: number,
  transition: { type: string; durationMs?: number } | null,
): TimelineEditResult | null {
  const around = aroundCut(doc, cut)
  if (!around || around.before === around.after) return null
  const { b, after } = around

  const durationMs = Math.max(0, Math.min(Math.round(transition?.durationMs ?? 0), b.endMs - b.startMs))
  const fitted = transition && { ...transition, durationMs }
  return {
    slides: replacing(doc.slides, withTransition(after, fitted)),
    timeline: transition?.type === 'cut' ? doc.timeline : withCue(doc.timeline, entering(b.cues[0]!)),
  }
}

/** At the cut nearest to the time, the earlier of two; in the deck before the slide that stood there, if that is new. */
export function insertSlideIntoTimeline(
  doc: TimelineEditResult,
  slide: StoreSlide,
  time: number,
  length: number,
): TimelineEditResult {
  const timeline = doc.timeline.cues.length ? doc.timeline : { ...doc.timeline, endMs: 0 }
  const atMs = snapTime(time, cutPointsOf(timeline), Infinity)
  const next = timeline.cues.find((cue) => cue.atMs === atMs)
  const moved = rippled(
    next ? withCue(timeline, entering(next)) : timeline,
    atMs,
    Math.max(minSpanMs, Math.round(length)),
  )
  const earlier = timeline.cues.filter((cue) => cue.atMs < atMs)
  const placeOf = (cue: TimelineCue | undefined) => doc.slides.findIndex(({ id }) => id === cue?.slideId)
  // Between two parts of one slide it comes after that, as it does on the timeline.
  const hasBegun = earlier.some(({ slideId }) => slideId === next?.slideId)
  const place = hasBegun ? placeOf(earlier.at(-1)) + 1 : placeOf(next)
  return {
    slides: doc.slides.toSpliced(place < 0 ? doc.slides.length : place, 0, slide),
    timeline: { ...moved, cues: inOrder([...moved.cues, { id: generateUuid(), atMs, slideId: slide.id }]) },
  }
}

/** What follows closes the gap. Its slide leaves too, unless another clip shows it. */
export function removeTimelineClip({ slides, timeline }: TimelineEditResult, index: number): TimelineEditResult | null {
  const clip = clipsOfTimeline(timeline)[index]
  if (!clip) return null
  const cues = timeline.cues
    .filter((cue) => !clip.cues.includes(cue))
    .map((cue) => (cue.atMs === clip.endMs ? entering(cue) : cue))
  const clearCues = timeline.clearCues?.filter(({ atMs }) => atMs < clip.startMs || atMs >= clip.endMs)
  return {
    slides: cues.some(({ slideId }) => slideId === clip.slideId)
      ? slides
      : slides.filter(({ id }) => id !== clip.slideId),
    timeline: rippled({ ...timeline, cues, ...(clearCues && { clearCues }) }, clip.endMs, clip.startMs - clip.endMs),
  }
}
