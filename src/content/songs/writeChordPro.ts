import { readSectionHeading, sectionEnvironment } from './sectionNames.ts'
import { isEmptyLine, type Song, type SongLine, type SongMetadata, type SongSection } from './song.ts'
import { readSongSlide, type SongSlideLike } from './songSlides.ts'

type WrittenSection = Pick<SongSection, 'type' | 'lines'>

export function lineToChordPro({ lyrics, chords }: SongLine): string {
  let [text, written] = ['', 0]
  for (const { chord, position, offsetX } of chords.toSorted((a, b) => a.position - b.position)) {
    text += `${lyrics.slice(written, Math.max(written, position))}[${chord}${offsetX ? `|ox${Math.round(offsetX)}` : ''}]`
    written = Math.max(written, position)
  }
  return text + lyrics.slice(written)
}

const directiveOrder = [
  'title',
  'artist',
  'author',
  'key',
  'tempo',
  'timeSignature',
  'capo',
  'ccli',
  'copyright',
  'album',
  'year',
  'arrangement',
] as const
type Header = { [Field in keyof SongMetadata]?: SongMetadata[Field] | null | undefined }

function headerLines(metadata: Header): string[] {
  return directiveOrder.flatMap((field) => {
    // A line break would end the directive, and the rest would be sung.
    const value = String(metadata[field] ?? '').replace(/[\r\n]+/g, ' ')
    return value ? [`{${field === 'timeSignature' ? 'time' : field}: ${value}}`] : []
  })
}

function inDirectives({ type, lines }: WrittenSection): string[] {
  if (!type) return underHeading('', lines)
  const environment = sectionEnvironment(type)
  return [`{start_of_${environment}: ${type}}`, ...lines.map(lineToChordPro), `{end_of_${environment}}`, '']
}
const underHeading = (heading: string, lines: readonly SongLine[]): string[] => [
  ...(heading ? [heading] : []),
  ...lines.map(lineToChordPro),
  '',
]

export function songToChordProText({ metadata, sections }: Pick<Song, 'metadata' | 'sections'>): string {
  const kept = sections.filter(({ type, lines }) => type || !lines.every(isEmptyLine))
  // A name of the user's own on a plain line would be read back as words to sing.
  const readsBack = kept.every(({ type }) => !type || readSectionHeading(type))
  const body = kept.flatMap((one) => (readsBack ? underHeading(one.type.toUpperCase(), one.lines) : inDirectives(one)))
  return [...headerLines(metadata), '', ...body].join('\n').trim()
}

export interface ChordProRequest {
  title?: string | null | undefined
  key?: string | null | undefined
  capo?: number | null | undefined
  ccliNumber?: string | null | undefined
  arrangement?: readonly string[] | null | undefined
  /** In the order of the presentation. */
  slides: readonly SongSlideLike[]
  /** "bare" writes each section's name on a plain line. */
  flavor?: 'directives' | 'bare'
}

export function buildChordProFromSlides({ slides, flavor, ccliNumber, ...facts }: ChordProRequest): string {
  const sections: WrittenSection[] = []
  for (const { sectionName, lines } of slides.map(readSongSlide).filter((read) => read !== null)) {
    const last = sections.at(-1)
    if (last?.type === sectionName) last.lines.push(...lines)
    else sections.push({ type: sectionName, lines: [...lines] })
  }
  const body = sections.flatMap((one) => (flavor === 'bare' ? underHeading(one.type, one.lines) : inDirectives(one)))
  const { title, key, capo, arrangement } = facts
  const header = headerLines({ title, key, capo, ccli: ccliNumber, arrangement: arrangement?.join(', ') })
  return [...header, '', ...body].join('\n')
}
