import type { Layer } from '../../layers/layer.ts'
import { caretXAtIndex, computeCaretLines, type MeasureText } from './caret.ts'
import { measureLineWidth, type MeasureStyle } from './measureText.ts'
import type { SongLine, TextLayout } from './textLayout.ts'

export interface ChordGlyph {
  id: string
  chord: string
  /** From the layer's corner; `y` is the top of the band above the line. */
  x: number
  y: number
  lineIndex: number
  /** Moved aside because the chord before it needs the room. */
  pushed: boolean
}

/** Neighbours keep a quarter of their size between them, or two chords read as one. */
function spread(glyphs: ChordGlyph[], font: MeasureStyle, measure: MeasureText): ChordGlyph[] {
  const right = new Map<number, number>()
  return glyphs
    .toSorted((a, b) => a.lineIndex - b.lineIndex || a.x - b.x)
    .map((glyph) => {
      const free = right.get(glyph.lineIndex) ?? -Infinity
      const x = Math.max(glyph.x, free)
      right.set(glyph.lineIndex, x + measure(glyph.chord, font) + font.size / 4)
      return x > glyph.x ? { ...glyph, x, pushed: true } : glyph
    })
}

/** Chord names above the letters that they belong to; none where words and song lines have come apart. */
export function placeChordGlyphs(
  layout: TextLayout,
  layer: Layer,
  text: string,
  songLines: readonly SongLine[] | undefined,
  measure: MeasureText = measureLineWidth,
  chordFont?: MeasureStyle,
): ChordGlyph[] {
  const lyrics = text.split('\n')
  if (!songLines?.length || !(layout.chordBand > 0) || lyrics.length !== songLines.length) return []
  if (songLines.some((line, index) => (line.lyrics ?? '').length !== lyrics[index]!.length)) return []
  const caret = computeCaretLines(layout, layer, text)
  const lift = Math.max(0, layout.drawnBaselineOffset - layout.halfLeading - layout.inkAbove)
  let paragraphStart = 0
  const glyphs = songLines.flatMap((songLine, number) => {
    const start = paragraphStart
    paragraphStart += lyrics[number]!.length + 1
    return (songLine.chords ?? []).flatMap(({ id, chord, position = 0, offsetX = 0 }, order): ChordGlyph[] => {
      if (!chord) return []
      const index = start + Math.min(Math.max(0, position), lyrics[number]!.length)
      const line = caret.lines.findLast((one) => one.startIndex <= index) ?? caret.lines[0]!
      const x = caret.originX + caretXAtIndex(line, caret.segmentsByLine[line.index]!, index, measure) + offsetX
      const y = caret.originY + line.top + lift - layout.chordBand
      return [{ id: id ?? `${number}-${order}`, chord, x, y, lineIndex: line.index, pushed: false }]
    })
  })
  const font = chordFont ?? { family: 'sans-serif', size: 0.6 * layout.fontSize, letterSpacing: 0 }
  return spread(glyphs, font, measure)
}
