import { bibleBooks, bookCodeOf } from '../../content/scripture/books.ts'
import type { ScripturePassage } from '../../content/scripture/passages.ts'
import {
  formatPassageReference,
  parsePassageReference,
  type PassageReference,
} from '../../content/scripture/references.ts'
import { isRecord } from '../../model/equality.ts'
import { isProxyAvailable, noteUnconfigured } from '../app/backendProxies.ts'
import { backendBase, makerSettings } from '../app/makerServices.ts'

type FailureCode = 'INVALID_REFERENCE' | 'NETWORK_ERROR' | 'API_ERROR' | 'NO_API_KEY'
/** Its message is for the user. */
export class ScriptureLookupError extends Error {
  readonly code: FailureCode
  constructor(message: string, code: FailureCode) {
    super(message)
    this.code = code
  }
}
export interface BibleProvider {
  id: string
  name: string
  attribution: string
  requiresApiKey: boolean
  worksOffline: boolean
  isAvailable(): boolean
  lookup(reference: string): Promise<ScripturePassage>
}
type Translation = Pick<BibleProvider, 'id' | 'name' | 'attribution'>

const answerWithinMs = 15_000
const noNetwork = () =>
  new ScriptureLookupError('Network error. Please check your internet connection.', 'NETWORK_ERROR')
const invalid = () => new ScriptureLookupError('Invalid Bible reference. Please check the format.', 'INVALID_REFERENCE')
const notFound = () =>
  new ScriptureLookupError(
    'No passage found for this reference. Please check the book, chapter, and verse.',
    'INVALID_REFERENCE',
  )
const refused = ({ statusText, status }: Response) =>
  new ScriptureLookupError(`API error: ${statusText || status}`, 'API_ERROR')

const ask = (address: string): Promise<Response> =>
  fetch(address, { signal: AbortSignal.timeout(answerWithinMs) }).catch(() => Promise.reject(noNetwork()))
const bodyOf = <Body>(response: Response) => response.json().catch(() => null) as Promise<Body | null>

function requireText(reference: string): string {
  if (!reference.trim()) throw new ScriptureLookupError('Please enter a Bible reference.', 'INVALID_REFERENCE')
  return reference.trim()
}
function requireReference(text: string): PassageReference {
  const reference = parsePassageReference(requireText(text))
  if (!reference) throw invalid()
  return reference
}

const esvOptions = {
  'include-passage-references': 'true',
  'include-verse-numbers': 'true',
  'include-footnotes': 'false',
  'include-headings': 'false',
  'include-short-copyright': 'false',
  'include-copyright': 'false',
  'include-passage-horizontal-lines': 'false',
  'include-heading-horizontal-lines': 'false',
  'include-selahs': 'true',
  'indent-paragraphs': '0',
  'indent-poetry': 'false',
  'indent-declares': '0',
  'indent-psalm-doxology': '0',
  'line-length': '0',
}
const noEsv = () => new ScriptureLookupError('ESV is not available on this server.', 'NO_API_KEY')

async function esvFailure(response: Response): Promise<ScriptureLookupError> {
  if (response.status !== 503) return response.status === 400 ? invalid() : refused(response)
  return (await noteUnconfigured('esv', response))
    ? noEsv()
    : new ScriptureLookupError('ESV is temporarily unavailable. Please try again.', 'API_ERROR')
}

export const esvBibleProvider: BibleProvider = {
  id: 'ESV',
  name: 'English Standard Version',
  attribution: '© Crossway',
  requiresApiKey: true,
  worksOffline: false,
  isAvailable: () => isProxyAvailable('esv'),
  async lookup(reference) {
    if (!esvBibleProvider.isAvailable()) throw noEsv()
    const query = new URLSearchParams({ q: requireText(reference), ...esvOptions })
    const response = await ask(`${backendBase()}/api/esv/passage/text?${query}`)
    if (!response.ok) throw await esvFailure(response)
    const body = await bodyOf<{ canonical?: string; passages?: string[] }>(response)
    if (!body) throw noNetwork()
    const text = body.passages?.[0]?.trim()
    if (!text) throw notFound()
    return { reference: body.canonical || reference, text, translation: 'ESV' }
  },
}

/** The wanted verses of a chapter; a range that runs past its end stops there. */
function passageOf(reference: PassageReference, chapter: { number: number; text: string }[], translation: string) {
  const { verseStart = 1, verseEnd = reference.verseStart ?? Infinity } = reference
  const verses = chapter.filter(({ number }) => number >= verseStart && number <= verseEnd)
  if (!verses.length) throw notFound()
  const text = verses
    .map((verse) => `[${verse.number}] ${verse.text}`)
    .join(' ')
    .trim()
  return { reference: formatPassageReference({ ...reference, verseEnd: verses.at(-1)!.number }), text, translation }
}

interface ChapterItem {
  type?: string
  number?: unknown
  /** Words, lines of poetry, and marks of footnotes that have no words. */
  content?: (string | { text?: string })[]
}
const verseText = ({ content = [] }: ChapterItem) =>
  content
    .map((part) => (typeof part === 'string' ? part : (part.text ?? '')))
    .join(' ')
    .replace(/¶/g, '')
    .replace(/\s+/g, ' ')
    .replace(/ (?=[,.;:!?”’)])/g, '')
    .trim()

export const createRemoteBibleProvider = ({
  translationId,
  ...translation
}: Translation & { translationId: string }): BibleProvider => ({
  ...translation,
  requiresApiKey: false,
  worksOffline: false,
  isAvailable: () => true,
  async lookup(text) {
    const reference = requireReference(text)
    const base = makerSettings.HESK_BIBLE_ADDRESS || 'https://bible.helloao.org/api'
    const response = await ask(`${base}/${translationId}/${bookCodeOf(reference.book)}/${reference.chapter}.json`)
    if (!response.ok) throw response.status === 404 ? notFound() : refused(response)
    const items = (await bodyOf<{ chapter?: { content?: ChapterItem[] } }>(response))?.chapter?.content
    if (!Array.isArray(items)) throw new ScriptureLookupError('API error: malformed response.', 'API_ERROR')
    const verses = items.flatMap((item) =>
      item.type === 'verse' && typeof item.number === 'number' ? { number: item.number, text: verseText(item) } : [],
    )
    return passageOf(reference, verses, translation.id)
  },
})

/** Books, their chapters, and the texts of those chapters' verses. */
type Bundle = string[][][]
const bundles = new Map<string, Promise<Bundle | null>>()

/** From verses by their reference, with a printed Bible's marks for paragraphs and for words that the translators added. */
function bundleOfVerses(verses: Record<string, string>): Bundle {
  const books = new Map(bibleBooks.map((book) => [book, [] as string[][]]))
  for (const [reference, text] of Object.entries(verses)) {
    const [, book = '', chapter, verse] =
      /^(.+) (\d+):(\d+)$/.exec(reference.replace("Solomon's Song", 'Song of Solomon')) ?? []
    const chapters = books.get(book)
    if (!chapters) throw new Error('bundle has an unexpected shape')
    ;(chapters[Number(chapter) - 1] ??= [])[Number(verse) - 1] = text.replace(/# |[[\]]/g, '').trim()
  }
  return [...books.values()]
}

async function readBundle(address: string): Promise<Bundle> {
  const response = await fetch(address)
  if (!response.ok) throw new Error(`bundle fetch returned ${response.status}`)
  const books = await bodyOf<unknown>(response)
  if (isRecord(books)) return bundleOfVerses(books as Record<string, string>)
  const isBook = (book: unknown) => Array.isArray(book) && book.every(Array.isArray)
  if (Array.isArray(books) && books.length === bibleBooks.length && books.every(isBook)) return books as Bundle
  throw new Error('bundle has an unexpected shape')
}

/** Read once for the life of the window; null when it can't be. */
function loadLocalBibleBundle(id: string, address: string): Promise<Bundle | null> {
  const loading =
    bundles.get(id) ??
    readBundle(address).catch((error: unknown) => {
      console.warn(`[localBibleProvider] ${id} bundle unavailable, falling back to network:`, error)
      return null
    })
  bundles.set(id, loading)
  return loading
}

export function createLocalBibleProvider(
  given: Translation & { fallbackTranslationId: string; bundleAddress: string },
): BibleProvider {
  const { fallbackTranslationId: translationId, bundleAddress, ...translation } = given
  const remote = createRemoteBibleProvider({ ...translation, translationId })
  return {
    ...remote,
    worksOffline: true,
    async lookup(text) {
      const reference = requireReference(text)
      const bundle = await loadLocalBibleBundle(translation.id, bundleAddress)
      if (!bundle) return remote.lookup(text)
      const chapter = bundle[bibleBooks.indexOf(reference.book)]![reference.chapter - 1] ?? []
      return passageOf(
        reference,
        chapter.map((words, index) => ({ number: index + 1, text: words })),
        translation.id,
      )
    },
  }
}
