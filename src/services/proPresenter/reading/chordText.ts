import { parseInlineChords } from '../../../content/pour/lyricRows.ts'
import { lyricsOf, type SongLine } from '../../../content/songs/song.ts'
import type { Layer } from '../../../layers/layer.ts'
import { blanksBeforeText, parseSimpleRtf } from '../rtf/parseSimpleRtf.ts'
import type { Cue } from '../schema/presentation.ts'
import type { Graphics_Text } from '../schema/text.ts'

/** The words without the chords that were typed between them: those are not for the congregation. Null without any. */
export const chordsAmongWords = ({ rtfData, chordPro }: Graphics_Text, lineIds?: string) =>
  chordPro?.enabled ? parseInlineChords(parseSimpleRtf(rtfData).text, lineIds) : null

function chordTextOf({ rtfData, attributes, chordPro }: Graphics_Text): string {
  const chords = (attributes?.customAttributes ?? []).flatMap(({ chord, range }) =>
    chord && range ? { chord, start: range.start } : [],
  )
  if (!rtfData.length || !(chords.length || chordPro?.enabled)) return ''
  const words = parseSimpleRtf(rtfData).text
  const blanks = blanksBeforeText(rtfData)
  // From the last to the first: a chord moves all letters behind it.
  const written = chords
    .toSorted((a, b) => a.start - b.start)
    .reduceRight((text, { chord, start }) => {
      const at = Math.min(Math.max(0, start - blanks), words.length)
      return `${text.slice(0, at)}[${chord}]${text.slice(at)}`
    }, words)
  return written.trim()
}

/** The words of the cue's first text that has chords, with each chord in square brackets before its letter. */
export function extractCueChordText({ actions }: Cue): string | undefined {
  const elements = actions.flatMap(({ slide }) => slide?.presentation?.baseSlide?.elements ?? [])
  for (const { element } of elements) {
    const written = element?.text && chordTextOf(element.text)
    if (written) return written
  }
  return undefined
}

/** The lines of `words` with the chords that `chordText` has above them; null when it has none, or other words. */
function chordedLines(words: string, chordText: string, id: string): SongLine[] | null {
  const shown = words.split('\n')
  const lines = chordText.split('\n').map((written, number) => {
    const line: SongLine = { id: `${id}-l${number}`, lyrics: '', chords: [] }
    written.split(/\[([^\]]+)\]/).forEach((piece, at) => {
      const position = line.lyrics.length
      if (at % 2 === 0) line.lyrics += piece
      // The slide itself may have something in brackets.
      else if (shown[number]?.startsWith(`[${piece}]`, position)) line.lyrics += `[${piece}]`
      else line.chords.push({ id: `${line.id}-c${line.chords.length}`, chord: piece, position })
    })
    return line
  })
  return lyricsOf(lines) === words && lines.some(({ chords }) => chords.length) ? lines : null
}

/** The layers of a cue's slide, with its chords in the song lines of the text that they belong to. */
export function withCueChords(layers: Layer[], cue: Cue, section: { sectionId: string; sectionName: string }): Layer[] {
  const chordText = extractCueChordText(cue)
  if (!chordText) return layers
  for (const [at, { id, text }] of layers.entries()) {
    const songLines = typeof text?.content === 'string' && chordedLines(text.content, chordText, id)
    if (songLines) return layers.with(at, { ...layers[at]!, text: { ...text!, songLines, ...section } })
  }
  return layers
}
