import { generateUuid } from '../../model/ids.ts'
import { remapReferences } from '../../model/idReferences.ts'
import { remapLayerIds } from '../../model/layerIds.ts'
import type { AnchoredRange, Arrangement, ContentSlice, StoreSlide } from '../../model/records.ts'
import { getVariantLayers } from '../../model/variantLayers.ts'
import { sectionLabelOfSlide } from './sectionNames.ts'
import {
  changeLines,
  holdsSongWords,
  joinLines,
  linesOfSlide,
  linesOfVariant,
  primaryKeyOf,
  withSlideLines,
} from './slideLines.ts'
import { songLayerOf } from './songSlides.ts'

type Slides = readonly StoreSlide[]

/** The slides of one section of a song share it. */
function runKeyOf(slide: StoreSlide | undefined): string | undefined {
  if (!slide || !holdsSongWords(slide)) return undefined
  const sectionId = songLayerOf(getVariantLayers(slide, primaryKeyOf(slide)))?.text!['sectionId']
  return JSON.stringify([slide.contentSource?.streamId ?? sectionId, sectionLabelOfSlide(slide.name)])
}
export const continuesRun = (slides: Slides, at: number): boolean =>
  runKeyOf(slides[at]) !== undefined && runKeyOf(slides[at]) === runKeyOf(slides[at - 1])

/** In order, with the slides of the changed run counted anew: "Verse 1 (2/3)". */
function normalized(slides: Slides, changedAt: number): StoreSlide[] {
  let [first, end] = [changedAt, changedAt + 1]
  while (continuesRun(slides, first)) first--
  while (continuesRun(slides, end)) end++
  const label = sectionLabelOfSlide(slides[changedAt]!.name)
  return slides.map((slide, order) => {
    const counted = end - first > 1 ? `${label} (${order - first + 1}/${end - first})` : label
    const name = label && order >= first && order < end ? counted : slide.name
    return slide.order === order && slide.name === name ? slide : { ...slide, order, name }
  })
}

const withSlice = (slide: StoreSlide, slice: ContentSlice): StoreSlide => ({
  ...slide,
  contentSource: { ...slide.contentSource, slice },
})

/** In every slide that carries the stream. */
function withBreaks(
  slides: Slides,
  own: StoreSlide,
  change: (breaks: AnchoredRange[]) => AnchoredRange[],
): StoreSlide[] {
  return slides.map((slide) => {
    const source = slide.contentSource
    if (!source || source.streamId !== own.contentSource?.streamId || (!source.streamId && slide.id !== own.id))
      return slide
    return {
      ...slide,
      contentSource: { ...source, flow: { ...source.flow, slideBreaks: change(source.flow?.slideBreaks ?? []) } },
    }
  })
}

/** Only where the slice holds one block for each line. */
function splitContentSlice(slide: StoreSlide, lineIndex: number): [head: ContentSlice, tail: ContentSlice] | null {
  const { slice, blocks = [], streamId } = slide.contentSource ?? {}
  const [from, to] = [slice?.from, slice?.to].map((wanted) => blocks.findIndex(({ id }) => id === wanted)) as [
    number,
    number,
  ]
  if (!slice || !streamId || from < 0 || to - from + 1 !== linesOfSlide(slide).length) return null
  const [{ toOffset: _end, ...head }, { fromOffset: _start, ...tail }] = [slice, slice]
  return [
    { ...head, to: blocks[from + lineIndex - 1]!.id },
    { ...tail, from: blocks[from + lineIndex]!.id },
  ]
}

/** With the look of the slide, and without what was meant to happen once. */
function copyForTail(slide: StoreSlide): StoreSlide {
  const { notes: _notes, actions: _actions, triggers: _triggers, backgroundCue: _cue, ...copy } = structuredClone(slide)
  const keys = Object.keys(copy.variants)
  const ids = new Map(keys.flatMap((key) => getVariantLayers(copy, key)).map(({ id }) => [id, generateUuid()]))
  const variants = keys.map((key) => [
    key,
    { ...copy.variants[key]!, layers: remapLayerIds(getVariantLayers(copy, key), ids) },
  ])
  return {
    ...copy,
    ...(copy.textFlows && { textFlows: remapReferences(copy.textFlows, ids) }),
    id: generateUuid(),
    createdAt: Date.now(),
    variants: Object.fromEntries(variants) as StoreSlide['variants'],
    layers: remapLayerIds(copy.layers, ids),
  }
}

/** The lines from `lineIndex` on go to a new slide behind it. Null where one of the two would have none. */
export function splitSlideAtLine(
  slides: Slides,
  { slideId, lineIndex }: { slideId: string; lineIndex: number },
  tailModel?: StoreSlide,
): StoreSlide[] | null {
  const at = slides.findIndex(({ id }) => id === slideId)
  const slide = slides[at]
  if (!slide || lineIndex <= 0 || lineIndex >= linesOfSlide(slide).length) return null
  const part = (model: StoreSlide, from: number, to?: number) =>
    withSlideLines(model, (key) =>
      changeLines(linesOfVariant(slide, slide.variants[key] ? key : primaryKeyOf(slide)), (lines) =>
        lines.slice(from, to),
      ),
    )
  const [head, tail] = [part(slide, 0, lineIndex), part(tailModel ?? copyForTail(slide), lineIndex)]
  const slices = splitContentSlice(slide, lineIndex)
  if (!slices) return normalized(slides.toSpliced(at, 1, head, tail), at)
  const parted = slides.toSpliced(
    at,
    1,
    withSlice(head, slices[0]),
    withSlice({ ...tail, contentSource: slide.contentSource }, slices[1]),
  )
  const forcedBreak = { blockId: slices[1].from, anchor: { start: 0, end: 0 } }
  return normalized(
    withBreaks(parted, slide, (breaks) => [
      ...breaks.filter(({ blockId }) => blockId !== forcedBreak.blockId),
      forcedBreak,
    ]),
    at,
  )
}

/** Null for the first slide of a section. */
export function mergeSlideWithPrevious(slides: Slides, slideId: string): StoreSlide[] | null {
  const at = slides.findIndex(({ id }) => id === slideId)
  if (!continuesRun(slides, at)) return null
  const [first, second] = [slides[at - 1]!, slides[at]!]
  const linesOf = (slide: StoreSlide, key: string) =>
    linesOfVariant(slide, slide.variants[key] ? key : primaryKeyOf(slide))
  const notes = [first.notes, second.notes].filter(Boolean).join('\n\n')
  const onlyInSecond = Object.entries(second.variants).filter(([key]) => !first.variants[key])
  const both = {
    ...first,
    ...(notes && { notes }),
    variants: { ...first.variants, ...Object.fromEntries(onlyInSecond) },
  }
  const merged = withSlideLines(both, (key) => joinLines(linesOf(first, key), linesOf(second, key)))
  const [start, end] = [first.contentSource?.slice, second.contentSource?.slice]
  if (!start || !end) return normalized(slides.toSpliced(at - 1, 2, merged), at - 1)
  const { toOffset: _inner, ...kept } = start
  const sliced = withSlice(merged, {
    ...kept,
    to: end.to,
    ...(end.toOffset !== undefined && { toOffset: end.toOffset }),
  })
  return normalized(
    withBreaks(slides.toSpliced(at - 1, 2, sliced), first, (breaks) =>
      breaks.filter(({ blockId }) => blockId !== end.from),
    ),
    at - 1,
  )
}

/** Moves the break before a slide by so many lines, downwards for a positive number. Both slides keep a line, and all else that they have. */
export function moveSlideBreak(slides: Slides, slideId: string, byLines: number): StoreSlide[] | null {
  const at = slides.findIndex(({ id }) => id === slideId)
  const merged = byLines ? mergeSlideWithPrevious(slides, slideId) : null
  if (!merged) return null
  const [first, second] = [slides[at - 1]!, slides[at]!]
  const { notes: _joined, ...joined } = merged[at - 1]!
  const apart = merged.with(at - 1, { ...joined, ...(first.notes && { notes: first.notes }) })
  // The second needs every variant that the first has, or the words of those would go nowhere.
  const lacking = Object.entries(copyForTail(joined).variants).filter(([key]) => !second.variants[key])
  const model = { ...second, variants: { ...second.variants, ...Object.fromEntries(lacking) } }
  return splitSlideAtLine(apart, { slideId: first.id, lineIndex: linesOfSlide(first).length + byLines }, model)
}

/** A new slide is played after the one that it was cut from, and a slide that is gone by the one that took its words. */
export function arrangementsAfterBreak(
  arrangements: readonly Arrangement[],
  before: Slides,
  after: Slides,
): Arrangement[] {
  const lacks = (slides: Slides) => (slide: StoreSlide) => !slides.some(({ id }) => id === slide.id)
  const [addedAt, goneAt] = [after.findIndex(lacks(before)), before.findIndex(lacks(after))]
  const played = (id: string, at: number, ids: string[]) => {
    if (id === after[addedAt - 1]?.id) return [id, after[addedAt]!.id]
    if (id !== before[goneAt]?.id) return id
    return ids[at - 1] === before[goneAt - 1]!.id ? [] : before[goneAt - 1]!.id
  }
  return arrangements.map((arrangement) => ({ ...arrangement, slideIds: arrangement.slideIds.flatMap(played) }))
}
