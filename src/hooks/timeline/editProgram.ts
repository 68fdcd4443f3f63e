import { timelineKinds } from '../../model/fileBuilders.ts'
import { pickVariantEntry } from '../../model/pickVariantEntry.ts'
import type { HeskSlide, PresentationTimeline, StoreFile, StoreSlide, StoreVariant } from '../../model/records.ts'
import { getVariantLayers } from '../../model/variantLayers.ts'
import { findVariantKey, placeKey } from '../../model/variantPlaces.ts'
import type { ResolvedTransition } from '../../motion/resolved.ts'
import { resolveSlideTransition, type TransitionRecord } from '../../motion/resolveTransition.ts'
import { resolvePresentationTimeline, type ResolvedTimeline } from '../../motion/timeline/resolveTimeline.ts'
import { clipLengthOfLayers, clipOfLayers, type SlideClip } from '../../motion/timeline/slideClip.ts'
import { continuesShowing, type TimelineSpan } from '../../motion/timeline/spans.ts'
import type { TimelineEditResult } from '../../motion/timeline/timelineEdits.ts'
import { activePlace } from '../editorStore/canvasSize.ts'
import type { EditorState } from '../editorStore/state.ts'

export interface TimelineBlock {
  index: number
  slideId: string
  name: string
  startMs: number
  endMs: number
  /** Earlier than its start where a cut left the slide on the screen: its clips and words go on. */
  shownFromMs: number
  spans: TimelineSpan[]
  /** As the editor has it now, in the open language and format. */
  variant: StoreVariant
  clip: SlideClip | null
  /** Null for a cut. */
  transition: ResolvedTransition | null
}
export interface EditorTimelineProgram {
  file: StoreFile | null
  blocks: TimelineBlock[]
  endMs: number
  notes: string[]
}
export const programFields = [
  'slides',
  'files',
  'activeFileId',
  'activeSlideId',
  'layers',
  'activeLanguageCode',
  'activeFormatId',
  'activeSnapshotId_v2',
  'tlFileSeconds',
] as const

function shownVariant(state: EditorState, slide: StoreSlide): StoreVariant {
  const key = findVariantKey(slide, placeKey(activePlace(state)))
  const shown = key ?? pickVariantEntry(slide, state.activeFormatId)![0]
  return {
    ...slide.variants[shown]!,
    layers: key && slide.id === state.activeSlideId ? state.layers : getVariantLayers(slide, shown),
  }
}

function snapshotTimelineEditorState(state: EditorState) {
  const file = state.files.find(({ id, fileType }) => id === state.activeFileId && timelineKinds.has(fileType))
  if (!file) return null
  const slides = state.slides.filter(({ fileId }) => fileId === file.id)
  const variants = new Map(slides.map((slide) => [slide.id, shownVariant(state, slide)]))
  const clipLengthMs = (id: string) => clipLengthOfLayers(variants.get(id)!.layers, state.tlFileSeconds)
  return {
    file,
    slides,
    variants,
    timing: resolvePresentationTimeline({ ...file, slides: slides as unknown as HeskSlide[] }, null, { clipLengthMs }),
  }
}

/** Written out as cues, wherever the timing came from. */
function materializeTimeline({ timeline }: StoreFile, timing: ResolvedTimeline): PresentationTimeline {
  const ids = timing.spans.map(({ cueId }) => cueId)
  const cues = timing.spans.map(({ cueId, startMs, slideId, buildStep, continues }, at) => ({
    id: ids.indexOf(cueId) === at ? cueId : `${cueId}~${at}`,
    atMs: startMs,
    slideId,
    ...(buildStep !== undefined && { buildStep }),
    ...(continues && { continues }),
  }))
  return { ...timeline, source: 'edited', cues, endMs: timing.endMs, clearCues: timing.clearCues }
}

/** The open presentation with its timing. */
export function readTimelineDoc(state: EditorState): TimelineEditResult | null {
  const { file, slides, timing } = snapshotTimelineEditorState(state) ?? {}
  if (!file || !slides || !timing) return null
  return { slides, timeline: materializeTimeline(file, timing) }
}

export function buildEditorTimelineProgram(state: EditorState): EditorTimelineProgram {
  const resolved = snapshotTimelineEditorState(state)
  if (!resolved) return { file: null, blocks: [], endMs: 0, notes: [] }
  const { file, slides, variants, timing } = resolved
  const presentationDefault = file.presentationSettings?.['defaultTransition'] as TransitionRecord | undefined
  const blocks: TimelineBlock[] = []
  for (const [at, span] of timing.spans.entries()) {
    const { slideId, startMs, endMs } = span
    const before = blocks.at(-1)
    if (before && continuesShowing(timing.spans[at - 1], span)) {
      Object.assign(before, { endMs, spans: [...before.spans, span] })
      continue
    }
    const variant = variants.get(slideId)!
    const transition = resolveSlideTransition({ variant, presentationDefault })
    const isCut = !before || before.slideId === slideId || span.continues || !transition.durationMs
    const name = slides.find(({ id }) => id === slideId)!.name.trim() || `Slide ${blocks.length + 1}`
    blocks.push({
      index: blocks.length,
      slideId,
      name,
      startMs,
      endMs,
      shownFromMs: span.continues && before?.slideId === slideId ? before.shownFromMs : startMs,
      spans: [span],
      variant,
      clip: clipOfLayers(variant.layers),
      transition: isCut ? null : transition,
    })
  }
  return { file, blocks, endMs: timing.endMs, notes: timing.notes }
}
