import type { ChildProcess } from 'node:child_process'
import type {
  QuickExportClipOptions,
  QuickExportFoldOptions,
  QuickExportStillOptions,
} from '../../bridge/areas/media.ts'
import { placeOutput, runFfmpeg } from './ffmpegRunner.ts'
import { foldFilm } from './foldFilm.ts'
import { findEncoder } from './ffmpegEncoders.ts'
import { buildQuickExportClipSegmentArgs, buildQuickExportStillSegmentArgs } from './quickExportArguments.ts'

const longestPauseMs = 60_000
const cancelledText = 'Quick export cancelled'

/** Films in the making. The steps of one job come one after the other. */
export class FilmJobs {
  private readonly cancelled = new Set<string>()
  private readonly children = new Map<string, ChildProcess>()
  /** Films between two of their steps, and when the last one ended. */
  private readonly open = new Map<string, number>()
  private readonly program: () => string | null
  private readonly report: (jobId: string, percent: number) => void
  constructor(program: () => string | null, report: (jobId: string, percent: number) => void) {
    this.program = program
    this.report = report
  }

  private async runQuickExportStep(
    jobId: string,
    values: string[],
    lengthSec: number,
    onPercent: (percent: number) => void,
  ) {
    if (this.cancelled.has(jobId)) throw new Error(cancelledText)
    const onStart = (child: ChildProcess) => this.children.set(jobId, child)
    try {
      await runFfmpeg(this.program(), 'ffmpeg quick export', values, { lengthSec, onPercent, onStart })
    } catch (error) {
      throw this.cancelled.has(jobId) ? new Error(cancelledText) : error
    } finally {
      this.children.delete(jobId)
      if (!this.cancelled.has(jobId)) this.open.set(jobId, Date.now())
    }
  }
  private step(jobId: string, outputPath: string, lengthSec: number, valuesFor: (temporary: string) => string[]) {
    return placeOutput(outputPath, (temporary) =>
      this.runQuickExportStep(jobId, valuesFor(temporary), lengthSec, (percent) => this.report(jobId, percent)),
    )
  }

  bakeClip = async (options: QuickExportClipOptions): Promise<void> => {
    const encoder = await findEncoder(this.program())
    const { jobId, startSec = 0, endSec = 0, rate = 1 } = options
    const lengthSec = options.lengthSec ?? Math.max(0, endSec - startSec) / Math.max(0.001, rate)
    await this.step(jobId, options.outputPath, lengthSec, (outputPath) =>
      buildQuickExportClipSegmentArgs(encoder, { ...options, outputPath }),
    )
  }
  bakeStill = async (options: QuickExportStillOptions): Promise<void> => {
    const encoder = await findEncoder(this.program())
    await this.step(options.jobId, options.outputPath, options.durationSec, (outputPath) =>
      buildQuickExportStillSegmentArgs(encoder, { ...options, outputPath }),
    )
  }
  fold = async (options: QuickExportFoldOptions): Promise<void> => {
    const { jobId, segmentPaths, segmentDurationsSec, cuts, outputPath, ...frames } = options
    if (segmentPaths.length !== segmentDurationsSec.length)
      throw new Error('buildQuickExportFoldArgs: segmentPaths/segmentDurationsSec length mismatch')
    const encoder = await findEncoder(this.program())
    const parts = segmentPaths.map((path, index) => ({ path, durationSec: segmentDurationsSec[index]! }))
    const run = (values: string[], lengthSec: number) =>
      this.runQuickExportStep(jobId, values, lengthSec, (percent) => this.report(jobId, percent))
    await placeOutput(outputPath, (temporary) => foldFilm(parts, cuts, temporary, { encoder, frames, run }))
    this.open.delete(jobId)
  }

  cancel = (jobId: string): void => {
    this.cancelled.add(jobId)
    this.open.delete(jobId)
    this.children.get(jobId)?.kill('SIGKILL')
  }
  /** A page that went away in the middle of a film never asks for its next step. */
  isBusy = (): boolean =>
    this.children.size > 0 || Array.from(this.open.values()).some((endedAt) => endedAt > Date.now() - longestPauseMs)
  /** The program ends: so does what it started. */
  end(): void {
    for (const jobId of Array.from(this.children.keys())) this.cancel(jobId)
  }
}
