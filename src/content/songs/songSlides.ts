import type { Layer, TextRecord } from '../../layers/layer.ts'
import type { StoreSlide } from '../../model/records.ts'
import { resolveTextContent } from '../../text/resolveText.ts'
import { readSectionHeading, sectionLabelOfSlide } from './sectionNames.ts'
import type { SongLine } from './song.ts'

/** A slide of the editor or of a file. */
export interface SongSlideLike {
  name?: string
  designRole?: string
  groupId?: string
  primaryLanguage?: string
  primaryFormatId?: string
  layers?: Layer[]
  variants?: Record<string, { layers: Layer[] }>
}

function primaryLayersOf({ variants = {}, layers = [], primaryLanguage, primaryFormatId }: SongSlideLike): Layer[] {
  return (variants[`${primaryLanguage}.${primaryFormatId}.main`] ?? Object.values(variants)[0])?.layers ?? layers
}
const wordsOf = ({ text }: Layer) => resolveTextContent(text?.content)
export const storedSongLines = (text: TextRecord | undefined): SongLine[] | null =>
  Array.isArray(text?.['songLines']) ? (text['songLines'] as SongLine[]) : null

/** The layer that carries the song's lines. */
export const songLayerOf = (layers: readonly Layer[]): Layer | undefined =>
  layers.find((layer) => storedSongLines(layer.text))

/** The layer that would carry them: the one meant for lyrics, else the one with the most words. */
export function lyricLayerOf(layers: readonly Layer[]): Layer | undefined {
  const texts = layers.filter((layer) => layer.text && wordsOf(layer).trim())
  const byLength = texts.toSorted((a, b) => wordsOf(b).length - wordsOf(a).length)
  return songLayerOf(layers) ?? texts.find(({ role }) => role === 'lyrics') ?? byLength[0]
}

/** The layer's song lines. Words that were changed on the canvas win over them, and keep their chords. */
export function songLinesOfLayer(layer: Layer): SongLine[] {
  const stored = (storedSongLines(layer.text) ?? []).map((line) => ({
    ...line,
    lyrics: line.lyrics ?? '',
    chords: line.chords ?? [],
  }))
  const shown = wordsOf(layer).split('\n')
  const letters = (texts: string[]) => texts.join('').replace(/\s/g, '')
  if (stored.length && letters(shown) === letters(stored.map(({ lyrics }) => lyrics))) return stored
  return shown.map((lyrics, index) => {
    const same = stored[index]?.lyrics === lyrics ? stored[index] : stored.find((line) => line.lyrics === lyrics)
    const old = same ?? (shown.length === stored.length ? stored[index] : undefined)
    const chords = (old?.chords ?? []).map((chord) => ({ ...chord, position: Math.min(chord.position, lyrics.length) }))
    return { id: old && old === stored[index] ? old.id : `${layer.id}-l${index}`, lyrics, chords }
  })
}

export function readSongSlide(slide: SongSlideLike): { sectionName: string; lines: SongLine[] } | null {
  const layer = songLayerOf(primaryLayersOf(slide))
  if (!layer) return null
  const stored = layer.text!['sectionName']
  const sectionName = typeof stored === 'string' ? stored : sectionLabelOfSlide(slide.name)
  return { sectionName, lines: songLinesOfLayer(layer) }
}

const isSongSlide = (slide: SongSlideLike) =>
  slide.designRole === 'lyrics' ||
  songLayerOf(primaryLayersOf(slide)) !== undefined ||
  (!!slide.groupId && readSectionHeading(sectionLabelOfSlide(slide.name)) !== null)

/** Slides without words may stand between a song's; a sermon with one song in it is no song. */
export const isSongPresentation = (slides: readonly SongSlideLike[]): boolean =>
  slides.some(isSongSlide) && slides.every((slide) => isSongSlide(slide) || !lyricLayerOf(primaryLayersOf(slide)))

const lacksLines = (layers: readonly Layer[]) => !songLayerOf(layers) && lyricLayerOf(layers) !== undefined
export const hasSongLineForm = (slides: readonly SongSlideLike[]): boolean =>
  !slides.some((slide) => lacksLines(primaryLayersOf(slide)))

function withSongLines(layers: Layer[], section: { sectionId: string; sectionName: string }): Layer[] {
  if (!lacksLines(layers)) return layers
  const lyric = lyricLayerOf(layers)
  return layers.map((layer) =>
    layer === lyric ? { ...layer, text: { ...layer.text!, songLines: songLinesOfLayer(layer), ...section } } : layer,
  )
}

/** Gives the lyric layer of every variant its song lines. Nothing that is seen changes. */
export function toSongLineSlides<Slide extends Pick<StoreSlide, 'id' | 'name' | 'variants' | 'layers'>>(
  slides: readonly Slide[],
): Slide[] {
  let section = { sectionId: '', sectionName: '' }
  return slides.map((slide) => {
    const sectionName = sectionLabelOfSlide(slide.name)
    if (!section.sectionId || sectionName !== section.sectionName)
      section = { sectionId: `section-${slide.id}`, sectionName }
    const variants = Object.entries(slide.variants).map(
      ([key, variant]) => [key, { ...variant, layers: withSongLines(variant.layers, section) }] as const,
    )
    return { ...slide, layers: withSongLines(slide.layers, section), variants: Object.fromEntries(variants) }
  })
}

/** After its words were typed over: a song layer whose lines say the same again. Other layers stay. */
export const withCurrentSongLines = (layer: Layer): Layer =>
  storedSongLines(layer.text) && typeof layer.text!.content === 'string'
    ? { ...layer, text: { ...layer.text!, songLines: songLinesOfLayer(layer) } }
    : layer
