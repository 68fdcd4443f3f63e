import type { PaletteResult } from '../../ui/palette/types.ts'

const plain = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase()
const wordsOf = (text: string) => text.split(/[^\p{L}\p{N}]+/u).filter(Boolean)

/** How far apart the letters lie, each found after the one before; null when one is missing. */
function spreadOf(text: string, query: string): number | null {
  let at = -1
  let first = -1
  for (const letter of query.replace(/\s+/g, '')) {
    at = text.indexOf(letter, at + 1)
    if (at < 0) return null
    if (first < 0) first = at
  }
  return at - first
}

/** Smaller is better; null without a match. */
export function matchRank(text: string, query: string): number | null {
  if (text === query) return 0
  const [found, wanted] = [plain(text), plain(query)]
  if (found === wanted) return 1
  if (found.startsWith(wanted)) return 2
  const words = wordsOf(found)
  if (words.some((_word, index) => words.slice(index).join(' ').startsWith(wanted))) return 3
  if (found.includes(wanted)) return 4
  if (
    words
      .map((word) => word[0])
      .join('')
      .startsWith(wanted)
  )
    return 5
  const spread = spreadOf(found, wanted)
  return spread === null ? null : 6 + spread / (spread + 1)
}

interface Match {
  rank: number
  isSubtitle: boolean
  text: string
}
function bestMatch({ title, subtitle }: PaletteResult, query: string): Match | null {
  const ofTitle = matchRank(title, query)
  const ofSubtitle = subtitle ? matchRank(subtitle, query) : null
  if (ofTitle === null && ofSubtitle === null) return null
  if (ofSubtitle !== null && (ofTitle === null || ofSubtitle < ofTitle))
    return { rank: ofSubtitle, isSubtitle: true, text: subtitle! }
  return { rank: ofTitle!, isSubtitle: false, text: title }
}

/** What matches, the best first. */
export function rankResults(results: readonly PaletteResult[], query: string): PaletteResult[] {
  return results
    .flatMap((result) => {
      const match = bestMatch(result, query)
      return match ? [{ result, match }] : []
    })
    .toSorted(
      ({ match: a }, { match: b }) =>
        a.rank - b.rank || Number(a.isSubtitle) - Number(b.isSubtitle) || a.text.localeCompare(b.text),
    )
    .map(({ result }) => result)
}
