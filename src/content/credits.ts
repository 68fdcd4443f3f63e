/** What a slide owes to those who hold the rights to its words or pictures. */
export interface Credit {
  kind: 'song' | 'scripture' | (string & {})
  /** The licence asks that it is shown. */
  required: boolean
  title?: string
  holder: string
  notice?: string
  licenseRef?: string
  source: { provider: string; id: string }
}

type Given = string | null | undefined
/** Null when nothing but the title is known. */
export function buildSongCredit(song: {
  title?: Given
  ccli?: Given
  author?: Given
  copyright?: Given
}): Credit | null {
  const [title, ccli, author, copyright] = [song.title, song.ccli, song.author, song.copyright].map(
    (value) => value?.trim() ?? '',
  )
  if (!ccli && !author && !copyright) return null
  return {
    kind: 'song',
    required: Boolean(ccli) || (Boolean(copyright) && !/public domain/i.test(copyright!)),
    ...(title && { title }),
    holder: author || copyright || '',
    ...(copyright && { notice: copyright }),
    source: ccli ? { provider: 'ccli', id: ccli } : { provider: 'song', id: title ?? '' },
  }
}

/** Each once, in the order of the slides. */
export function collectRequiredCredits(slides: readonly { credits?: unknown[] }[]): Credit[] {
  const required = slides.flatMap(({ credits }) => (credits ?? []) as Credit[]).filter((credit) => credit?.required)
  return [...new Map(required.map((credit) => [JSON.stringify([credit.source, credit.notice]), credit])).values()]
}
export const noticesOf = (credits: readonly Credit[]): string[] => [
  ...new Set(credits.flatMap(({ notice }) => notice?.trim() || [])),
]

/** What a handout prints at its end. The church's licence number belongs there only beside a song. */
export function buildCreditFooterLines(credits: readonly Credit[], ccliLicense?: string): string[] {
  const songs = credits.filter(({ kind }) => kind === 'song')
  const songLines = songs.map(({ title, holder, notice, source }) =>
    [...new Set([title, holder, notice, source?.provider === 'ccli' && `CCLI Song #${source.id}`])]
      .filter(Boolean)
      .join(' · '),
  )
  const others = noticesOf(credits.filter(({ kind }) => kind !== 'song'))
  return [...songLines, ...others, ...(songs.length && ccliLicense ? [`CCLI License #${ccliLicense}`] : [])]
}

const kindLabels = new Map([
  ['song', 'Song'],
  ['scripture', 'Scripture'],
  ['image', 'Image'],
  ['video', 'Video'],
  ['font', 'Font'],
])
export const creditKindLabel = (kind: string): string => kindLabels.get(kind) ?? 'Other'

/** The number that a report of use asks for, and the licence. Empty when neither is known. */
export const creditDetail = ({ source, licenseRef }: Credit): string =>
  [source?.provider === 'ccli' && `CCLI Song #${source.id}`, licenseRef].filter(Boolean).join(' · ')

function mergeCredits(first: Credit, second: Credit): Credit {
  const notice = (second.notice?.length ?? 0) > (first.notice?.length ?? 0) ? second.notice : first.notice
  return {
    ...second,
    ...first,
    holder: first.holder || second.holder,
    required: first.required || second.required,
    ...(notice && { notice }),
  }
}

interface Credited {
  credits?: readonly unknown[]
}
/** Those of the slide and of its layers in every variant, each source once. */
export function rollUpCredits(
  slide: Credited & { variants?: Record<string, { layers?: readonly object[] }> },
): Credit[] {
  const layers: Credited[] = Object.values(slide.variants ?? {}).flatMap((variant) => variant.layers ?? [])
  const bySource = new Map<string, Credit>()
  for (const credit of [slide, ...layers].flatMap(({ credits }) => credits ?? []) as (Credit | null)[]) {
    if (!credit) continue
    const key = JSON.stringify(credit.source ? [credit.source.provider, credit.source.id] : credit)
    const known = bySource.get(key)
    bySource.set(key, known ? mergeCredits(known, credit) : credit)
  }
  return [...bySource.values()]
}
