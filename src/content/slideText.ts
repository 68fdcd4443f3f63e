import type { Layer, TextRecord } from '../layers/layer.ts'
import { resolveTextContent } from '../text/resolveText.ts'
import { parseInlineChords, songLinesOf, type LayerSongLine } from './pour/lyricRows.ts'
import { roleFamilyOf, roleOfLayer, type TextKind } from './pour/roles.ts'
import { lyricsOf } from './songs/song.ts'
import { lineToChordPro } from './songs/writeChordPro.ts'

const lineMarks = [/^ {0,3}#{1,6}\s+/, /^ {0,3}> ?/, /^ {0,3}(?:[-*_] ?){3,}\s*$/, /^\s*(?:[-*+]|\d+[.)])\s+/]
/** The longest first. An underscore within a word is a letter. */
const emphases = ['\\*{3}', '_{3}', '\\*{2}', '_{2}', '\\*', '_', '~~'].map((mark) => {
  const [before, after] = mark.startsWith('_') ? ['(?<![\\p{L}\\p{N}])', '(?![\\p{L}\\p{N}])'] : ['', '']
  return new RegExp(`${before}${mark}(\\S(?:.*?\\S)??)${mark}${after}`, 'gsu')
})

/** Notes as a stage screen shows them: their words without the marks. */
export function stripMarkdownToPlainText(markdown: string | null | undefined): string {
  const lines = (markdown ?? '')
    .replace(/\r\n?/g, '\n')
    .replace(/```[^\n]*\n(.*?)```/gs, '$1')
    .replace(/^```.*$/gm, '')
    .split('\n')
    .map((line) => lineMarks.reduce((rest, mark) => rest.replace(mark, ''), line))
  const words = lines
    .join('\n')
    .replace(/!\[([^\]]*)\]\([^)]*\)/g, '$1')
    .replace(/\[([^\]]+)\]\([^)]*\)/g, '$1')
    .replace(/`([^`]+)`/g, '$1')
  return emphases
    .reduce((rest, emphasis) => rest.replace(emphasis, '$1'), words)
    .replace(/<\/?[a-z][^>]*>/gi, '')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}

/** The slide before the current one, that one, and some after it. `indexHint` tells the repeats of a slide apart. */
export function neighbouringSlides<Slide extends { id: string; tier?: unknown }>(
  slides: readonly Slide[],
  currentId: string | null,
  { after, loop = false }: { after: number; loop?: boolean },
  indexHint?: number | null,
): Slide[] {
  const places = [...slides.keys()].filter((index) => slides[index]!.tier !== 'overlay')
  const isCurrent = (index: number) => slides[index]!.id === currentId
  const current = places.indexOf(
    places.find((index) => index === indexHint && isCurrent(index)) ?? places.find(isCurrent) ?? -1,
  )
  if (current < 0) return []
  const wanted = Array.from({ length: after + 2 }, (_, step) => current + step - 1)
  const positions = new Set(wanted.map((position) => (loop ? (position + places.length) % places.length : position)))
  return [...positions].flatMap((position) => slides[places[position] ?? -1] ?? [])
}

/** In the order in which they are read. */
const tiers = ['title', 'body', 'detail', 'source'] as const
export interface TextBlock {
  tier: (typeof tiers)[number]
  text: string
  songLines?: LayerSongLine[]
}
const tierOfKind: Partial<Record<TextKind, TextBlock['tier']>> = {
  title: 'title',
  subtitle: 'detail',
  lowerThird: 'detail',
  reference: 'source',
  attribution: 'source',
}
const kindOf = (layer: Layer) => roleFamilyOf(roleOfLayer(layer))
const textLayersOf = (layers: unknown) =>
  (Array.isArray(layers) ? (layers as Layer[]) : []).filter(({ type }) => type === 'text')
/** Files of others may have the words themselves as a layer's text. */
const writtenOn = ({ text }: Layer) => (typeof text === 'string' ? (text as string) : resolveTextContent(text?.content))

function wordsOn(layer: Layer): Omit<TextBlock, 'tier'> | null {
  const [written, lines] = [writtenOn(layer), songLinesOf(layer.text) ?? []]
  const inline = parseInlineChords(written)
  if (written.trim()) return { text: inline?.text ?? written, ...(!inline && lines.length && { songLines: lines }) }
  const songLines = lines.filter(({ lyrics }) => lyrics)
  return songLines.length ? { text: lyricsOf(songLines), songLines } : null
}

/** The words of a slide's texts, each with its part in the slide. Of texts without a known role the weightiest is the body. */
export function extractSlideTextTiers(layers: unknown): TextBlock[] {
  const texts = textLayersOf(layers)
  const weightOf = (layer: Layer) =>
    writtenOn(layer).length * ((layer.text as TextRecord | undefined)?.fontSize ?? 1) ** 2
  const unnamed = texts.filter((layer) => kindOf(layer) === 'other')
  const main = unnamed.toSorted((a, b) => weightOf(b) - weightOf(a))[0]
  return texts.flatMap((layer) => {
    const words = wordsOn(layer)
    const isAside = layer !== main && unnamed.includes(layer)
    return words ? [{ tier: isAside ? 'detail' : (tierOfKind[kindOf(layer)] ?? 'body'), ...words }] : []
  })
}

/** A slide's words as one text, and beside them the lines with their chords; none when there are no chords. */
export function slideBodyAndChords(layers: unknown): { body: string; chords: string } {
  const blocks = extractSlideTextTiers(layers)
  const inOrder = tiers.flatMap((wanted) => blocks.filter(({ tier }) => tier === wanted))
  const charts = textLayersOf(layers).flatMap((layer) => {
    const lines = songLinesOf(layer.text) ?? []
    const hasChords = lines.some(({ chords }) => chords.length)
    return [
      ...(parseInlineChords(writtenOn(layer)) ? [{ text: writtenOn(layer), hasChords: true }] : []),
      ...(lines.length ? [{ text: lines.map(lineToChordPro).join('\n'), hasChords }] : []),
    ]
  })
  const chords = charts.some(({ hasChords }) => hasChords) ? charts.map(({ text }) => text).join('\n') : ''
  return { body: inOrder.map(({ text }) => text).join('\n\n'), chords: chords.trim() }
}
