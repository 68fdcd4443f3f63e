import { readChordLine } from './chords.ts'
import { readSectionHeading, sectionEnvironment } from './sectionNames.ts'
import { isEmptyLine, type Song, type SongChord, type SongLine, type SongMetadata, type SongSection } from './song.ts'
import { createChordId, createLineId, createSectionId } from './songIds.ts'

interface Directive {
  name: string
  value: string
}
const longNames = new Map([
  ['t', 'title'],
  ['c', 'comment'],
  ['ci', 'comment'],
  ['cb', 'comment'],
  ['comment_italic', 'comment'],
  ['comment_box', 'comment'],
  ...(['verse', 'chorus', 'bridge', 'tab', 'grid'] as const).flatMap((name): [string, string][] => [
    [`so${name[0]}`, `start_of_${name}`],
    [`eo${name[0]}`, `end_of_${name}`],
  ]),
])
/** What stands in these is not sung. */
const unsungEnvironments = new Set(['tab', 'grid', 'abc', 'ly', 'svg'])

export const splitLines = (text: string): string[] => text.replace(/^\uFEFF/, '').split(/\r\n|[\r\n\u2028]/)

export function readDirective(line: string): Directive | null {
  const [, word, rest = ''] = /^\{\s*([\w-]+)(?:[:\s](.*))?\}$/.exec(line.trim()) ?? []
  if (!word) return null
  const [name, value] = [word.toLowerCase(), rest.replace(/^\s*:/, '').trim()]
  const meta = name === 'meta' && /^(\S+)\s+(.*)$/.exec(value)
  return meta ? { name: meta[1]!.toLowerCase(), value: meta[2]! } : { name: longNames.get(name) ?? name, value }
}

/** Turns "Verse 1" on a line of its own into a section, in texts that mark none themselves. */
export function wrapPlainSectionHeadings(text: string): string {
  if (/\{start_of_/i.test(text)) return text
  const lines: string[] = []
  let open: string | null = null
  for (const line of splitLines(text)) {
    const heading = readSectionHeading(line)
    if (heading && open) lines.push(`{end_of_${open}}`)
    if (heading) open = sectionEnvironment(heading)
    lines.push(heading ? `{start_of_${open}: ${heading}}` : line)
  }
  return [...lines, ...(open ? [`{end_of_${open}}`] : [])].join('\n')
}

const textFields = [
  'title',
  'artist',
  'author',
  'key',
  'ccli',
  'copyright',
  'album',
  'year',
  'arrangement',
  'performer',
]
/** The first value of each directive wins. */
export function readSongMetadata(directives: readonly Directive[]): SongMetadata {
  const first = (wanted: string) => directives.find(({ name, value }) => name === wanted && value)?.value
  const entries = [
    ...textFields.map((field) => [field, first(field)] as const),
    ...['tempo', 'capo'].map((field) => [field, Number.parseInt(first(field) ?? '', 10)] as const),
    ['timeSignature', first('time')] as const,
  ]
  return Object.fromEntries(entries.filter(([, value]) => value !== undefined && !Number.isNaN(value)))
}

/** Joins the syllables that a chart pulled apart to make room for chords. */
export function removeLyricHyphens<Chord extends { position: number }>(
  lyrics: string,
  chords: Chord[],
): { lyrics: string; chords: Chord[] } {
  const hyphens = /(?<!\s)\s+-\s+|(?<=\p{Ll})-(?=\p{Ll})/gu
  // "well-beloved" is spelled so: only a chord beside it makes a hyphen a syllable's.
  const isForChord = ({ 0: run, index }: RegExpExecArray) =>
    chords.some(({ position }) => run.length > 1 || position === index || position === index + 1)
  const runs = [...lyrics.matchAll(hyphens)].filter(isForChord)
  if (!runs.length) return { lyrics, chords }
  const removedBefore = (position: number) =>
    runs.reduce((sum, run) => sum + Math.min(run[0].length, Math.max(0, position - run.index)), 0)
  return {
    lyrics: lyrics.replace(hyphens, (run, at: number) => (runs.some(({ index }) => index === at) ? '' : run)),
    chords: chords.map((chord) => ({ ...chord, position: chord.position - removedBefore(chord.position) })),
  }
}

const createChord = (chord: string, position: number, index: number, offsetX = 0): SongChord => ({
  id: createChordId(index),
  chord,
  position,
  offsetX,
})

const nudgedChord = /^(.*)\|ox(-?\d+(?:\.\d+)?)$/
/** For readers that know plain chords only. The k-th mark of a chord, counted from 0, has its nudge under "<chord>:<k>". */
export function extractChordOffsets(text: string): { cleanedText: string; offsetMap: Map<string, number> } {
  const [offsetMap, counts] = [new Map<string, number>(), new Map<string, number>()]
  const cleanedText = text.replace(/\[([^[\]]*)\]/g, (_mark, inner: string) => {
    const [, chord = inner, offset] = nudgedChord.exec(inner) ?? []
    const count = counts.get(chord) ?? 0
    counts.set(chord, count + 1)
    if (offset) offsetMap.set(`${chord}:${count}`, Number(offset))
    return `[${chord}]`
  })
  return { cleanedText, offsetMap }
}

/** A line with its chords in square brackets; "[G|ox12]" is a G that was nudged by 12 pixels. */
export function parseLyricLine(text: string): SongLine {
  const chords: SongChord[] = []
  let marksLength = 0
  const words = text.replace(/\[([^[\]]*)\]/g, (mark: string, inner: string, at: number) => {
    const [, name = inner, offset = 0] = nudgedChord.exec(inner) ?? []
    if (name.trim()) chords.push(createChord(name.trim(), at - marksLength, chords.length, Number(offset)))
    marksLength += mark.length
    return ''
  })
  return trimLine(words, chords)
}

function trimLine(words: string, chords: SongChord[]): SongLine {
  // The bars and beats between chords are nothing to show to a congregation.
  const isWordless = chords.length > 0 && !/\p{L}/u.test(words.replace(/\d+x|x\d+/gi, ''))
  if (isWordless) return { id: createLineId(), lyrics: '', chords }
  const lyrics = words.trim()
  const indent = words.length - words.trimStart().length
  const place = (position: number) => Math.min(lyrics.length, Math.max(0, position - indent))
  return { id: createLineId(), lyrics, chords: chords.map((one) => ({ ...one, position: place(one.position) })) }
}

const takesChordsFromAbove = (line: string | undefined): line is string =>
  !!line?.trim() && !/^\s*[{#]|\[/.test(line) && !readChordLine(line).length && !readSectionHeading(line)

/** Reads the line at `at`; a line of chords takes the words below it along. */
function readLine(lines: readonly string[], at: number): { line: SongLine; taken: number } {
  const text = lines[at]!
  const above = readChordLine(text).map(({ chord, column }, index) => createChord(chord, column, index))
  if (!above.length) return { line: parseLyricLine(text), taken: 1 }
  const next = lines[at + 1]
  const hasWordsBelow = !text.includes('|') && takesChordsFromAbove(next)
  return hasWordsBelow ? { line: trimLine(next, above), taken: 2 } : { line: trimLine('', above), taken: 1 }
}

function startedSection({ name, value }: Directive): string | null {
  if (name === 'comment') return readSectionHeading(value)
  if (!name.startsWith('start_of_')) return null
  const environment = name.slice('start_of_'.length).replace(/_/g, ' ')
  const label = /^label\s*=\s*"(.*)"$/.exec(value)?.[1] ?? value
  return label || (readSectionHeading(environment) ?? environment)
}

function sungLines(text: string): string[] {
  let isUnsung = false
  return splitLines(text.replace(/\u00a0/g, ' ')).filter((line) => {
    const [, edge, environment = ''] = /^(start|end)_of_(.*)$/.exec(readDirective(line)?.name ?? '') ?? []
    if (!edge || !unsungEnvironments.has(environment)) return !isUnsung && !line.startsWith('#')
    isUnsung = edge === 'start'
    return false
  })
}

function readSections(lines: readonly string[]): SongSection[] {
  const sections: SongSection[] = []
  let open: SongSection | null = null
  const start = (type: string) => sections[sections.push({ id: createSectionId(), type, lines: [] }) - 1]!
  for (let at = 0; at < lines.length; at++) {
    const directive = readDirective(lines[at]!)
    if (directive) {
      const name = startedSection(directive)
      // "{comment: Chorus}" and "{start_of_chorus}" in a row are one heading.
      const isSaidTwice = name && open && !open.lines.length && open.type.startsWith(name)
      if (name && !isSaidTwice) open = start(name)
      if (directive.name.startsWith('end_of_')) open = null
      continue
    }
    const { line, taken } = readLine(lines, at)
    at += taken - 1
    if (!isEmptyLine(line)) (open ??= start('')).lines.push(line)
    else if (!open?.type) open = null
    else if (open.lines.length && !isEmptyLine(open.lines.at(-1)!)) open.lines.push(line)
  }
  return sections.map((section) => ({ ...section, lines: withoutEmptyEnd(section.lines) }))
}

const withoutEmptyEnd = (lines: readonly SongLine[]): SongLine[] =>
  lines.slice(0, lines.findLastIndex((line) => !isEmptyLine(line)) + 1)

/** Reads ChordPro, charts with chords above the words, and plain lyrics. It never fails. */
export function parseChordProSong(text: string): Song {
  const lines = sungLines(wrapPlainSectionHeadings(text))
  const sections = readSections(lines)
  for (const section of sections)
    section.lines = section.lines.map((line) => ({ ...line, ...removeLyricHyphens(line.lyrics, line.chords) }))
  const directives = lines.map(readDirective).filter((directive) => directive !== null)
  return { metadata: readSongMetadata(directives), sections, rawText: text }
}
