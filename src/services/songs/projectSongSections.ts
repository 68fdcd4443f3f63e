import type { Measurer } from '../../content/pour/textSlots.ts'
import { stampSongLines } from '../../content/projection/lyricsSource.ts'
import { projectContent, type ProjectionTemplate } from '../../content/projection/projectContent.ts'
import { lyricsSourceOfParts } from '../../content/projection/songSource.ts'
import { programLookId } from '../../content/projection/streams.ts'
import { chunkSongSections, songSlide, type SongPlace } from '../../content/songs/plainSlides.ts'
import type { SongSection } from '../../content/songs/song.ts'
import { randomBase36 } from '../../model/ids.ts'
import type { ContentSource, FontPin, StoreSlide } from '../../model/records.ts'

/** What pouring a song needs. */
export interface SongProjectionContext {
  template: ProjectionTemplate | null
  /** Of the slide groups that the theme has a template of their own for. */
  groupTemplates?: Readonly<Record<string, ProjectionTemplate>>
  measure: Measurer
  fonts: readonly FontPin[]
  projectedAt?: string | undefined
  streamId?: string | undefined
}
interface Pour {
  place: SongPlace
  linesPerSlide: number
  createdAt: number
  /** By section type. */
  groups: ReadonlyMap<string, string | undefined>
}

/** Slides that follow their words, by the id of their section. */
export function projectSongSections(
  sections: readonly SongSection[],
  context: SongProjectionContext,
  { place, linesPerSlide, createdAt, groups }: Pour,
): { contentSource: ContentSource; slides: Map<string, StoreSlide[]> } {
  const chunks = chunkSongSections(sections, linesPerSlide)
  const parts = chunks.map(({ sectionName, originSectionId: sectionId, songLines: lines }) => ({
    sectionName,
    sectionId,
    lines,
  }))
  const { source, slices } = lyricsSourceOfParts(parts, place.languageCode, {
    streamId: context.streamId,
    linesPerSlide,
  })
  const slides = new Map(sections.map(({ id }) => [id, [] as StoreSlide[]]))
  let count = 0
  for (const [at, { originSectionId, sectionName, sectionType }] of chunks.entries()) {
    const template = context.groupTemplates?.[groups.get(sectionType) ?? ''] ?? context.template
    const { backgroundColor = '#000000', backgroundColorRef, themeId, slideId: templateSlideId } = template ?? {}
    for (const { slice, layers, meta } of projectContent({ ...context, ...place, source, template, slice: slices[at]! })
      .slides) {
      const id = `slide_song_${createdAt}_${count++}_${randomBase36(7)}`
      const own = stampSongLines(layers, { id: originSectionId, name: sectionName }, id)
      const variant = { backgroundColor, ...(backgroundColorRef && { backgroundColorRef }), projection: meta }
      const themeRef = themeId && themeId !== programLookId && { themeRef: { themeId, templateSlideId } }
      slides.get(originSectionId)!.push({
        ...songSlide({ id, name: '', createdAt }, own, place, variant),
        ...themeRef,
        contentSource: { ...source, slice },
      })
    }
  }
  return { contentSource: source, slides }
}
