export interface SongMetadata {
  title?: string
  artist?: string
  author?: string
  key?: string
  tempo?: number
  timeSignature?: string
  capo?: number
  ccli?: string
  copyright?: string
  album?: string
  year?: string
  /** Section labels with commas between them. */
  arrangement?: string
  performer?: string
}
export interface SongChord {
  id: string
  chord: string
  /** The chord stands before this character of the lyrics. */
  position: number
  /** A nudge in pixels. */
  offsetX?: number
  anchorWord?: string
  offsetWithinWord?: number
}
export interface SongLine {
  id: string
  lyrics: string
  chords: SongChord[]
}
export interface SongSection {
  id: string
  /** The name as shown, such as "Verse 1"; empty for untitled text. */
  type: string
  lines: SongLine[]
}
export interface Song {
  metadata: SongMetadata
  sections: SongSection[]
  /** Empty when the song was rebuilt from a chart. */
  rawText: string
}

export const hasLyrics = (line: SongLine): boolean => line.lyrics.trim() !== ''
export const isEmptyLine = (line: SongLine): boolean => !hasLyrics(line) && !line.chords.length
export const lyricsOf = (lines: readonly SongLine[]): string => lines.map((line) => line.lyrics).join('\n')
