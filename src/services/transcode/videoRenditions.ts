import { isBusy, isBusyExcept, isBusyReasonActive, onBusyChange } from '../app/busyGate.ts'
import type { AssetService } from '../projectFolder/assets/AssetService.ts'
import { registerRenditionFile } from '../projectFolder/assets/renditions.ts'
import { classifyVideoProbe, renditionProbeOf, renditionSizeFor } from './renditionPolicy.ts'
import type { RenditionProbe, RenditionVerdict } from './renditionPolicy.ts'
import { endRenditionProgress, setRenditionProgress, type RenditionWork } from './renditionProgress.ts'
import { announceScreenRendition } from './screenRendition.ts'
import { TranscodeQueue, type SkipReason, type TranscodeJob } from './TranscodeQueue.ts'

export interface RenditionRequest {
  assetService: AssetService
  assetHash: string
  sourceAbsPath: string
  destDirAbsPath: string
  probe: RenditionProbe & { fps?: number }
  fileSizeBytes: number
  fourKArmed?: boolean
}

const skipReasons: Record<SkipReason, string> = {
  'source-too-large': 'The file is too large.',
  'source-too-long': 'The clip is too long.',
  'insufficient-disk-space': 'The disk is too full.',
}
/** By the file that is being made, from the moment it is asked for until it is stored. */
const pending = new Map<string, { assetService: AssetService; work: RenditionWork }>()
const folderOf = (path: string) => path.replace(/[\\/][^\\/]*$/, '')
const outputPathOf = (folder: string, assetHash: string) => `${folder}/${assetHash}.rendition.mp4`

function end({ outputAbsPath }: TranscodeJob, problem: string | null): void {
  pending.delete(outputAbsPath)
  endRenditionProgress(outputAbsPath, problem)
}
/** The clip can be deleted while its job waits or runs. */
const isSourceGone = async ({ outputAbsPath, assetHash }: TranscodeJob) =>
  (await pending
    .get(outputAbsPath)!
    .assetService.getAssetEntry(assetHash)
    .catch(() => undefined)) === null

async function fail(job: TranscodeJob, error: unknown): Promise<void> {
  if (await isSourceGone(job)) return end(job, null)
  console.error('[transcode] rendition failed for', job.assetHash, error)
  end(job, 'It could not be converted.')
}
async function store(job: TranscodeJob): Promise<void> {
  const { assetHash, outputAbsPath, width, height } = job
  const { assetService } = pending.get(outputAbsPath)!
  if (await isSourceGone(job)) await globalThis.desktopAPI!.fs.deleteFile(outputAbsPath)
  else await registerRenditionFile(assetService, assetHash, { kind: 'h264' }, outputAbsPath, { width, height })
  announceScreenRendition()
  end(job, null)
}

async function transcode(job: TranscodeJob, onProgress: (percent: number) => void): Promise<void> {
  const { ffmpeg } = globalThis.desktopAPI!
  const { width, height, fps, hasAudio, durationSec: totalDurationSec } = job
  const paths = { inputPath: job.sourceAbsPath, outputPath: job.outputAbsPath }
  if (job.kind === 'remux') await ffmpeg.remuxFaststart(paths)
  else {
    const stopListening = ffmpeg.onTranscodeRenditionProgress(onProgress)
    await ffmpeg.transcodeRendition({ ...paths, width, height, fps, totalDurationSec, hasAudio }).finally(stopListening)
  }
  onProgress(100)
}

let queue: TranscodeQueue | undefined
export const getTranscodeQueue = (): TranscodeQueue =>
  (queue ??= new TranscodeQueue({
    isBusy,
    isBusyForPriority: () => isBusyExcept('live-session'),
    onBusyChange,
    freeDiskSpaceBytes: (folder) => globalThis.desktopAPI!.freeDiskSpace(folder),
    transcode,
    onJobProgress: (_hash, percent, { outputAbsPath }) =>
      setRenditionProgress(outputAbsPath, { ...pending.get(outputAbsPath)!.work, percent }),
    onJobDone: (_hash, job) => void store(job).catch((error: unknown) => fail(job, error)),
    onJobError: (_hash, error, job) => void fail(job, error),
    onJobSkipped(assetHash, reason, job) {
      console.warn('[transcode] skipped rendition for', assetHash, '-', reason)
      end(job, skipReasons[reason])
    },
  }))

/** The clip's own rate where it is an ordinary one: at another, every pan would judder. */
const renditionFps = (fps = 0) => (fps >= 23 && fps <= 30 ? fps : fps > 49 && fps < 51 ? 25 : 30)
/** Twice what the highest rate of a rendition needs; sources that need one are often fifty times as large. */
const mostBytesPerSec = (2 * 6_000_000) / 8

function buildJob(request: RenditionRequest, isRemux: boolean): TranscodeJob {
  const { assetHash, sourceAbsPath, destDirAbsPath, probe, fileSizeBytes, fourKArmed } = request
  const { width, height } = isRemux ? probe : renditionSizeFor(probe, fourKArmed)
  return {
    assetHash,
    sourceAbsPath,
    outputAbsPath: outputPathOf(destDirAbsPath, assetHash),
    destDirAbsPath,
    width,
    height,
    fps: renditionFps(probe.fps),
    durationSec: probe.duration,
    hasAudio: probe.hasAudio,
    fileSizeBytes,
    estimatedOutputBytes: isRemux || !probe.duration ? fileSizeBytes : probe.duration * mostBytesPerSec,
    kind: isRemux ? 'remux' : 'rendition',
    priority: isBusyReasonActive('live-session'),
  }
}

/** Answers once the job waits its turn, whether or not the queue took it. */
export async function queueVideoRendition(request: RenditionRequest): Promise<RenditionVerdict> {
  const { assetService, assetHash } = request
  const verdict = classifyVideoProbe(request.probe)
  if (verdict === 'conforming') return verdict
  const name = (await assetService.getAssetEntry(assetHash))?.originalName ?? assetHash
  const isRemux = verdict === 'needs-remux'
  const job = buildJob(request, isRemux)
  if (pending.has(job.outputAbsPath)) return verdict
  const work = { assetHash, name, percent: 0, isRemux }
  pending.set(job.outputAbsPath, { assetService, work })
  setRenditionProgress(job.outputAbsPath, work)
  if (!isRemux)
    await assetService.markNeedsRendition(assetHash).catch((error: unknown) => {
      console.warn('[transcode] failed to stamp needs-rendition for', assetHash, error)
    })
  getTranscodeQueue().enqueue(job)
  return verdict
}

/** For a clip that is stored already. `unplayableOnly` leaves one alone that plays as it is. */
export async function enqueueTranscodeForImportedVideo(
  assetService: AssetService,
  assetHash: string,
  { unplayableOnly = false } = {},
): Promise<RenditionVerdict | 'skipped'> {
  const entry = await assetService.getAssetEntry(assetHash)
  const sourceAbsPath = await assetService.getAssetFilePath(assetHash)
  if (!entry || entry.renditions?.h264 || !sourceAbsPath) return 'skipped'
  const destDirAbsPath = folderOf(sourceAbsPath)
  if (pending.has(outputPathOf(destDirAbsPath, assetHash))) return 'skipped'
  const found = await globalThis.desktopAPI!.ffmpeg.probe(sourceAbsPath)
  const probe = renditionProbeOf(sourceAbsPath, { ...found, moovAtEnd: found.moovAtEnd && !unplayableOnly })
  const fileSizeBytes = entry.fileSize || found.size
  return queueVideoRendition({ assetService, assetHash, sourceAbsPath, destDirAbsPath, probe, fileSizeBytes })
}

const lookedAt = new WeakMap<AssetService, Set<string>>()
/** Clips whose rendition was never made, was cut short by the program's end, or was removed. */
export async function resumeRenditions(assetService: AssetService, hashes: Iterable<string>): Promise<void> {
  const known = lookedAt.get(assetService) ?? new Set()
  lookedAt.set(assetService, known)
  for (const hash of hashes) {
    const entry = await assetService.getAssetEntry(hash)
    if (!entry?.mimeType.startsWith('video/') || entry.compressed || entry.renditions?.h264 || known.has(hash)) continue
    known.add(hash)
    await enqueueTranscodeForImportedVideo(assetService, hash, { unplayableOnly: true }).catch((error: unknown) => {
      console.warn('[transcode] rendition failed for', hash, error)
    })
  }
}
