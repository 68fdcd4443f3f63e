import { writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { CutResolution } from '../../bridge/areas/media.ts'
import { buildJoinArgs, buildQuickExportFoldArgs, type CrossFade, type FoldPart } from './quickExportArguments.ts'
import type { Frames } from './videoArguments.ts'

/** Every film that is open at once keeps some of its pictures in memory. */
const mostFadedAtOnce = 12

export interface FilmTools {
  encoder: string
  frames: Frames
  /** `lengthSec` 0: no time worth telling of. */
  run: (values: string[], lengthSec: number) => Promise<unknown>
}
const lengthOf = (parts: readonly FoldPart[], fades: readonly CrossFade[]) =>
  parts.reduce((sum, { durationSec }) => sum + durationSec, 0) -
  fades.reduce((sum, { durationSec }) => sum + durationSec, 0)

/** Parts with hard cuts between them are one part; what is left are the fades. */
function runsOf(parts: readonly FoldPart[], cuts: readonly CutResolution[]) {
  const runs: FoldPart[][] = [[parts[0]!]]
  const fades: CrossFade[] = []
  for (const [index, cut] of cuts.entries()) {
    const next = parts[index + 1]!
    if (cut.kind === 'cut') runs.at(-1)!.push(next)
    else {
      fades.push(cut)
      runs.push([next])
    }
  }
  return { runs, fades }
}

/** Joins the parts of a film, however many there are, without holding them all open. */
export async function foldFilm(
  parts: readonly FoldPart[],
  cuts: readonly CutResolution[],
  outputPath: string,
  { encoder, frames, run }: FilmTools,
): Promise<void> {
  if (!parts.length) throw new Error('buildQuickExportFoldGraph: no segments')
  if (cuts.length !== parts.length - 1)
    throw new Error(`buildQuickExportFoldGraph: expected ${parts.length - 1} cuts, got ${cuts.length}`)
  const folder = dirname(parts[0]!.path)
  let made = 0
  const joinRun = async (list: readonly FoldPart[], target: string): Promise<FoldPart> => {
    const listPath = join(folder, `list-${made++}.txt`)
    // Sound comes in blocks of its own length: without the duration each part would end a little late.
    const lines = list.map(
      ({ path, durationSec }) => `file '${path.replaceAll("'", String.raw`'\''`)}'\nduration ${durationSec.toFixed(6)}`,
    )
    await writeFile(listPath, ['ffconcat version 1.0', ...lines, ''].join('\n'))
    await run(buildJoinArgs(listPath, target), 0)
    return { path: target, durationSec: lengthOf(list, []) }
  }
  const { runs, fades } = runsOf(parts, cuts)
  if (runs.length === 1) {
    await joinRun(runs[0]!, outputPath)
    return
  }
  let open: FoldPart[] = []
  for (const list of runs) open.push(list.length > 1 ? await joinRun(list, join(folder, `run-${made}.mp4`)) : list[0]!)
  let between = fades
  const fade = async (from: number, to: number, target: string): Promise<FoldPart> => {
    const job = { parts: open.slice(from, to), fades: between.slice(from, to - 1), outputPath: target }
    const durationSec = lengthOf(job.parts, job.fades)
    await run(buildQuickExportFoldArgs(encoder, frames, job), durationSec)
    return { path: target, durationSec }
  }
  while (open.length > mostFadedAtOnce) {
    const groups: FoldPart[] = []
    for (let from = 0; from < open.length; from += mostFadedAtOnce) {
      const to = Math.min(open.length, from + mostFadedAtOnce)
      groups.push(to - from > 1 ? await fade(from, to, join(folder, `group-${made++}.mp4`)) : open[from]!)
    }
    between = between.filter((_fade, index) => (index + 1) % mostFadedAtOnce === 0)
    open = groups
  }
  await fade(0, open.length, outputPath)
}
