import type { TextRecord } from '../../layers/layer.ts'
import { countSongChords, layoutFields, type LaidOutLine, type SongLine } from './textLayout.ts'

/** The height kept free above lines that carry chords. */
export function chordBandHeight(text: TextRecord, size: number): number {
  const { chordDisplay, songLines } = layoutFields(text)
  if (!chordDisplay?.show || !countSongChords(songLines)) return 0
  return size * Math.min(1.5, Math.max(0.2, chordDisplay.sizeScale ?? 0.6)) * 1.15
}

interface PlacedLine {
  paragraph: number
  start: number
}
/** Where each laid-out line begins in its paragraph; null when the lines can't be found there. */
function placeInParagraphs(lines: readonly LaidOutLine[], paragraphs: readonly string[]): PlacedLine[] | null {
  let [paragraph, from] = [-1, 0]
  const placed: PlacedLine[] = []
  for (const line of lines) {
    if (line.paragraphStart) [paragraph, from] = [paragraph + 1, 0]
    const start = paragraphs[paragraph]?.indexOf(line.text, from) ?? -1
    if (start === -1) return null
    from = start + line.text.length
    placed.push({ paragraph, start })
  }
  return paragraph === paragraphs.length - 1 ? placed : null
}

export function chordBandLines(
  lines: readonly LaidOutLine[],
  content: string,
  songLines: readonly SongLine[] | undefined,
): boolean[] {
  const paragraphs = content.split('\n')
  const placed = paragraphs.length === songLines?.length ? placeInParagraphs(lines, paragraphs) : null
  if (!placed) return lines.map((_, index) => index > 0)
  return lines.map((line, index) => {
    if (line.paragraphStart) return true
    const { paragraph, start } = placed[index]!
    const next = placed[index + 1]
    const end = next?.paragraph === paragraph ? next.start : Infinity
    return (songLines![paragraph]!.chords ?? []).some(
      ({ position }) => typeof position === 'number' && position >= start && position < end,
    )
  })
}

export function spaceBeforeLines(
  lines: readonly LaidOutLine[],
  text: TextRecord,
  content: string,
  size: number,
  band: number,
): number[] {
  const paragraphSpace = Math.max(0, text.paragraphSpacing ?? 0) * size
  const banded = band ? chordBandLines(lines, content, layoutFields(text).songLines) : []
  return lines.map((line, index) =>
    index ? (line.paragraphStart ? paragraphSpace : 0) + (banded[index] ? band : 0) : 0,
  )
}
