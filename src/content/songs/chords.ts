const sharpNames = ['C', 'C#', 'D', 'D#', 'E', 'F', 'F#', 'G', 'G#', 'A', 'A#', 'B']
const flatNames = ['C', 'Db', 'D', 'Eb', 'E', 'F', 'Gb', 'G', 'Ab', 'A', 'Bb', 'B']

export const wrapSemitones = (semitones: number): number => ((semitones % 12) + 12) % 12
export const noteName = (pitch: number, preferFlats: boolean): string =>
  (preferFlats ? flatNames : sharpNames)[wrapSemitones(pitch)]!
const isFlat = (note: string) => /^.[b♭]/.test(note)
/** Semitones above C. */
export function pitchOf(note: string): number {
  const accidental = isFlat(note) ? -1 : note.length > 1 ? 1 : 0
  return wrapSemitones(sharpNames.indexOf(note[0]!.toUpperCase()) + accidental)
}

export interface ParsedChord {
  root: string
  /** Such as "m7" or "sus4". */
  quality: string
  bass: string | undefined
}
// Strict, so that no word of the lyrics ("Amen", "Be", "Dad") passes for a chord.
const chordPattern =
  /^([A-G][#b♯♭]?)((?:maj|Maj|MAJ|min|dim|aug|sus|add|alt|omit|no(?=\d)|[mM°ºøØΔ^+\-#b♯♭(),*\d]|\/(?=\d)|o(?=7))*)(?:\/([A-G][#b♯♭]?))?$/

export function parseChord(chord: string): ParsedChord | null {
  const [, root, quality = '', bass] = chordPattern.exec(chord) ?? []
  return root ? { root, quality, bass } : null
}
export const isMinorQuality = (quality: string): boolean => /^m(?!aj)/.test(quality)

const bassAlone = /^\/([A-G][#b♯♭]?)$/
/** A chord that can't be read stays as it is, and is noted in `unreadable`. */
export function transposeChord(
  chord: string,
  semitones: number,
  preferFlats?: boolean | null,
  unreadable?: Set<string> | null,
): string {
  const move = (note: string) => noteName(pitchOf(note) + semitones, preferFlats ?? isFlat(note))
  const optional = /^\((.+)\)$/.exec(chord)?.[1]
  if (optional) return `(${transposeChord(optional, semitones, preferFlats, unreadable)})`
  const bass = bassAlone.exec(chord)?.[1]
  if (bass) return `/${move(bass)}`
  const parsed = parseChord(chord)
  if (parsed) return move(parsed.root) + parsed.quality + (parsed.bass ? `/${move(parsed.bass)}` : '')
  if (/[\s|]/.test(chord) && isChordLine(chord)) return transposeChordLine(chord, semitones, preferFlats)
  unreadable?.add(chord)
  return chord
}

const isChord = (token: string) => parseChord(token.replace(/^\((.+)\)$/, '$1')) !== null || bassAlone.test(token)
const isFiller = (token: string) => /^(?:[:/.%\-–]+|N\.?C\.?|\(?(?:x\d+|\d+x)\)?)$/i.test(token)

/** The chords of a line that holds nothing else but bars and beats, each with its column; else none. */
export function readChordLine(line: string): { chord: string; column: number }[] {
  const tokens = [...line.matchAll(/[^\s|]+/g)].filter(([token]) => !isFiller(token))
  if (!tokens.every(([token]) => isChord(token))) return []
  return tokens.map((token) => ({ chord: token[0], column: token.index }))
}
export const isChordLine = (line: string): boolean => readChordLine(line).length > 0

/** Chords keep their columns where there is room, as they stand above the syllables of the next line. */
export function transposeChordLine(line: string, semitones: number, preferFlats?: boolean | null): string {
  return line.replace(/([^\s|]+)( *)/g, (whole: string, token: string, gap: string) => {
    if (!isChord(token)) return whole
    const moved = transposeChord(token, semitones, preferFlats)
    return gap.length > 1 ? `${moved} `.padEnd(whole.length) : moved + gap
  })
}
