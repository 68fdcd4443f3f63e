import { parseChordProSong, splitLines } from './parseChordPro.ts'
import { lyricsOf, type Song, type SongMetadata, type SongSection } from './song.ts'

const songNumber = /^CCLI Song\s*(?:#|No\.?)?\s*(\d+)/i
const copyrightLine = /^(?:©|Copyright\s+(?:©|\(c\)|\d{4}))/i
const licenceLine = /^(?:For use solely|CCLI Licen[cs]e|All rights reserved)/i
const longestFooter = 8

/** The lines about rights that lyrics sites put below a song are facts about it, not words to sing. */
function splitFooter(text: string): { body: string; facts: SongMetadata } {
  const lines = splitLines(text.trimEnd())
  const isMark = (line: string) => songNumber.test(line.trim()) || copyrightLine.test(line.trim())
  let start = lines.findIndex((line, index) => index >= lines.length - longestFooter && isMark(line))
  if (start < 1) return { body: text, facts: {} }
  const hasAuthorsAbove = songNumber.test(lines[start]!) && lines[start - 1]!.trim() && lines[start - 2]?.trim() === ''
  if (hasAuthorsAbove) start--
  const footer = lines.slice(start).flatMap((line) => line.trim() || [])
  const ccli = footer.map((line) => songNumber.exec(line)?.[1]).find(Boolean)
  const copyright = footer.find((line) => copyrightLine.test(line))
  const author = footer.find((line) => !isMark(line) && !licenceLine.test(line))
  // Without a song's number nothing says that the lines below the mark are not sung.
  if (!ccli) return { body: lines.toSpliced(start, 1).join('\n'), facts: { ...(copyright && { copyright }) } }
  const facts = { ccli, ...(copyright && { copyright }), ...(author && { author }) }
  return { body: lines.slice(0, start).join('\n'), facts }
}

const wordsOf = ({ lines }: SongSection) =>
  lyricsOf(lines)
    .toLowerCase()
    .replace(/[^\p{L}\d]/gu, '')

/** A stanza that comes again is a chorus; the others are verses. */
function nameStanzas(sections: readonly SongSection[]): SongSection[] {
  const words = sections.map(wordsOf)
  const isRepeated = (one: string) => words.indexOf(one) !== words.lastIndexOf(one)
  const choruses = [...new Set(words.filter((one) => one && isRepeated(one)))]
  const verses = words.filter((one) => one && !isRepeated(one))
  const nameOf = (one: string, index: number) => {
    if (!one) return index ? 'Instrumental' : 'Intro'
    if (!isRepeated(one)) return `Verse ${verses.indexOf(one) + 1}`
    return choruses.length > 1 ? `Chorus ${choruses.indexOf(one) + 1}` : 'Chorus'
  }
  return sections.map((section, index) => ({ ...section, type: nameOf(words[index]!, index) }))
}

/** "Chorus" with nothing below it means: sing it again. */
function spellOutRepeats(sections: readonly SongSection[]): SongSection[] {
  return sections.flatMap((section) => {
    const sung = section.lines.length ? section : sections.find((one) => one.type === section.type && one.lines.length)
    return sung ? { ...section, lines: sung.lines } : []
  })
}

/** Words as people paste them: with or without chords, headings, a title above and the rights below. */
export function readPastedSong(text: string): Song {
  const { body, facts } = splitFooter(text)
  const song = parseChordProSong(body)
  const [first, second] = song.sections
  const isTitle = !song.metadata.title && !first?.type && first?.lines.length === 1 && !first.lines[0]!.chords.length
  const title = isTitle && second?.type ? first.lines[0]!.lyrics : undefined
  const sections = song.sections.slice(title ? 1 : 0)
  return {
    metadata: { ...facts, ...song.metadata, ...(title && { title }) },
    sections: sections.some(({ type }) => type) ? spellOutRepeats(sections) : nameStanzas(sections),
    rawText: text,
  }
}
