import { parseChordProSong } from '../../content/songs/parseChordPro.ts'
import { buildPlainSongSlide, chunkName, chunkSongSections } from '../../content/songs/plainSlides.ts'
import { sectionTypeOf } from '../../content/songs/sectionNames.ts'
import { hasLyrics } from '../../content/songs/song.ts'
import type { Size } from '../../layers/mask.ts'
import type { ContentSource, StoreSlide } from '../../model/records.ts'
import { projectSongSections, type SongProjectionContext } from './projectSongSections.ts'
import { groupsOfSections } from './sectionGroups.ts'

export interface SongSlideRequest {
  chordProSource: string
  canvasSize: Size
  /** Without a positive number, a whole section on each slide. */
  linesPerSlide?: number | undefined
  languageCode?: string
  formatId?: string
  /** With it, sections that have words are poured through its template and follow their words. */
  projection?: SongProjectionContext
}
export interface GeneratedSong {
  /** Only when something was poured. */
  contentSource?: ContentSource
  slides: StoreSlide[]
  songMeta: { key: string | undefined; capo: number | undefined; ccliNumber: string | undefined }
}

export async function songSlideGenerator(request: SongSlideRequest): Promise<GeneratedSong> {
  const { canvasSize, projection, languageCode = 'en', formatId = 'hd' } = request
  const [place, linesPerSlide] = [{ canvasSize, languageCode, formatId }, Math.max(0, request.linesPerSlide ?? 0)]
  const { sections, metadata } = parseChordProSong(request.chordProSource)
  const groups = await groupsOfSections(sections)
  const createdAt = Date.now()
  const worded = sections.filter(({ lines }) => lines.some(hasLyrics))
  const poured =
    projection && worded.length
      ? projectSongSections(worded, projection, { place, linesPerSlide, createdAt, groups })
      : null
  let plainCount = 0
  const slides = sections.flatMap((section) => {
    const groupId = groups.get(sectionTypeOf(section.type))
    const own =
      poured?.slides.get(section.id) ??
      chunkSongSections([section], linesPerSlide).map((chunk) =>
        buildPlainSongSlide(chunk, plainCount++, place, createdAt),
      )
    return own.map((slide, chunkIndex) => {
      const name = chunkName({
        sectionName: section.type,
        ...(own.length > 1 && { chunkIndex, chunkCount: own.length }),
      })
      return { ...slide, name, ...(groupId && { groupId }) }
    })
  })
  return {
    slides: slides.map((slide, order) => ({ ...slide, order, name: slide.name || `Slide ${order + 1}` })),
    songMeta: { key: metadata.key, capo: metadata.capo, ccliNumber: metadata.ccli },
    ...(poured && { contentSource: poured.contentSource }),
  }
}
