import type { SongChord, SongLine } from '../../../content/songs/song.ts'

export type LineStep = 'match' | 'modify' | 'add' | 'remove'

/** A changed line is one that was modified in its place, so that it keeps its id. */
export function lineDiffOps(before: readonly string[], after: readonly string[]): LineStep[] {
  const common = Array.from({ length: before.length + 1 }, () => new Uint16Array(after.length + 1))
  const at = (i: number, j: number) => common[i]![j]!
  for (let i = before.length - 1; i >= 0; i--)
    for (let j = after.length - 1; j >= 0; j--)
      common[i]![j] = before[i] === after[j] ? at(i + 1, j + 1) + 1 : Math.max(at(i + 1, j), at(i, j + 1))
  const stepAt = (i: number, j: number): LineStep => {
    if (i === before.length || j === after.length) return i < before.length ? 'remove' : 'add'
    if (before[i] === after[j]) return 'match'
    if (at(i + 1, j) < at(i, j + 1)) return 'add'
    return before[i + 1] === after[j] ? 'remove' : 'modify'
  }
  const steps: LineStep[] = []
  for (let i = 0, j = 0; i < before.length || j < after.length;) {
    const step = stepAt(i, j)
    steps.push(step)
    if (step !== 'add') i++
    if (step !== 'remove') j++
  }
  return steps
}

/** Chords behind the end of a line are all shown at its end, and keep their own places until one is moved. */
const chordsText = ({ lyrics, chords }: SongLine) =>
  JSON.stringify(
    chords.map(({ chord, position, offsetX }: SongChord) => [chord, Math.min(position, lyrics.length), offsetX || 0]),
  )

/** The new lines under the ids of the old ones; a line that says the same is the old record. */
export function diffSongLines(before: readonly SongLine[], after: readonly SongLine[]): SongLine[] {
  const [old, next] = [before.values(), after.values()]
  const texts = (lines: readonly SongLine[]) => lines.map(({ lyrics }) => lyrics)
  const steps =
    before.length === after.length ? after.map((): LineStep => 'modify') : lineDiffOps(texts(before), texts(after))
  return steps.flatMap((step) => {
    const was = step === 'add' ? undefined : old.next().value
    const line = step === 'remove' ? undefined : next.next().value
    if (!line || !was) return line ?? []
    return was.lyrics === line.lyrics && chordsText(was) === chordsText(line) ? was : { ...line, id: was.id }
  })
}
