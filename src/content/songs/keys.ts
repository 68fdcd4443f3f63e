import { isMinorQuality, noteName, parseChord, pitchOf, wrapSemitones } from './chords.ts'
import type { Song } from './song.ts'

export interface SongKey {
  /** Semitones above C. */
  pitch: number
  isMinor: boolean
}
const majorKeys = ['C', 'Db', 'D', 'Eb', 'E', 'F', 'F#', 'G', 'Ab', 'A', 'Bb', 'B']
const minorKeys = ['Cm', 'C#m', 'Dm', 'Ebm', 'Em', 'Fm', 'F#m', 'Gm', 'G#m', 'Am', 'Bbm', 'Bm']

/** Every key once, in its usual spelling: the major ones, then the minor ones. */
export const songKeys: readonly { key: string; label: string; isMinor: boolean }[] = [...majorKeys, ...minorKeys].map(
  (key) => ({ key, label: key.replace('#', '♯').replace('b', '♭'), isMinor: key.endsWith('m') }),
)

export function parseKey(name: string | null | undefined): SongKey | null {
  const [, root, mode = ''] = /^([A-Ga-g][#b♯♭]?)\s*(m|M|[Mm]in(?:or)?|[Mm]aj(?:or)?)?$/.exec(name?.trim() ?? '') ?? []
  return root ? { pitch: pitchOf(root), isMinor: /^(m$|[Mm]in)/.test(mode) } : null
}

/** The keys that a song in this key can be moved to: a minor song stays minor. */
export const keysLike = (name: string | null | undefined): typeof songKeys =>
  songKeys.filter(({ isMinor }) => isMinor === (parseKey(name)?.isMinor ?? false))

/** A name that is no key stays as it is. */
export function transposeKey(name: string, semitones: number): string {
  const key = parseKey(name)
  if (!key || wrapSemitones(semitones) === 0) return name
  return (key.isMinor ? minorKeys : majorKeys)[wrapSemitones(key.pitch + semitones)]!
}

/** The shorter way, from -5 to 6 semitones; 0 when one of the two is no key. */
export function keyDistance(from: string | null | undefined, to: string | null | undefined): number {
  const [start, end] = [parseKey(from), parseKey(to)]
  return start && end ? wrapSemitones(end.pitch - start.pitch + 5) - 5 : 0
}

export function prefersFlats(name: string | null | undefined): boolean {
  const key = parseKey(name)
  if (!key) return false
  const accidental = /^.([#b♯♭])/.exec(name!.trim())?.[1]
  if (accidental) return accidental === 'b' || accidental === '♭'
  return (key.isMinor ? ['D', 'G', 'C', 'F'] : ['F']).includes(noteName(key.pitch, false))
}

/** The key that the song names, else the one that its chords suggest. */
export function detectSongKey({ metadata, sections }: Pick<Song, 'metadata' | 'sections'>): string | null {
  if (metadata.key) return metadata.key
  const chords = sections.flatMap(({ lines }) => lines.flatMap((line) => line.chords.map(({ chord }) => chord)))
  const usesFlats = chords.some((chord) => /[A-G][b♭]/.test(chord))
  const votes = new Map<string, number>()
  for (const chord of chords.map(parseChord)) {
    if (!chord) continue
    const key = noteName(pitchOf(chord.root), usesFlats) + (isMinorQuality(chord.quality) ? 'm' : '')
    votes.set(key, (votes.get(key) ?? 0) + (/^($|maj|\d)/.test(chord.quality) ? 2 : 1))
  }
  return [...votes].toSorted((a, b) => b[1] - a[1])[0]?.[0] ?? null
}
