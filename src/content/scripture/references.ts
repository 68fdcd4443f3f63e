import { bibleBookAliases, bibleBooks } from './books.ts'
import { bibleVerseCounts } from './verseCounts.ts'

export interface PassageReference {
  book: string
  chapter: number
  /** Absent for a whole chapter. */
  verseStart?: number
  verseEnd?: number
}

const longestFirst = [...bibleBooks.map((book) => [book.toLowerCase(), book] as const), ...bibleBookAliases].toSorted(
  (a, b) => b[0].length - a[0].length,
)

/** The book that a text begins with, by its canonical name, and what follows it. */
export function parseBibleBookPrefix(text: string): { book: string; rest: string } | null {
  const typed = text.trim().replace(/\s+/g, ' ')
  const lower = typed.toLowerCase()
  const found = longestFirst.find(([name]) => lower.startsWith(name) && !/[a-z]/.test(lower[name.length] ?? ''))
  return found ? { book: found[1], rest: typed.slice(found[0].length).replace(/^\./, '').trim() } : null
}

/** The reference that a text begins with, and the text after it. */
export function readLeadingReference(text: string): { reference: PassageReference; rest: string } | null {
  const { book = '', rest = '' } = parseBibleBookPrefix(text) ?? {}
  const [read, first, verse, last] = /^(\d+)(?: ?: ?(\d+))?(?: ?[-–—] ?(\d+))?/.exec(rest) ?? []
  if (!read) return null
  const after = rest.slice(read.length).trim()
  const hasOneChapter = bibleVerseCounts[book]!.length === 1
  if (!verse && hasOneChapter)
    return { reference: { book, chapter: 1, verseStart: Number(first), verseEnd: Number(last ?? first) }, rest: after }
  if (!verse) return last ? null : { reference: { book, chapter: Number(first) }, rest: after }
  const verses = { verseStart: Number(verse), ...(last && { verseEnd: Number(last) }) }
  return { reference: { book, chapter: Number(first), ...verses }, rest: after }
}

/** Null unless the whole text is one reference. */
export function parsePassageReference(text: string): PassageReference | null {
  const read = readLeadingReference(text)
  return read && !read.rest ? read.reference : null
}

/** "John 3", "John 3:16" or "John 3:16-18". */
export function formatPassageReference({ book, chapter, verseStart, verseEnd }: PassageReference): string {
  if (verseStart === undefined) return `${book} ${chapter}`
  return `${book} ${chapter}:${verseStart}${verseEnd !== undefined && verseEnd !== verseStart ? `-${verseEnd}` : ''}`
}

export function suggestBibleBooks(text: string): string[] {
  const typed = text.trim().toLowerCase().replace(/\s+/g, ' ')
  const start = typed.replace(/^([123]) ?/, '$1 ')
  const byName = bibleBooks.filter((book) => book.toLowerCase().startsWith(start))
  const byWord = bibleBooks.filter((book) => book.toLowerCase().includes(` ${start}`))
  return [...new Set([...byName, ...byWord])]
}

/** Every chapter of Psalms and every verse of its longest fits. */
const completionCap = 176
const upTo = (last: number) => Array.from({ length: Math.min(last, completionCap) }, (_, index) => index + 1)

/** Completes a book, then its chapter, a verse, and a range. */
export function suggestScriptureReferences(text: string): string[] {
  const prefix = parseBibleBookPrefix(text)
  if (!prefix) return suggestBibleBooks(text)
  const { book, rest } = prefix
  const chapters = bibleVerseCounts[book]!
  const [read, chapter = '', colon, verse = '', hyphen] = /^(?:(\d+)(:)?(\d*)(-)?\d*)?$/.exec(rest) ?? []
  if (read === undefined) return []
  const beginning = (typed: string) => (number: number) => String(number).startsWith(typed)
  if (!colon)
    return upTo(chapters.length)
      .filter(beginning(chapter))
      .map((number) => `${book} ${number}`)
  const verses = upTo(chapters[Number(chapter) - 1] ?? 0)
  if (!hyphen) return verses.filter(beginning(verse)).map((number) => `${book} ${chapter}:${number}`)
  const first = verse || '1'
  return verses.filter((number) => number > Number(first)).map((last) => `${book} ${chapter}:${first}-${last}`)
}

export interface ScriptureReference {
  /** As it was written. */
  book: string
  chapter: number
  startVerse: number
  endVerse: number
  original: unknown
  valid: boolean
}
/** Never fails, and ignores what follows the reference. A chapter alone reads as its first verse. */
export function parseScriptureReference(original: unknown): ScriptureReference {
  const read = typeof original === 'string' && readLeadingReference(original)
  if (!read) return { book: '', chapter: 0, startVerse: 0, endVerse: 0, original, valid: false }
  const { chapter, verseStart: startVerse = 1, verseEnd: endVerse = startVerse } = read.reference
  return { book: /^\d?\D+/.exec(original.trim())![0].trim(), chapter, startVerse, endVerse, original, valid: true }
}
