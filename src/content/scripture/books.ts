import { bibleVerseCounts } from './verseCounts.ts'

export const bibleBooks: readonly string[] = Object.keys(bibleVerseCounts)

/** Each book's USFM code and its short names; those of a numbered book come without the number. */
const bookNames: Record<string, [code: string, ...short: string[]]> = {
  Genesis: ['GEN', 'gen', 'ge', 'gn'],
  Exodus: ['EXO', 'exod', 'exo', 'ex'],
  Leviticus: ['LEV', 'lev', 'lv'],
  Numbers: ['NUM', 'num', 'nm'],
  Deuteronomy: ['DEU', 'deut', 'deu', 'dt'],
  Joshua: ['JOS', 'josh', 'jos'],
  Judges: ['JDG', 'judg', 'jdg'],
  Ruth: ['RUT', 'rut'],
  '1 Samuel': ['1SA', 'sam', 'sa'],
  '2 Samuel': ['2SA', 'sam', 'sa'],
  '1 Kings': ['1KI', 'kgs', 'ki'],
  '2 Kings': ['2KI', 'kgs', 'ki'],
  '1 Chronicles': ['1CH', 'chron', 'chr'],
  '2 Chronicles': ['2CH', 'chron', 'chr'],
  Ezra: ['EZR', 'ezr'],
  Nehemiah: ['NEH', 'neh'],
  Esther: ['EST', 'esth', 'est'],
  Job: ['JOB', 'jb'],
  Psalms: ['PSA', 'psalm', 'psa', 'pss', 'ps'],
  Proverbs: ['PRO', 'prov', 'prv'],
  Ecclesiastes: ['ECC', 'eccles', 'eccl', 'ecc'],
  'Song of Solomon': ['SNG', 'song of songs', 'canticles', 'sos'],
  Isaiah: ['ISA', 'isa'],
  Jeremiah: ['JER', 'jer'],
  Lamentations: ['LAM', 'lam'],
  Ezekiel: ['EZK', 'ezek', 'eze'],
  Daniel: ['DAN', 'dan'],
  Hosea: ['HOS', 'hos'],
  Joel: ['JOL', 'jl'],
  Amos: ['AMO', 'amo'],
  Obadiah: ['OBA', 'obad'],
  Jonah: ['JON', 'jon'],
  Micah: ['MIC', 'mic'],
  Nahum: ['NAM', 'nah'],
  Habakkuk: ['HAB', 'hab'],
  Zephaniah: ['ZEP', 'zeph', 'zep'],
  Haggai: ['HAG', 'hag'],
  Zechariah: ['ZEC', 'zech', 'zec'],
  Malachi: ['MAL', 'mal'],
  Matthew: ['MAT', 'matt', 'mat', 'mt'],
  Mark: ['MRK', 'mrk', 'mk'],
  Luke: ['LUK', 'luk', 'lk'],
  John: ['JHN', 'jhn', 'jn'],
  Acts: ['ACT', 'act'],
  Romans: ['ROM', 'rom', 'rm'],
  '1 Corinthians': ['1CO', 'cor'],
  '2 Corinthians': ['2CO', 'cor'],
  Galatians: ['GAL', 'gal'],
  Ephesians: ['EPH', 'eph'],
  Philippians: ['PHP', 'phil', 'php'],
  Colossians: ['COL', 'col'],
  '1 Thessalonians': ['1TH', 'thess', 'thes'],
  '2 Thessalonians': ['2TH', 'thess', 'thes'],
  '1 Timothy': ['1TI', 'tim'],
  '2 Timothy': ['2TI', 'tim'],
  Titus: ['TIT', 'tit'],
  Philemon: ['PHM', 'philem', 'phlm', 'phm'],
  Hebrews: ['HEB', 'heb'],
  James: ['JAS', 'jas'],
  '1 Peter': ['1PE', 'pet', 'pt'],
  '2 Peter': ['2PE', 'pet', 'pt'],
  '1 John': ['1JN', 'jhn', 'jn'],
  '2 John': ['2JN', 'jhn', 'jn'],
  '3 John': ['3JN', 'jhn', 'jn'],
  Jude: ['JUD', 'jd'],
  Revelation: ['REV', 'revelations', 'rev'],
}
export const bookCodeOf = (book: string): string | undefined => bookNames[book]?.[0]

const ordinals: Record<string, string[]> = {
  1: ['1st', 'first', 'i'],
  2: ['2nd', 'second', 'ii'],
  3: ['3rd', 'third', 'iii'],
}

function aliasesOf(book: string): string[] {
  const [, ...short] = bookNames[book]!
  const [, number, name = ''] = /^(\d) (.*)$/.exec(book.toLowerCase()) ?? []
  if (!number) return short
  const prefixes = [number, ...[number, ...ordinals[number]!].map((prefix) => `${prefix} `)]
  return prefixes.flatMap((prefix) => [name, ...short].map((one) => prefix + one))
}

/** The canonical name for every other, in lower case. */
export const bibleBookAliases: ReadonlyMap<string, string> = new Map(
  bibleBooks.flatMap((book) => aliasesOf(book).map((alias) => [alias, book] as const)),
)
