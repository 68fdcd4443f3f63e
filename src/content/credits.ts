/** What a slide owes to those who hold the rights to its words or pictures. */
export interface Credit {
  kind: 'song' | 'scripture' | (string & {})
  /** The licence asks that it is shown. */
  required: boolean
  title?: string
  holder: string
  notice?: string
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
