import { parseChordProSong } from '../../content/songs/parseChordPro.ts'
import { buildPlainSongSlide, chunkSongSections } from '../../content/songs/plainSlides.ts'
import type { Size } from '../../layers/mask.ts'
import type { StoreSlide } from '../projectFolder/model/records.ts'
import { groupsOfSections } from './sectionGroups.ts'

export interface SongSlideRequest {
  chordProSource: string
  canvasSize: Size
  /** Without a positive number, a whole section on each slide. */
  linesPerSlide?: number | undefined
  languageCode?: string
  formatId?: string
}
export interface GeneratedSong {
  slides: StoreSlide[]
  songMeta: { key: string | undefined; capo: number | undefined; ccliNumber: string | undefined }
}

export async function songSlideGenerator(request: SongSlideRequest): Promise<GeneratedSong> {
  const { canvasSize, linesPerSlide, languageCode = 'en', formatId = 'hd' } = request
  const { sections, metadata } = parseChordProSong(request.chordProSource)
  const groups = await groupsOfSections(sections)
  const createdAt = Date.now()
  const slides = chunkSongSections(sections, linesPerSlide).map((chunk, order) => {
    const groupId = groups.get(chunk.sectionType)
    const slide = buildPlainSongSlide(chunk, order, { canvasSize, languageCode, formatId }, createdAt)
    return { ...slide, order, ...(groupId && { groupId }) }
  })
  return { slides, songMeta: { key: metadata.key, capo: metadata.capo, ccliNumber: metadata.ccli } }
}
