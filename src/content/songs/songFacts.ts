import type { SongBlock, SongSource, StoreSlide } from '../../model/records.ts'
import { buildSongCredit } from '../credits.ts'
import type { SongMetadata } from './song.ts'

/** What a caller knows of a song beside its chart. */
export interface SongFacts {
  key?: string | null | undefined
  capo?: number | null | undefined
  ccliNumber?: string | null | undefined
  author?: string | null | undefined
  copyright?: string | null | undefined
  tempo?: number | null | undefined
  timeSignature?: string | null | undefined
  source?: SongSource | undefined
}

export const sequenceOf = ({ arrangement = '' }: SongMetadata): string[] =>
  arrangement.split(',').flatMap((label) => label.trim() || [])

/** The caller's facts, and the chart's where the caller has none. The key is empty when neither knows it. */
export function buildSongBlock(facts: SongFacts, chart: SongMetadata, sequence: readonly string[]): SongBlock {
  const optional = {
    capo: facts.capo ?? chart.capo,
    ccliNumber: facts.ccliNumber || chart.ccli,
    author: facts.author || chart.author || chart.artist,
    copyright: facts.copyright || chart.copyright,
    tempo: facts.tempo ?? chart.tempo,
    timeSignature: facts.timeSignature || chart.timeSignature,
    source: facts.source,
    pcoSequence: facts.source?.kind === 'pco' && sequence.length ? [...sequence] : undefined,
  }
  const known = Object.entries(optional).filter(([, value]) => value !== undefined)
  return { key: facts.key || chart.key || '', ...Object.fromEntries(known) }
}

const creditOf = (title: string, { ccliNumber: ccli, author, copyright }: SongBlock) =>
  buildSongCredit({ title, ccli, author, copyright })

/** Without any facts the slides keep their credit, unless it came from the facts `before`. */
export function withSongCredit(
  slides: readonly StoreSlide[],
  title: string,
  song: SongBlock,
  before?: SongBlock,
): StoreSlide[] {
  const credit = creditOf(title, song)
  if (credit) return slides.map((slide) => ({ ...slide, credits: [{ ...credit }] }))
  return before && creditOf(title, before) ? slides.map((slide) => ({ ...slide, credits: [] })) : [...slides]
}

/** "Morning Song (Live)_G.hesk": what every system takes for a name. */
export function songFileName(title: string, key: string | null | undefined, extension: 'hesk' | 'pro'): string {
  const name = title.replace(/[^\w\-() ]/g, '').trim() || 'Song'
  const plainKey = (key ?? '')
    .replaceAll('♭', 'b')
    .replaceAll('♯', '#')
    .replace(/[^A-Za-z\d#]/g, '')
  return `${name}${plainKey && `_${plainKey}`}.${extension}`
}

/** Its one slide shows the title. Words that were typed on more slides leave the mark in the file. */
export const lacksLyrics = ({ song, slides }: { song?: unknown; slides?: unknown }): boolean =>
  (song as SongBlock | undefined)?.needsLyrics === true && !(Array.isArray(slides) && slides.length > 1)
