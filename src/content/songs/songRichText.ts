import { randomBase36 } from '../../services/projectFolder/model/ids.ts'
import type { RichTextNode } from '../../services/projectFolder/model/records.ts'
import { withoutEmptyEnd } from './parseChordPro.ts'
import { hasLyrics, type Song, type SongLine, type SongMetadata, type SongSection } from './song.ts'
import { createChordId, createLineId, createSectionId } from './songIds.ts'

/** A chord above the chart; `pos` counts as the editor does, from 1, with 2 more for each paragraph. */
export interface ChordDecoration {
  id: string
  pos: number
  chord: string
  offsetX?: number
}
export const chordLineColor = '#1976d2'

const bold = { type: 'bold' }
const chordColor = { type: 'textStyle', attrs: { color: chordLineColor } }
const isBold = ({ marks }: RichTextNode) => !!marks?.some(({ type }) => type === 'bold')
const isChordColored = ({ marks }: RichTextNode) => !!marks?.some(({ attrs }) => attrs?.color === chordLineColor)

const chordOnlyLine = (text: string): SongLine => ({
  id: createLineId(),
  lyrics: '',
  chords: text
    .trim()
    .split(/ {2,}/)
    .map((chord, index) => ({ id: createChordId(index), chord: chord.trim(), position: 4 * index, offsetX: 0 })),
})

export function parseSongFromRichText(
  document: RichTextNode,
  decorations: readonly ChordDecoration[],
  metadata: SongMetadata = {},
): Song {
  const sorted = decorations.toSorted((a, b) => a.pos - b.pos)
  const sections: SongSection[] = []
  const start = (type: string) => sections[sections.push({ id: createSectionId(), type, lines: [] }) - 1]!
  const add = (line: SongLine) => (sections.at(-1) ?? start('')).lines.push(line)
  let position = 1
  for (const node of document.content ?? []) {
    const runs = node.type === 'paragraph' ? (node.content ?? []).filter(({ type }) => type === 'text') : []
    const text = runs.map((run) => run.text ?? '').join('')
    const from = position
    position += text.length + 2
    if (node.type !== 'paragraph') continue
    // A chord behind the last letter is the line's too.
    const chords = sorted
      .filter(({ pos }) => pos >= from && pos <= from + text.length)
      .map(({ id, chord, pos, offsetX = 0 }) => ({ id, chord, position: pos - from, offsetX }))
    const isMarkedLine = text.trim() !== '' && !chords.length && runs.every(isBold)
    if (isMarkedLine && runs.every(isChordColored)) add(chordOnlyLine(text))
    else if (isMarkedLine) start(text)
    else if (text || chords.length || sections.at(-1)?.lines.length) add({ id: createLineId(), lyrics: text, chords })
  }
  return { metadata, sections, rawText: '' }
}

export function songToRichText({ sections }: Pick<Song, 'sections'>): { doc: RichTextNode; chords: ChordDecoration[] } {
  const content: RichTextNode[] = []
  const chords: ChordDecoration[] = []
  let position = 1
  const write = (text: string, marks?: RichTextNode['marks']) => {
    content.push({ type: 'paragraph', ...(text && { content: [{ type: 'text', text, ...(marks && { marks }) }] }) })
    position += text.length + 2
  }
  for (const { type, lines } of sections.filter((section) => section.type.toLowerCase() !== 'comment')) {
    if (type) write(type, [bold])
    for (const line of withoutEmptyEnd(lines)) {
      if (!hasLyrics(line)) {
        write(line.chords.map(({ chord }) => chord).join('  '), [bold, chordColor])
        continue
      }
      for (const { id, chord, position: inLine, offsetX = 0 } of line.chords) {
        const pos = position + Math.min(inLine, line.lyrics.length)
        chords.push({ id: id || `${Date.now()}-${randomBase36(7)}`, pos, chord, offsetX })
      }
      write(line.lyrics)
    }
  }
  return { doc: { type: 'doc', content: content.length ? content : [{ type: 'paragraph' }] }, chords }
}
