import { sliceContentHash, streamHashOf } from '../../model/contentFingerprints.ts'
import type { ContentSlice, ContentSource, StoreSlide } from '../../model/records.ts'
import type { VariantAddress } from '../../model/variantKeys.ts'
import { readSongSlide } from '../songs/songSlides.ts'
import { buildLyricsContentSource, type LyricLine } from './lyricsSource.ts'
import { groupIntoStreams, projectedKeysOf, streamKeyOf, withoutSlice } from './streams.ts'

/** The lines of one slide. */
export interface SongPart {
  sectionName: string
  /** Tells two neighbouring sections of one name apart. */
  sectionId?: string
  lines: readonly LyricLine[]
}

/**
 * A song as words to project, which flow onto the very slides that are given. Where counting lines would cut otherwise,
 * the flow gets a break.
 */
export function lyricsSourceOfParts(
  parts: readonly SongPart[],
  lang: string,
  options: { streamId?: string | undefined; linesPerSlide: number },
) {
  const isSameSection = (a: SongPart | undefined, b: SongPart) =>
    a?.sectionName === b.sectionName && a.sectionId === b.sectionId
  const filled = parts.map((part) => (part.lines.length ? part : { ...part, lines: [{}] }))
  const sections: { type: string; lines: LyricLine[] }[] = []
  for (const [at, part] of filled.entries())
    if (isSameSection(filled[at - 1], part)) sections.at(-1)!.lines.push(...part.lines)
    else sections.push({ type: part.sectionName, lines: [...part.lines] })
  const linesPerSlide =
    options.linesPerSlide > 0 ? Math.max(options.linesPerSlide, ...filled.map(({ lines }) => lines.length)) : 0
  const { source } = buildLyricsContentSource(sections, lang, { ...options, linesPerSlide })
  const ids = source.blocks!.map(({ id }) => id)
  const slices = filled.map(({ lines }): ContentSlice => {
    const own = ids.splice(0, lines.length)
    return { from: own[0]!, to: own.at(-1)! }
  })
  const slideBreaks = slices
    .filter(
      (_slice, at) => !isSameSection(filled[at - 1], filled[at]!) || filled[at - 1]!.lines.length !== linesPerSlide,
    )
    .map(({ from }) => ({ blockId: from, anchor: { start: 0, end: 0 } }))
  return { source: { ...source, flow: { ...source.flow, slideBreaks } } as ContentSource, slices }
}

export const sameContentSource = (a: ContentSource, b: ContentSource): boolean => streamHashOf(a) === streamHashOf(b)

/**
 * The source of a stream after its slides' lines were edited, and each slide's slice of it. Null when it is no song, or
 * holds hidden words, which no slide could tell.
 */
export function rebuildLyricsSource(
  slides: readonly StoreSlide[],
  linesPerSlide?: number,
): { source: ContentSource; slices: ContentSlice[] } | null {
  const old = slides[0]?.contentSource
  const parts = slides.map(readSongSlide)
  const hasHidden = old?.flow?.hidden?.length || old?.marks?.some(({ type }) => type === 'hidden')
  if (old?.role !== 'lyrics' || hasHidden || !parts.every((part) => part !== null)) return null
  const options = { streamId: old.streamId, linesPerSlide: linesPerSlide ?? old.flow?.linesPerSlide ?? 0 }
  const { source, slices } = lyricsSourceOfParts(parts, old.lang ?? 'en', options)
  const textOf = ({ blocks }: ContentSource, id: string) => blocks?.find((block) => block.id === id)?.text
  const kept = (old.marks ?? []).filter(
    ({ type, blockId }) => type !== 'chord' && textOf(old, blockId) === textOf(source, blockId),
  )
  const marks = [...(source.marks ?? []), ...kept]
  const { marks: _marks, ...others } = withoutSlice(old)
  return {
    source: {
      ...others,
      blocks: source.blocks!,
      ...(marks.length && { marks }),
      flow: { ...old.flow, ...source.flow },
    },
    slices,
  }
}

export interface SongWriteBack {
  /** The stream's id, or that of a slide without one. */
  runKey: string
  slideIds: readonly string[]
  fileId: string | null
  source: ContentSource
  /** In the order of `slideIds`; without them each slide keeps its own. */
  slices?: readonly ContentSlice[]
}

/** For each song whose slides say something else than they were laid out from. */
export function collectSongSourceWriteBacks(slides: readonly StoreSlide[], linesPerSlide?: number): SongWriteBack[] {
  return groupIntoStreams(slides.toSorted((a, b) => a.order - b.order)).flatMap((members) => {
    const rebuilt = rebuildLyricsSource(members, linesPerSlide)
    if (!rebuilt) return []
    const hash = streamHashOf(rebuilt.source)
    const isLaidOut = (slide: StoreSlide, at: number) =>
      sameContentSource(slide.contentSource!, rebuilt.source) &&
      projectedKeysOf(slide).every(
        (key) =>
          slide.variants[key]!.projection!.contentHash === sliceContentHash({ slice: rebuilt.slices[at]! }, hash),
      )
    if (members.every(isLaidOut)) return []
    return {
      runKey: streamKeyOf(members[0]!),
      slideIds: members.map(({ id }) => id),
      fileId: members[0]!.fileId ?? null,
      ...rebuilt,
    }
  })
}

/** The texts of projected variants that differ between the slides before and after an edit. */
export function collectContentSourceEdits(
  before: readonly StoreSlide[],
  after: readonly StoreSlide[],
): (VariantAddress & { slot: string; text: string })[] {
  return after.flatMap((slide) =>
    projectedKeysOf(slide).flatMap((variantKey) => {
      const old = before.find(({ id }) => id === slide.id)?.variants[variantKey]?.layers
      return slide.variants[variantKey]!.layers.flatMap((layer) => {
        const [slot, text, former] = [
          layer.role || layer.inferredRole,
          layer.text?.content,
          old?.find(({ id }) => id === layer.id)?.text?.content,
        ]
        const isEdited = typeof text === 'string' && typeof former === 'string' && text !== former
        return slot && isEdited ? { slideId: slide.id, variantKey, slot, text } : []
      })
    }),
  )
}
