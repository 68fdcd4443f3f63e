import type { Layer } from '../../layers/layer.ts'
import type { ContentSource } from '../../model/records.ts'
import { isChordLine, transposeChord, transposeChordLine } from './chords.ts'
import { detectSongKey, keyDistance, prefersFlats } from './keys.ts'
import { readDirective, splitLines } from './parseChordPro.ts'
import { lyricsOf, type Song, type SongLine } from './song.ts'
import { storedSongLines } from './songSlides.ts'

/** The same list when no element changed: callers tell by identity what must be drawn again. */
function mapChanged<Item>(items: Item[], change: (item: Item) => Item): Item[] {
  const next = items.map(change)
  return next.some((item, index) => item !== items[index]) ? next : items
}

export function transposeSongLines(
  lines: SongLine[],
  semitones: number,
  preferFlats?: boolean,
  unreadable?: Set<string>,
): SongLine[] {
  if (!semitones) return lines
  return mapChanged(lines, (line) => {
    if (!line.chords?.length)
      return isChordLine(line.lyrics ?? '')
        ? { ...line, lyrics: transposeChordLine(line.lyrics, semitones, preferFlats) }
        : line
    const chords = mapChanged(line.chords, (one) => {
      const chord = transposeChord(one.chord, semitones, preferFlats, unreadable)
      return chord === one.chord ? one : { ...one, chord }
    })
    return chords === line.chords ? line : { ...line, chords }
  })
}

export function transposeSong(song: Song, key: string): Song {
  const semitones = keyDistance(detectSongKey(song), key)
  const sections = song.sections.map((section) => ({
    ...section,
    lines: transposeSongLines(section.lines, semitones, prefersFlats(key)),
  }))
  return { ...song, metadata: { ...song.metadata, key }, sections }
}

/** Moves the chords and the key of a chart, and leaves all else as it was written. */
export function transposeChart(chart: string, fromKey: string, toKey: string): string {
  const [semitones, flats] = [keyDistance(fromKey, toKey), prefersFlats(toKey)]
  if (!semitones) return chart
  const moveMark = (_mark: string, chord: string, nudge = '') => `[${transposeChord(chord, semitones, flats)}${nudge}]`
  const moveLine = (line: string) => {
    const directive = readDirective(line)
    if (directive) return directive.name === 'key' ? `{key: ${toKey}}` : line
    if (isChordLine(line)) return transposeChordLine(line, semitones, flats)
    return line.replace(/\[([^[\]]*?)(\|ox-?[\d.]+)?\]/g, moveMark)
  }
  return splitLines(chart).map(moveLine).join('\n')
}

export function transposeContentSource(source: ContentSource, semitones: number, preferFlats?: boolean): ContentSource {
  if (!semitones) return source
  const { marks } = source
  const movedMarks =
    marks &&
    mapChanged(marks, (mark) => {
      if (mark.type !== 'chord' || typeof mark.value !== 'string') return mark
      const value = transposeChord(mark.value, semitones, preferFlats)
      return value === mark.value ? mark : { ...mark, value }
    })
  const blocks =
    source.blocks &&
    mapChanged(source.blocks, (block) =>
      isChordLine(block.text) ? { ...block, text: transposeChordLine(block.text, semitones, preferFlats) } : block,
    )
  if (movedMarks === marks && blocks === source.blocks) return source
  return { ...source, ...(blocks && { blocks }), ...(movedMarks && { marks: movedMarks }) }
}

interface TransposableSlide {
  layers?: Layer[]
  variants: Record<string, { layers: Layer[] }>
  contentSource?: ContentSource
}

/** A slide without chords comes back as the same object. */
export function transposeSlide<Slide extends TransposableSlide>(
  slide: Slide,
  semitones: number,
  preferFlats?: boolean,
  unreadable?: Set<string>,
): Slide {
  const moveLayer = (layer: Layer): Layer => {
    const lines = storedSongLines(layer.text)
    const songLines = lines && transposeSongLines(lines, semitones, preferFlats, unreadable)
    if (!lines || !songLines || songLines === lines) return layer
    const content = layer.text!.content === lyricsOf(lines) ? lyricsOf(songLines) : layer.text!.content
    return { ...layer, text: { ...layer.text!, songLines, content } }
  }
  const entries = Object.entries(slide.variants)
  const moved = mapChanged(entries, (entry): (typeof entries)[number] => {
    const layers = mapChanged(entry[1].layers, moveLayer)
    return layers === entry[1].layers ? entry : [entry[0], { ...entry[1], layers }]
  })
  const contentSource = slide.contentSource && transposeContentSource(slide.contentSource, semitones, preferFlats)
  if (moved === entries && contentSource === slide.contentSource) return slide
  const shared = moved[entries.findIndex(([, variant]) => variant.layers === slide.layers)]?.[1].layers
  const layers = shared ?? (slide.layers && mapChanged(slide.layers, moveLayer))
  return {
    ...slide,
    variants: Object.fromEntries(moved),
    ...(layers && { layers }),
    ...(contentSource && { contentSource }),
  }
}
