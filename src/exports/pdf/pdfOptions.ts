/** How a document file becomes a PDF. */
export interface DocumentPdfOptions {
  includeSlideMarkers: boolean
  includeTitleHeader: boolean
  includePageNumbers: boolean
  footerText: string
}
/** A key to play in, with the fret that brings the song's own key back; 0 without a capo. */
export interface ChartVersion {
  playKey: string
  capoFret: number
}
export interface ChordChartPdfOptions {
  songKey: string
  columns: 1 | 2
  /** In the order in which they were ticked. */
  selectedVersions: ChartVersion[]
  showChords: boolean
  showSectionHeaders: boolean
}

export const defaultDocumentOptions: DocumentPdfOptions = {
  includeSlideMarkers: true,
  includeTitleHeader: true,
  includePageNumbers: true,
  footerText: '',
}
export const chordChartOptionsFor = (songKey: string): ChordChartPdfOptions => ({
  songKey,
  columns: 1,
  selectedVersions: [{ playKey: songKey, capoFret: 0 }],
  showChords: true,
  showSectionHeaders: true,
})

const semitones: Record<string, number> = { C: 0, D: 2, E: 4, F: 5, G: 7, A: 9, B: 11 }
/** Keys whose chords lie well on open strings. */
const openKeys = { major: ['C', 'D', 'E', 'G', 'A'], minor: ['Dm', 'Em', 'Am'] }
const highestFret = 7

function pitchOf(key: string): number | null {
  const [, letter = '', accidental = ''] = /^([A-G])([#b♯♭]?)m?$/.exec(key) ?? []
  const pitch = semitones[letter]
  if (pitch === undefined) return null
  return pitch + (accidental ? (/[#♯]/.test(accidental) ? 1 : -1) : 0)
}
/** Easier keys for guitars, the lowest fret first. */
export function capoAlternatives(songKey: string): ChartVersion[] {
  const pitch = pitchOf(songKey)
  if (pitch === null) return []
  return openKeys[songKey.endsWith('m') ? 'minor' : 'major']
    .map((playKey) => ({ playKey, capoFret: (pitch - pitchOf(playKey)! + 12) % 12 }))
    .filter(({ capoFret }) => capoFret > 0 && capoFret <= highestFret)
    .toSorted((a, b) => a.capoFret - b.capoFret)
}

const isSame = (a: ChartVersion, b: ChartVersion) => a.playKey === b.playKey && a.capoFret === b.capoFret
export const hasVersion = (list: readonly ChartVersion[], version: ChartVersion): boolean =>
  list.some((one) => isSame(one, version))
export const toggleVersion = (list: readonly ChartVersion[], version: ChartVersion): ChartVersion[] =>
  hasVersion(list, version) ? list.filter((one) => !isSame(one, version)) : [...list, version]
