import { join } from 'node:path'
import type { RenditionOptions } from '../../bridge/areas/media.ts'
import { desktopApi } from '../../bridge/contract.ts'
import { ACCESS_DENIED } from '../allowedPaths.ts'
import type { Host } from '../host.ts'
import { findEncoder } from '../media/ffmpegEncoders.ts'
import { FilmJobs } from '../media/filmJobs.ts'
import { MediaJobs, type MediaJob } from '../media/mediaJobs.ts'
import * as pictures from '../media/pictureArguments.ts'
import { probeVideo } from '../media/probe.ts'
import { ffmpegProgram, ffprobeProgram } from '../media/programs.ts'
import * as renditions from '../media/renditionArguments.ts'
import { buildEncodeFramesArgs } from '../media/videoArguments.ts'
import { sendIfAlive } from './router.ts'

type MediaHost = Pick<Host, 'router' | 'files' | 'mainWindow' | 'warnBeforeClosing' | 'atShutdown'>
interface Area extends MediaHost {
  requirePaths: (...paths: string[]) => void
  run: (job: MediaJob) => Promise<void>
}

const { ffmpeg } = desktopApi
const framePattern = /^[\w-]+%0\d+d\.png$/
const timeLimitsMs = { preview: 120_000, frames: 600_000 }

/** They are written into filters, where a text could name more filters. */
function requireNumbers(...values: number[]): void {
  if (!values.every(Number.isFinite)) throw new Error('ffmpeg: sizes, rates and times must be numbers')
}

function registerRenditions({ router, mainWindow, requirePaths, run }: Area): void {
  async function convert<Options extends RenditionOptions & { codec?: string }>(
    options: Options,
    build: (encoder: string, options: Options) => string[],
    job: Pick<MediaJob, 'name' | 'onPercent' | 'lengthSec' | 'isUrgent'>,
  ): Promise<void> {
    const { inputPath, outputPath, width, height, fps, totalDurationSec } = options
    requirePaths(inputPath, outputPath)
    requireNumbers(width, height, fps)
    const encoder = await findEncoder(ffmpegProgram(), options.codec === 'hevc' ? 'hevc' : 'h264')
    const values = (temporary: string) => build(encoder, { ...options, outputPath: temporary })
    await run({ inputPath, outputPath, values, lengthSec: totalDurationSec, ...job })
  }
  router.handle(ffmpeg.transcode, (_from, options) =>
    convert(options, renditions.buildTranscodeArgs, {
      name: 'ffmpeg transcode',
      isUrgent: true,
      onPercent: (percent) => sendIfAlive(mainWindow(), ffmpeg.onTranscodeProgress, percent),
    }),
  )
  router.handle(ffmpeg.transcodeRendition, (_from, options) =>
    convert(options, renditions.buildRenditionTranscodeArgs, {
      name: 'ffmpeg rendition transcode',
      onPercent: (percent) => sendIfAlive(mainWindow(), ffmpeg.onTranscodeRenditionProgress, percent),
    }),
  )
  router.handle(ffmpeg.transcodePhoneRendition, (_from, options) =>
    convert(options, renditions.buildPhoneRenditionArgs, {
      name: 'ffmpeg phone rendition transcode',
      onPercent: (percent) =>
        sendIfAlive(mainWindow(), ffmpeg.onTranscodePhoneRenditionProgress, percent, options.outputPath),
    }),
  )
  router.handle(ffmpeg.transcodeTvBake, (_from, options) =>
    convert(options, renditions.buildTvBakeArgs, {
      name: 'ffmpeg tv bake',
      lengthSec: renditions.tvBakeLengthSec(options),
      onPercent: (percent) => sendIfAlive(mainWindow(), ffmpeg.onTranscodeTvBakeProgress, percent, options.outputPath),
    }),
  )
}

function registerClips({ router, requirePaths, run }: Area): void {
  router.handle(ffmpeg.remuxFaststart, (_from, { inputPath, outputPath }) => {
    requirePaths(inputPath, outputPath)
    const values = (temporary: string) => renditions.buildFaststartRemuxArgs(inputPath, temporary)
    return run({ name: 'ffmpeg remux', inputPath, outputPath, values })
  })
  router.handle(ffmpeg.preview, (_from, options) => {
    const { inputPath, outputPath } = options
    requirePaths(inputPath, outputPath)
    const values = (temporary: string) => renditions.buildPreviewArgs({ ...options, outputPath: temporary })
    return run({
      name: 'ffmpeg preview',
      inputPath,
      outputPath,
      values,
      timeLimitMs: timeLimitsMs.preview,
      failsPlainly: true,
      isUrgent: true,
    })
  })
  router.handle(ffmpeg.encodeFrames, async (_from, { frameDir, ...options }) => {
    const { outputPath } = options
    requirePaths(frameDir, outputPath)
    if (!framePattern.test(options.framePattern))
      throw new Error(`ffmpeg encodeFrames: unexpected frame pattern "${options.framePattern}"`)
    // A percent sign in the folder's own name is none of the pattern's.
    const inputPattern = join(frameDir.replaceAll('%', '%%'), options.framePattern)
    const encoder = await findEncoder(ffmpegProgram())
    const values = (temporary: string) =>
      buildEncodeFramesArgs(encoder, { ...options, inputPattern, outputPath: temporary })
    await run({
      name: 'ffmpeg encodeFrames',
      inputPath: frameDir,
      outputPath,
      values,
      timeLimitMs: timeLimitsMs.frames,
      failsPlainly: true,
    })
  })
}

function registerPictures({ router, requirePaths, run }: Area): void {
  const draw = (name: string, inputPath: string, outputPath: string, drawing: string[]) => {
    requirePaths(inputPath, outputPath)
    const values = (temporary: string) => [...drawing, ...pictures.pictureOutput(outputPath, temporary)]
    return run({ name, inputPath, outputPath, values, isUrgent: true, failsPlainly: true })
  }
  router.handle(ffmpeg.thumbnail, (_from, input, output, offset) =>
    draw('FFmpeg thumbnail', input, output, pictures.buildThumbnailArgs(input, offset ?? 0)),
  )
  router.handle(ffmpeg.still, (_from, input, output, offset) =>
    draw('ffmpeg still', input, output, pictures.buildStillArgs(input, offset ?? 0)),
  )
  router.handle(ffmpeg.filmstrip, (_from, input, output, durationSec, frameCount, frameWidth, frameHeight) => {
    requireNumbers(durationSec, frameCount, frameWidth, frameHeight)
    const strip = { durationSec, frameCount, frameWidth, frameHeight }
    return draw('ffmpeg filmstrip', input, output, pictures.buildFilmstripArgs(input, strip))
  })
  router.handle(ffmpeg.waveform, (_from, input, output, width, height, color) => {
    requireNumbers(width, height)
    return draw('ffmpeg waveform', input, output, pictures.buildWaveformArgs(input, width, height, color))
  })
}

function registerFilms({ router, mainWindow, requirePaths, warnBeforeClosing, atShutdown }: Area): void {
  const films = new FilmJobs(ffmpegProgram, (jobId, percent) =>
    sendIfAlive(mainWindow(), ffmpeg.onQuickExportProgress, jobId, percent),
  )
  warnBeforeClosing(() => (films.isBusy() ? 'A film is still being made.' : null))
  atShutdown('watcher', () => films.end())
  router.handle(ffmpeg.quickExportBakeClip, (_from, options) => {
    requirePaths(options.inputPath, options.outputPath)
    return films.bakeClip(options)
  })
  router.handle(ffmpeg.quickExportBakeStill, (_from, options) => {
    requirePaths(options.framePath, options.outputPath)
    return films.bakeStill(options)
  })
  router.handle(ffmpeg.quickExportFold, (_from, options) => {
    requirePaths(...options.segmentPaths, options.outputPath)
    return films.fold(options)
  })
  router.handle(ffmpeg.quickExportCancel, (_from, jobId) => films.cancel(jobId))
}

/** What the host finds out about media files and makes of them, in processes of their own. */
export function registerMediaHandlers(host: MediaHost): void {
  const requirePaths = (...paths: string[]) => {
    if (!paths.every((path) => host.files.allowedPaths.isPathAllowed(path))) throw new Error(ACCESS_DENIED)
  }
  const jobs = new MediaJobs(ffmpegProgram)
  host.atShutdown('watcher', () => jobs.end())
  host.router.handle(ffmpeg.probe, (_from, inputPath) => {
    requirePaths(inputPath)
    return probeVideo(ffprobeProgram(), inputPath)
  })
  const area: Area = { ...host, requirePaths, run: (job) => jobs.run(job) }
  for (const register of [registerRenditions, registerClips, registerPictures, registerFilms]) register(area)
}
