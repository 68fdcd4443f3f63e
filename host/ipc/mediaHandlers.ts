import { join } from 'node:path'
import { desktopApi } from '../../bridge/contract.ts'
import { findFfmpeg, findFfprobe } from '../../scripts/findPrograms.mjs'
import { ACCESS_DENIED } from '../allowedPaths.ts'
import type { Host } from '../host.ts'
import { FilmJobs } from '../media/filmJobs.ts'
import { probeVideo } from '../media/probe.ts'
import { sendIfAlive } from './router.ts'

type MediaHost = Pick<Host, 'router' | 'files' | 'mainWindow' | 'warnBeforeClosing' | 'atShutdown'>

const framePattern = /^[\w-]+%0\d+d\.png$/

/** What the host finds out about media files and makes of them, in processes of their own. */
export function registerMediaHandlers(host: MediaHost): void {
  const { router, files, mainWindow } = host
  const { ffmpeg } = desktopApi
  const require = (...paths: string[]) => {
    if (!paths.every((path) => files.allowedPaths.isPathAllowed(path))) throw new Error(ACCESS_DENIED)
  }
  const films = new FilmJobs(findFfmpeg, (jobId, percent) => {
    const window = mainWindow()
    if (window) sendIfAlive(window, ffmpeg.onQuickExportProgress, jobId, percent)
  })
  host.warnBeforeClosing(() => (films.isBusy() ? 'A film is still being made.' : null))
  host.atShutdown('watcher', () => films.end())

  router.handle(ffmpeg.probe, (_from, inputPath) => {
    require(inputPath)
    return probeVideo(findFfprobe(), inputPath)
  })
  router.handle(ffmpeg.encodeFrames, (_from, { frameDir, ...options }) => {
    require(frameDir, options.outputPath)
    if (!framePattern.test(options.framePattern))
      throw new Error(`ffmpeg encodeFrames: unexpected frame pattern "${options.framePattern}"`)
    // A percent sign in the folder's own name is none of the pattern's.
    const inputPattern = join(frameDir.replaceAll('%', '%%'), options.framePattern)
    return films.encodeFrames({ ...options, inputPattern })
  })
  router.handle(ffmpeg.quickExportBakeClip, (_from, options) => {
    require(options.inputPath, options.outputPath)
    return films.bakeClip(options)
  })
  router.handle(ffmpeg.quickExportBakeStill, (_from, options) => {
    require(options.framePath, options.outputPath)
    return films.bakeStill(options)
  })
  router.handle(ffmpeg.quickExportFold, (_from, options) => {
    require(...options.segmentPaths, options.outputPath)
    return films.fold(options)
  })
  router.handle(ffmpeg.quickExportCancel, (_from, jobId) => films.cancel(jobId))
}
