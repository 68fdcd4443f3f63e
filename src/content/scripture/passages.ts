import type { Credit } from '../credits.ts'
import { formatPassageReference, parsePassageReference, readLeadingReference } from './references.ts'

export interface ScripturePassage {
  reference: string
  /** "[16] For God … [17] …" */
  text: string
  translation: string
}
export interface Verse {
  ref: string
  /** Absent where the passage has no verse numbers. */
  number?: number
  text: string
}
interface Marker {
  number: number
  start: number
  end: number
}

const collapse = (text: string) => text.replace(/\s+/g, ' ').trim()
const raisedDigits = '⁰¹²³⁴⁵⁶⁷⁸⁹'
/** Small and raised in every font, theme and export, so that nobody reads it out. */
export const raisedNumber = (number: number): string =>
  `${number}`.replace(/\d/g, (digit) => raisedDigits[Number(digit)]!)
const markersOf = (text: string, pattern: RegExp): Marker[] =>
  [...text.matchAll(pattern)].map((match) => ({
    number: Number(
      match[0].replace(/\D/g, (sign) => (raisedDigits.includes(sign) ? `${raisedDigits.indexOf(sign)}` : '')),
    ),
    start: match.index,
    end: match.index + match[0].length,
  }))

/** Bare numbers are verses only while they count up from the first verse: "the 12 tribes" is none. */
function findMarkers(text: string, firstVerse: number | undefined): Marker[] {
  const marked = markersOf(text, /\[\d{1,3}\]|(?<=^|\s)[⁰¹²³⁴-⁹]+/g)
  if (marked.length) return marked
  const counted: Marker[] = []
  for (const marker of markersOf(text, /(?<=^|\s)\d{1,3}(?=[\s\p{Lu}“‘"'(])/gu)) {
    const before = counted.at(-1)?.number ?? firstVerse
    if (marker.start === 0 || (before !== undefined && marker.number === before + 1)) counted.push(marker)
  }
  return counted
}

export function splitPassageVerses(reference: string, passage: string): Verse[] {
  const text = collapse(passage)
  if (!text) return []
  const parsed = readLeadingReference(reference)?.reference
  const firstVerse = parsed && (parsed.verseStart ?? 1)
  const markers = findMarkers(text, parsed?.verseStart && parsed.verseEnd === undefined ? undefined : firstVerse)
  if (!markers.length) return [{ ref: reference.trim(), text }]
  // What stands before the first number is a heading, unless the first verse was copied without its number.
  if (firstVerse !== undefined && markers[0]!.number > firstVerse)
    markers.unshift({ number: firstVerse, start: 0, end: 0 })
  const chapter = /^(.*?\s\d+) ?:/.exec(reference.trim())?.[1] ?? reference.trim()
  const verses = markers.map(({ number, end }, index) => ({
    ref: chapter ? `${chapter}:${number}` : String(number),
    number,
    text: text.slice(end, markers[index + 1]?.start).trim(),
  }))
  return verses.filter((verse) => verse.text)
}

/** "John 3:16-18 (ESV)" for the verses of one slide. */
export function referenceLabel(verseRefs: readonly string[], translation?: string): string {
  const [first = '', last = ''] = [verseRefs[0], verseRefs.at(-1)].map((ref) => ref?.replace(/^Psalms(?= \d)/, 'Psalm'))
  const range = first === last ? first : `${first}-${last.slice(last.lastIndexOf(':') + 1)}`
  return range && translation ? `${range} (${translation})` : range
}

const holders = new Map([
  ['ESV', { holder: 'Crossway', notice: 'ESV® Bible © 2001 by Crossway. Used by permission. All rights reserved.' }],
])
/** Null where no rights of the translation are known. */
export function buildScriptureCredit(verseRefs: readonly string[], translation: string | undefined): Credit | null {
  const rights = holders.get(translation ?? '')
  if (!rights) return null
  const title = referenceLabel(verseRefs, translation)
  return { kind: 'scripture', required: true, title, ...rights, source: { provider: 'bible', id: translation! } }
}

/** A passage as it is copied from elsewhere, with its reference on the first or the last line. */
export function readPastedPassage(pasted: string): ScripturePassage | null {
  const lines = pasted.split(/\r?\n/).filter((line) => line.trim())
  if (lines.length < 2) return null
  for (const at of [0, lines.length - 1]) {
    const line = lines[at]!.replace(/^[\s—–-]+/, '').trim()
    const [, bare = line, translation = ''] = /^(.*\d)\s[^\d]*?\(?([A-Z]{3,5}\d*)\)?$/.exec(line) ?? []
    const reference = parsePassageReference(bare)
    const text = lines.toSpliced(at, 1).join('\n')
    if (reference) return { reference: formatPassageReference(reference), text, translation }
  }
  return null
}

const escapeHtml = (text: string) => text.replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`)

export function passageToHtml(
  { reference, text, translation }: ScripturePassage,
  { includeReference = true, includeTranslation = true, blockquote = true } = {},
): string {
  const source = includeTranslation && translation ? `${reference} (${translation})` : reference
  const body = `<p>${escapeHtml(collapse(text))}</p>${includeReference ? `<p><em>— ${escapeHtml(source)}</em></p>` : ''}`
  if (!blockquote) return body
  const attributes = `data-scripture-translation="${escapeHtml(translation)}" data-scripture-reference="${escapeHtml(reference)}"`
  return `<blockquote ${attributes}>${body}</blockquote>`
}
