import type { ContentMark, RangeAnchor } from '../../model/records.ts'

/** How sure a place is: 1 the same word, 2 a similar one, 3 the same surroundings, 4 the old offset, 5 nothing. */
export type Rung = 1 | 2 | 3 | 4 | 5
export interface PointAnchor {
  word?: string | undefined
  offsetWithinWord?: number | undefined
  /** The old offset. */
  fallback: number
  before?: string | undefined
  after?: string | undefined
}

const wordsOf = (text: string) =>
  Array.from(text.matchAll(/\S+/g), ({ 0: word, index: start }) => ({ word, start, end: start + word.length }))

function editDistance(a: string, b: string): number {
  let row = Array.from({ length: b.length + 1 }, (_, at) => at)
  for (let i = 0; i < a.length; i++) {
    const next = [i + 1]
    for (let j = 0; j < b.length; j++)
      next.push(Math.min(next[j]! + 1, row[j + 1]! + 1, row[j]! + Number(a[i] !== b[j])))
    row = next
  }
  return row[b.length]!
}

const nearestTo = <T>(offset: number, found: readonly T[], place: (one: T) => number): T | undefined =>
  found.toSorted((a, b) => Math.abs(place(a) - offset) - Math.abs(place(b) - offset))[0]

/** Where both surroundings are found, else where one of them is. */
function placeByContext(text: string, { before = '', after = '', fallback }: PointAnchor): number | undefined {
  const places = Array.from({ length: text.length + 1 }, (_, at) => at)
  const behind = places.filter((at) => before && text.endsWith(before, at))
  const ahead = places.filter((at) => after && text.startsWith(after, at))
  const both = behind.filter((at) => ahead.includes(at))
  return nearestTo(fallback, both.length ? both : [...behind, ...ahead], (at) => at)
}

export function reanchorMark(text: string, anchor: PointAnchor): { pos: number; rung: Rung } {
  const { word: wanted, offsetWithinWord = 0, fallback } = anchor
  const words = wanted ? wordsOf(text) : []
  const same = nearestTo(
    fallback,
    words.filter(({ word }) => word === wanted),
    ({ start }) => start,
  )
  const reached = words.findIndex(({ end }) => end > fallback)
  const middle = reached < 0 ? words.length - 1 : reached
  const around = words.slice(Math.max(0, middle - 2), middle + 3)
  // The closest, or "the" would be taken for any short word before its own misspelling.
  const close = nearestTo(
    0,
    around.filter(({ word }) => editDistance(word, wanted!) <= 2),
    ({ word }) => editDistance(word, wanted!),
  )
  const found = same ?? close
  if (found) return { pos: found.start + Math.min(offsetWithinWord, found.word.length), rung: same ? 1 : 2 }
  const pos = placeByContext(text, anchor)
  if (pos !== undefined) return { pos, rung: 3 }
  return fallback >= 0 && fallback <= text.length ? { pos: fallback, rung: 4 } : { pos: 0, rung: 5 }
}

export function reanchorRange(text: string, anchor: RangeAnchor) {
  const { anchorWord, offsetWithinWord, endWord, endOffsetWithinWord, before, after } = anchor
  const isPoint = anchor.start === anchor.end
  const startAnchor = { word: anchorWord, offsetWithinWord, fallback: anchor.start, before }
  const first = reanchorMark(text, isPoint ? { ...startAnchor, after } : startAnchor)
  const endAnchor = { word: endWord ?? anchorWord, offsetWithinWord: endOffsetWithinWord, fallback: anchor.end, after }
  const last = isPoint && !endWord ? first : reanchorMark(text, endAnchor)
  const start = Math.min(first.pos, text.length)
  const end = Math.max(start, Math.min(last.pos, text.length))
  return { start, end, rung: Math.max(first.rung, last.rung) as Rung, startRung: first.rung, endRung: last.rung }
}

/** Words that were to stay off the screen never come back on a guess: their whole block goes. */
export function markPolicy({ type }: Pick<ContentMark, 'type'>, rung: Rung): 'fail-closed' | 'omit' | 'place' {
  if (type === 'hidden') return rung >= 4 ? 'fail-closed' : 'place'
  return rung >= 5 ? 'omit' : 'place'
}

const contextLength = 12
/** An anchor for a place in a text. */
export function anchorAt(text: string, position: number): RangeAnchor {
  const start = Math.max(0, Math.min(position, text.length))
  const found = wordsOf(text).find((word) => start >= word.start && start <= word.end)
  const [before, after] = [
    text.slice(Math.max(0, start - contextLength), start),
    text.slice(start, start + contextLength),
  ]
  return {
    start,
    end: start,
    ...(found && { anchorWord: found.word, offsetWithinWord: start - found.start }),
    ...(before && { before }),
    ...(after && { after }),
  }
}
