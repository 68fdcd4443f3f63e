import { desktopApi } from '../../bridge/contract.ts'
import { findFfprobe } from '../../scripts/findPrograms.mjs'
import { ACCESS_DENIED } from '../allowedPaths.ts'
import type { Host } from '../host.ts'
import { probeVideo } from '../media/probe.ts'

/** What the host finds out about media files, in processes of their own. */
export function registerMediaHandlers({ router, files }: Pick<Host, 'router' | 'files'>): void {
  router.handle(desktopApi.ffmpeg.probe, async (_from, inputPath) => {
    if (!files.allowedPaths.isPathAllowed(inputPath)) throw new Error(ACCESS_DENIED)
    return probeVideo(findFfprobe(), inputPath)
  })
}
