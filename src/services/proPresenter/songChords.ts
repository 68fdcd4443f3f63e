import { lyricsOf } from '../../content/songs/song.ts'
import { storedSongLines } from '../../content/songs/songSlides.ts'
import type { TextRecord } from '../../layers/layer.ts'
import type { Chord } from './writing/buildInput.ts'

/** Finds a place again after the words were changed: what stood before or behind the new letters stays with its word. */
export function followWords(before: string, after: string): (position: number) => number {
  const [old, now] = [before.toLowerCase(), after.toLowerCase()]
  const shorter = Math.min(old.length, now.length)
  let [sameStart, sameEnd] = [0, 0]
  while (sameStart < shorter && old[sameStart] === now[sameStart]) sameStart++
  while (sameEnd < shorter && old.at(-1 - sameEnd) === now.at(-1 - sameEnd)) sameEnd++
  return (position) => {
    const isBehind = position >= sameStart && position >= old.length - sameEnd
    return Math.min(now.length, isBehind ? position + now.length - old.length : position)
  }
}

/** The chords of a song's text, over its words as they are shown. Undefined for a text that is no song. */
export function songChordsOf(text: TextRecord, shown: string): Chord[] | undefined {
  const lines = storedSongLines(text)
  if (!lines) return undefined
  const placeOf = followWords(lyricsOf(lines), shown)
  let next = 0
  const chords = lines.flatMap((line) => {
    const [start, lyrics] = [next, line.lyrics ?? '']
    next += lyrics.length + 1
    return (line.chords ?? []).flatMap(({ chord, position }) =>
      chord ? { chord, position: placeOf(start + lyrics.slice(0, Math.max(0, position)).length) } : [],
    )
  })
  return chords.toSorted((a, b) => a.position - b.position)
}
