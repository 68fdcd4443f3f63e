import { createFill } from '../../fills/createFill.ts'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { generateUuid, randomBase36 } from '../../model/ids.ts'
import type { StoreSlide } from '../../model/records.ts'
import { createMainVariant } from '../../model/slides.ts'
import { getVariantKey } from '../../model/variantKeys.ts'
import { sectionTypeOf } from './sectionNames.ts'
import { isEmptyLine, lyricsOf, type SongLine, type SongSection } from './song.ts'

/** One slide's share of a section. */
export interface SongSlideChunk {
  originSectionId: string
  sectionId: string
  sectionName: string
  sectionType: string
  songLines: SongLine[]
  /** Only for a section of several slides. */
  chunkIndex?: number
  chunkCount?: number
}
export interface SongPlace {
  canvasSize: Size
  languageCode: string
  formatId: string
}

/** An empty line ends a slide: it would only take the place of a line that is sung. */
function cutLines(lines: readonly SongLine[], limit: number): SongLine[][] {
  const slides: SongLine[][] = [[]]
  for (const line of lines) {
    if (isEmptyLine(line) || slides.at(-1)!.length >= limit) slides.push([])
    if (!isEmptyLine(line)) slides.at(-1)!.push(line)
  }
  return slides.filter((slide) => slide.length)
}

/** Without a positive limit a section is one slide. */
export function chunkSongSections(sections: readonly SongSection[], linesPerSlide = 0): SongSlideChunk[] {
  return sections.flatMap(({ id, type, lines }) => {
    const sectionType = sectionTypeOf(type)
    const sectionId = id || `section-${sectionType}-${generateUuid().slice(0, 8)}`
    const whole = { originSectionId: id, sectionId, sectionName: type, sectionType }
    const parts = linesPerSlide > 0 ? cutLines(lines, linesPerSlide) : [lines]
    if (parts.length <= 1) return { ...whole, songLines: parts[0] ?? [] }
    return parts.map((songLines, chunkIndex) => ({
      ...whole,
      sectionId: `${sectionId}-${chunkIndex}`,
      songLines,
      chunkIndex,
      chunkCount: parts.length,
    }))
  })
}

export const chunkName = ({
  sectionName,
  chunkIndex = 0,
  chunkCount,
}: Pick<SongSlideChunk, 'sectionName' | 'chunkIndex' | 'chunkCount'>): string =>
  sectionName && chunkCount ? `${sectionName} (${chunkIndex + 1}/${chunkCount})` : sectionName

function plainTextLayer(id: string, name: string, { width, height }: Size, words: { content: string }): Layer {
  const box = { x: width * 0.1, y: height * 0.3, width: width * 0.8, height: height * 0.4 }
  const look = { fontFamily: 'Inter', fontSize: 60, fontWeight: 400, fontStyle: 'normal', lineHeight: 1.4 }
  const fills = [createFill('color', { color: '#ffffff' })]
  const text = { ...words, ...look, fills, align: 'center', letterSpacing: 0, verticalAlign: 'middle' as const }
  return { id, name, type: 'text', ...box, rotation: 0, visible: true, opacity: 1, locked: false, zIndex: 0, text }
}

export function songSlide(
  head: Pick<StoreSlide, 'id' | 'name' | 'createdAt'>,
  layers: readonly Layer[],
  { canvasSize, languageCode, formatId }: SongPlace,
  more: Partial<StoreSlide['variants'][string]> = {},
): StoreSlide {
  const variant = {
    ...createMainVariant(languageCode, formatId, layers, canvasSize),
    backgroundColor: '#000000',
    ...more,
  }
  return {
    ...head,
    order: 0,
    source: 'document',
    designRole: 'lyrics',
    primaryLanguage: languageCode,
    primaryFormatId: formatId,
    layers: variant.layers,
    variants: { [getVariantKey(languageCode, formatId, 'main')]: variant },
  }
}

/** White on black. */
export function buildPlainSongSlide(
  chunk: SongSlideChunk,
  index: number,
  place: SongPlace,
  createdAt: number,
): StoreSlide {
  const id = `slide_song_${createdAt}_d${index}_${randomBase36(7)}`
  const { songLines, sectionId, sectionName } = chunk
  const words = { content: lyricsOf(songLines), songLines, sectionId, sectionName }
  const layer = plainTextLayer(`${id}_text`, sectionName || 'Lyrics', place.canvasSize, words)
  return songSlide({ id, name: chunkName(chunk) || `Slide ${index + 1}`, createdAt }, [layer], place)
}

/** All that there is to show of a song whose words are still to come. */
export function buildSongPlaceholderSlide(title: string, key: string | undefined, place: SongPlace): StoreSlide {
  const createdAt = Date.now()
  const id = `slide_song_${createdAt}_placeholder_${randomBase36(7)}`
  const layer = plainTextLayer(`${id}_text`, 'Title', place.canvasSize, { content: key ? `${title}\n${key}` : title })
  return songSlide({ id, name: 'Title', createdAt }, [layer], place)
}
