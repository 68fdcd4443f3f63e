import type { Layer } from '../../layers/layer.ts'
import type { StoreSlide } from '../../model/records.ts'
import { getPrimaryKey } from '../../model/variantKeys.ts'
import { getVariantLayers } from '../../model/variantLayers.ts'
import { retypeStructuredText } from '../../text/retypedText.ts'
import { resolveTextContent } from '../../text/resolveText.ts'
import { lyricsOf, type SongLine } from './song.ts'
import { lyricLayerOf, songLayerOf, songLinesOfLayer } from './songSlides.ts'

/** The lines of one lyric layer. A layer that holds several languages at once has those of each beside them. */
export interface LayerLines {
  lines: SongLine[]
  byLanguage?: Record<string, SongLine[]> | undefined
}
type Literal = { literal: { values?: Record<string, string> } }

const languagesOf = ({ text }: Layer) => (text?.content as Partial<Literal> | undefined)?.literal?.values
const plainLines = (words: string): SongLine[] =>
  words ? words.split('\n').map((lyrics) => ({ id: '', lyrics, chords: [] })) : []
const mapValues = <From, To>(record: Record<string, From>, change: (value: From, key: string) => To) =>
  Object.fromEntries(Object.entries(record).map(([key, value]) => [key, change(value, key)]))

export function linesOfVariant(slide: StoreSlide, key: string): LayerLines {
  const layer = lyricLayerOf(getVariantLayers(slide, key))
  if (!layer) return { lines: [] }
  const languages = languagesOf(layer)
  const lines = songLinesOfLayer(layer)
  const isEmpty = !resolveTextContent(layer.text!.content) && !lines.some(({ chords }) => chords.length)
  return { lines: isEmpty ? [] : lines, byLanguage: languages && mapValues(languages, plainLines) }
}
export const primaryKeyOf = (slide: StoreSlide): string =>
  slide.variants[getPrimaryKey(slide)] ? getPrimaryKey(slide) : (Object.keys(slide.variants)[0] ?? '')
export const linesOfSlide = (slide: StoreSlide): SongLine[] => linesOfVariant(slide, primaryKeyOf(slide)).lines

export const holdsSongWords = (slide: StoreSlide): boolean =>
  slide.contentSource?.role === 'lyrics' || songLayerOf(getVariantLayers(slide, primaryKeyOf(slide))) !== undefined

export const changeLines = (
  { lines, byLanguage }: LayerLines,
  change: (lines: SongLine[]) => SongLine[],
): LayerLines => ({
  lines: change(lines),
  byLanguage: byLanguage && mapValues(byLanguage, change),
})

/** No two lines of a text may share an id. */
export function withUniqueIds(lines: readonly SongLine[]): SongLine[] {
  const taken = new Set<string>()
  return lines.map((line) => {
    let { id } = line
    while (taken.has(id)) id += '_c'
    taken.add(id)
    return id === line.id ? line : { ...line, id }
  })
}

/** A language that only one of the two has is filled up with the other's own words. */
export function joinLines(first: LayerLines, second: LayerLines): LayerLines {
  const joined = (language: string) =>
    [first, second].flatMap(({ lines, byLanguage }) => byLanguage?.[language] ?? lines)
  const languages = (first.byLanguage ?? second.byLanguage) && { ...first.byLanguage, ...second.byLanguage }
  return {
    lines: withUniqueIds([...first.lines, ...second.lines]),
    byLanguage: languages && mapValues(languages, (_own, language) => joined(language)),
  }
}

function withLines(layer: Layer, { lines, byLanguage }: LayerLines): Layer {
  const { fittedFontSize: _forOtherWords, structuredText, ...text } = layer.text!
  const words = lyricsOf(lines)
  const { literal } = languagesOf(layer) ? (text.content as Literal) : { literal: {} }
  const content = byLanguage ? { literal: { ...literal, values: mapValues(byLanguage, lyricsOf) } } : words
  const styled = structuredText && { structuredText: retypeStructuredText(structuredText, words) }
  return { ...layer, text: { ...text, content, songLines: lines, ...styled } as Layer['text'] }
}

/** The slide with other lines in the lyric layer of each variant. */
export function withSlideLines(slide: StoreSlide, linesFor: (key: string) => LayerLines): StoreSlide {
  const variants = mapValues(slide.variants, (variant, key) => {
    const layers = getVariantLayers(slide, key)
    const lyric = lyricLayerOf(layers)
    return {
      ...variant,
      thumbnailDirty: true,
      layers: layers.map((layer) => (layer === lyric ? withLines(layer, linesFor(key)) : layer)),
    }
  })
  return { ...slide, variants, layers: variants[primaryKeyOf(slide)]?.layers ?? slide.layers, updatedAt: Date.now() }
}

/** Near `offset`, but not inside a word. */
function wordBoundaryNear(lyrics: string, offset: number): number {
  const starts = Array.from(lyrics.matchAll(/(?<=\s)\S/g), ({ index }) => index)
  return starts.toSorted((one, other) => Math.abs(one - offset) - Math.abs(other - offset))[0] ?? offset
}

/** Breaks one line in two, in every variant. `lyrics` are those that the offset counts in: a translation breaks between words. */
export function splitSongLineAt(
  slide: StoreSlide,
  index: number,
  offset: number,
  lyrics = linesOfSlide(slide)[index]?.lyrics,
): StoreSlide {
  const broken = (lines: SongLine[]) => {
    const line = lines[index]
    if (!line) return lines
    const at = Math.min(line.lyrics === lyrics ? offset : wordBoundaryNear(line.lyrics, offset), line.lyrics.length)
    // A chord stands before its letter, and goes where that goes.
    const goesOn = ({ position }: { position: number }) => position > at || (position === at && at < line.lyrics.length)
    const first = { ...line, lyrics: line.lyrics.slice(0, at), chords: line.chords.filter((chord) => !goesOn(chord)) }
    const chords = line.chords.filter(goesOn).map((chord) => ({ ...chord, position: chord.position - at }))
    return withUniqueIds(
      lines.toSpliced(index, 1, first, { ...line, id: `${line.id}_c`, lyrics: line.lyrics.slice(at), chords }),
    )
  }
  return withSlideLines(slide, (key) => changeLines(linesOfVariant(slide, key), broken))
}

/** Where a place in the shown words lies among the lines, which may be broken otherwise. At the end of a line: before the next. */
export function placeAmongLines(lines: readonly SongLine[], wordsBefore: string): { index: number; offset: number } {
  let left = wordsBefore.replace(/\s/g, '').length
  for (const [index, { lyrics }] of lines.entries()) {
    const letters = Array.from(lyrics.matchAll(/\S/g), (letter) => letter.index)
    if (left < letters.length) return { index, offset: left ? letters[left]! : 0 }
    left -= letters.length
  }
  return { index: lines.length, offset: 0 }
}
