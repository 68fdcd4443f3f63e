import type { Layer, TextRecord } from '../../../layers/layer.ts'

interface SongLine {
  lyrics: string
  chords?: { chord: unknown; position: number }[]
}

/** Each chord above its letter; one that would touch the chord before it moves on. */
export function chordLineFor(lyric: string, chords: SongLine['chords'] = []): string {
  const placed = chords
    .map(({ chord, position }) => ({
      name: typeof chord === 'string' ? chord.trim() : '',
      column: Number.isFinite(position) ? Math.min(lyric.length, Math.max(0, Math.round(position))) : 0,
    }))
    .filter(({ name }) => name)
    .toSorted((a, b) => a.column - b.column)
  return placed.reduce((line, { name, column }) => line.padEnd(Math.max(column, line ? line.length + 1 : 0)) + name, '')
}

/** Null when no chord is shown, or the words were changed since the chords were placed. */
export function chordChartText({ chordDisplay, songLines, content }: TextRecord): string | null {
  const isShown = (chordDisplay as { show?: boolean } | undefined)?.show
  if (!isShown || !Array.isArray(songLines) || typeof content !== 'string') return null
  const [lines, words] = [songLines as SongLine[], content.split('\n')]
  const chords = lines.map(({ lyrics, chords: own }) => chordLineFor(lyrics, own))
  const fits =
    words.length === lines.length && lines.every(({ lyrics }, index) => lyrics.length === words[index]!.length)
  if (!fits || !chords.some(Boolean)) return null
  return words.flatMap((line, index) => (chords[index] ? [chords[index], line].filter(Boolean) : [line])).join('\n')
}

/** For a screen that draws no chords: they become lines of the text, in letters of one width so that they stay in place. */
export const flattenChordDisplays = (layers: readonly Layer[]): Layer[] =>
  layers.map((layer) => {
    const content = layer.text && chordChartText(layer.text)
    if (!content) return layer
    const { chordDisplay: _display, songLines: _lines, structuredText: _runs, ...text } = layer.text!
    return { ...layer, text: { ...text, content, fontFamily: 'Cousine', align: 'left' } }
  })
