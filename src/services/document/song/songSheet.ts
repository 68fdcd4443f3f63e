import { chunkSongSections } from '../../../content/songs/plainSlides.ts'
import { groupBySection } from '../../../content/songs/sectionCounts.ts'
import { isEmptyLine, type Song, type SongLine, type SongSection } from '../../../content/songs/song.ts'
import { createLineId, createSectionId } from '../../../content/songs/songIds.ts'
import { readSongSlide } from '../../../content/songs/songSlides.ts'
import type { RichTextNode, StoreSlide } from '../../../model/records.ts'
import { plainTextOf } from '../documentScript.ts'

/** The words of one slide of a song. */
export interface SongSegment {
  /** Null, or an id that no slide has, for a slide that is still to be made. */
  slideId: string | null
  sectionName: string
  lines: SongLine[]
}
/** A chord above the character at `pos` of the document. */
export interface DocumentChord {
  id: string
  pos: number
  chord: string
  offsetX?: number
}
export interface SongView {
  json: RichTextNode
  decorations: DocumentChord[]
}

export const segmentsOfSlides = (slides: readonly StoreSlide[]): SongSegment[] =>
  slides.flatMap((slide) => {
    const read = readSongSlide(slide)
    return read ? [{ slideId: slide.id, ...read }] : []
  })

const sizeOf = (node: RichTextNode) => (node.type === 'songSlideBreak' ? 1 : plainTextOf(node).length + 2)
const withText = (text: string) => (text ? { content: [{ type: 'text', text }] } : {})

/** A heading for each section, a paragraph for each line, and a break between two slides of one section. */
export function buildSongDocument(segments: readonly SongSegment[]): SongView {
  const content: RichTextNode[] = []
  const decorations: DocumentChord[] = []
  let position = 0
  const add = (node: RichTextNode) => {
    content.push(node)
    position += sizeOf(node)
  }
  segments.forEach(({ slideId, sectionName, lines }, at) => {
    if (sectionName !== (segments[at - 1]?.sectionName ?? ''))
      add({ type: 'heading', attrs: { level: 3, slideId }, ...withText(sectionName) })
    else if (at) add({ type: 'songSlideBreak', attrs: { slideId } })
    if (!lines.length) add({ type: 'paragraph' })
    for (const { lyrics, chords } of lines) {
      for (const { id, chord, position: inLine, offsetX } of chords)
        decorations.push({
          id,
          chord,
          pos: position + 1 + Math.min(inLine, lyrics.length),
          ...(offsetX && { offsetX }),
        })
      add({ type: 'paragraph', ...withText(lyrics) })
    }
  })
  return { json: { type: 'doc', content: content.length ? content : [{ type: 'paragraph' }] }, decorations }
}

export function readSongDocumentSegments({ json, decorations }: SongView): SongSegment[] {
  const segments: SongSegment[] = []
  const sorted = decorations.toSorted((a, b) => a.pos - b.pos)
  let position = 0
  for (const node of json.content ?? []) {
    const [text, nodeStart] = [plainTextOf(node), position + 1]
    const nodeEnd = nodeStart + text.length
    const slideId = (node.attrs?.['slideId'] as string | undefined) ?? null
    position += sizeOf(node)
    if (node.type === 'heading') segments.push({ slideId, sectionName: text.trim(), lines: [] })
    else if (node.type === 'songSlideBreak' || !segments.length)
      segments.push({ slideId, sectionName: segments.at(-1)?.sectionName ?? '', lines: [] })
    if (node.type !== 'paragraph') continue
    const chords = sorted
      .filter(({ pos, chord }) => chord && pos >= nodeStart && pos <= nodeEnd)
      .map(({ pos, ...chord }) => ({ ...chord, position: pos - nodeStart }))
    segments.at(-1)!.lines.push({ id: createLineId(), lyrics: text, chords })
  }
  // An empty line at the end is where the next one is about to be typed; on a slide it would push the words up.
  for (const { lines } of segments) while (lines.length && isEmptyLine(lines.at(-1)!)) lines.pop()
  return segments
}

export const sectionsOfSegments = (segments: readonly SongSegment[]): SongSection[] =>
  groupBySection(segments).map((group) => ({
    id: createSectionId(),
    type: group[0]!.sectionName,
    lines: group.flatMap(({ lines }) => lines),
  }))

/**
 * A chart's sections, on the slides that sections of the same names have now. With `keepsBreaks`, a section of as many
 * lines as before is cut where it was.
 */
export function segmentsOfSong(
  { sections }: Pick<Song, 'sections'>,
  shown: readonly SongSegment[],
  { linesPerSlide, keepsBreaks }: { linesPerSlide: number; keepsBreaks: boolean },
): SongSegment[] {
  const unused = groupBySection(shown)
  return sections.flatMap((section) => {
    const at = unused.findIndex(([first]) => first!.sectionName.toLowerCase() === section.type.toLowerCase())
    const old = at < 0 ? [] : unused.splice(at, 1)[0]!
    const left = section.lines.filter((line) => !isEmptyLine(line))
    const counts = old.map(({ lines }) => lines.filter((line) => !isEmptyLine(line)).length)
    const isAsLong = old.length > 0 && counts.reduce((sum, count) => sum + count, 0) === left.length
    const parts =
      keepsBreaks && isAsLong
        ? counts.map((count) => left.splice(0, count))
        : chunkSongSections([section], linesPerSlide).map(({ songLines }) => songLines)
    const sectionName = old[0]?.sectionName ?? section.type
    return parts.map((lines, index) => ({ slideId: old[index]?.slideId ?? null, sectionName, lines }))
  })
}

/** A whole song as its sheet, and back. */
export function songToRichText(song: Pick<Song, 'sections'>): { doc: RichTextNode; chords: DocumentChord[] } {
  const sections = song.sections.filter(({ type }) => type.toLowerCase() !== 'comment')
  const { json, decorations } = buildSongDocument(
    segmentsOfSong({ sections }, [], { linesPerSlide: 0, keepsBreaks: false }),
  )
  return { doc: json, chords: decorations }
}
export const parseSongFromRichText = (
  doc: RichTextNode,
  chords: DocumentChord[],
  metadata: Song['metadata'] = {},
): Song => ({
  metadata,
  sections: sectionsOfSegments(readSongDocumentSegments({ json: doc, decorations: chords })),
  rawText: '',
})
