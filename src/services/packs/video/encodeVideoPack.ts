import { inParallel } from '../../app/inParallel.ts'
import { generateUuid } from '../../../model/ids.ts'
import type { ProjectManifest } from '../../../model/records.ts'
import { getManifestStore, manifestPlace } from '../../projectFolder/project/manifestStore.ts'
import { projectPorts } from '../../projectFolder/project/projectPorts.ts'
import { hostFs, readHostRecord } from '../../projectFolder/project/workspaceFolders.ts'
import { DesktopStorageBackend } from '../../projectFolder/storage/desktopStorageBackend.ts'
import { makePackSlug } from '../packLayout.ts'
import {
  clipFileNames,
  clipOutputs,
  listVideoPackFiles,
  type PackFileEntry,
  type VideoEntry,
} from './videoPackLayout.ts'
import {
  buildClipFile,
  buildMotionsManifest,
  buildPackClipManifest,
  buildVideoPackDownloads,
  buildVideoPackManifest,
  type PackClipManifest,
  type VideoPack,
} from './videoPackRecords.ts'

export interface EncodingSettings {
  /** Such as "12M". */
  hdMaxBitrate: string
  fourKMaxBitrate: string
  /** Such as "600k". */
  previewMaxBitrate: string
  /** Seconds. */
  previewDuration: number
  thumbnailOffset: number
  outputFps: number
}
export interface VideoPackPlan {
  packName: string
  videos: readonly VideoEntry[]
  /** The pack's folder. */
  outputDir: string
}
export interface EncodeJob extends VideoPackPlan {
  encodingSettings: EncodingSettings
  onProgress: (text: string, percent: number) => void
  /** Looked at between the steps. */
  signal?: AbortSignal
}
export interface VideoPackResult {
  projectJson: ProjectManifest
  fileList: PackFileEntry[]
  outputDir: string
}

/** A smaller output is what a failed run left. */
const MIN_OUTPUT_BYTES = 1024
const clipManifestName = '.pack-manifest.json'
/** Each has three encoders running. */
const clipsAtOnce = 2

function requireDesktopFs() {
  const fs = hostFs()
  if (!fs) throw new Error('Video pack publishing requires the desktop app')
  return fs
}
/** 0 for a file that isn't there. */
export const sizeOnDisk = (path: string): Promise<number> =>
  requireDesktopFs()
    .stat(path)
    .then(
      ({ size }) => size,
      () => 0,
    )
const hasValidOutput = async (path: string) => (await sizeOnDisk(path)) >= MIN_OUTPUT_BYTES

export async function readPackClipManifest(folder: string): Promise<PackClipManifest | null> {
  const manifest = await readHostRecord<PackClipManifest>(`${folder}/${clipManifestName}`)
  return Array.isArray(manifest?.clips) ? manifest : null
}
const writePackClipManifest = (folder: string, manifest: PackClipManifest): Promise<void> =>
  new DesktopStorageBackend(folder).writeJSON(clipManifestName, manifest)
const isSameClip = (one: Pick<VideoEntry, 'index' | 'filename'>) => (other: typeof one) =>
  one.index === other.index && one.filename === other.filename

/** Outputs are found by their clip's number and the pack's name: those of a clip that is gone would pass for a new one's. */
async function adoptFormerOutputs({ packName, videos, outputDir }: VideoPackPlan): Promise<void> {
  const fs = requireDesktopFs()
  const former = await readPackClipManifest(outputDir)
  for (const clip of former?.clips ?? []) {
    const [was, is] = [former!.packName, packName].map((name) => Object.values(clipOutputs(name, clip.index)))
    for (const [position, path] of was!.entries()) {
      const [from, to] = [`${outputDir}/${path}`, `${outputDir}/${is![position]}`]
      if (!(await fs.exists(from))) continue
      if (!videos.some(isSameClip(clip))) await fs.deleteFile(from)
      else if (from !== to) await fs.moveFile(from, to)
    }
  }
}

function transcodeClip(
  { encodingSettings }: EncodeJob,
  { sourcePath: inputPath, probe }: VideoEntry,
  target: 'HD' | '4K',
  outputPath: string,
): Promise<void> {
  const { hdMaxBitrate, fourKMaxBitrate, outputFps: fps } = encodingSettings
  const picture =
    target === 'HD'
      ? { width: 1920, height: 1080, maxBitrate: hdMaxBitrate }
      : { width: probe.width, height: probe.height, maxBitrate: fourKMaxBitrate }
  return globalThis.desktopAPI!.ffmpeg.transcode({
    inputPath,
    outputPath,
    ...picture,
    fps,
    totalDurationSec: probe.duration,
    hasAudio: probe.hasAudio,
  })
}

async function makeRendition(job: EncodeJob, clip: VideoEntry, target: 'HD' | '4K', percent: number): Promise<void> {
  const { sourcePath: inputPath, filename } = clip
  const outputPath = `${job.outputDir}/${clipOutputs(job.packName, clip.index)[target === 'HD' ? 'hd' : 'fourK']}`
  const report = (step: string) => job.onProgress(`${step}: ${filename}`, percent)
  job.signal?.throwIfAborted()
  if (await hasValidOutput(outputPath)) return report(`${target} already encoded`)
  if (!inputPath)
    throw new Error(`"${filename}" was not finished last time. Remove it from the list and choose its file again.`)
  if (clip.variant === target && !clip.needsTranscode) {
    report(`Copying ${target}`)
    return requireDesktopFs().copyFile(inputPath, outputPath)
  }
  report(clip.variant === target ? `Transcoding ${target}` : 'Downscaling to HD')
  await transcodeClip(job, clip, target, outputPath)
}

/** All three from the HD rendition. Answers its length, which a clip of an earlier run doesn't know. */
async function makePreviews(
  { packName, outputDir, encodingSettings: settings }: EncodeJob,
  clip: VideoEntry,
): Promise<number> {
  const { ffmpeg } = globalThis.desktopAPI!
  const outputs = clipOutputs(packName, clip.index)
  const inputPath = `${outputDir}/${outputs.hd}`
  const duration = clip.probe.duration || (await ffmpeg.probe(inputPath)).duration
  // Past its end a clip has no picture.
  const offset = settings.thumbnailOffset < duration ? settings.thumbnailOffset : duration / 2
  const unlessThere = async (relPath: string, make: (outputPath: string) => Promise<void>) =>
    (await hasValidOutput(`${outputDir}/${relPath}`)) || make(`${outputDir}/${relPath}`)
  const makeClipThumbnail = (outputPath: string) => ffmpeg.thumbnail(inputPath, outputPath, offset)
  const makeClipStill = (outputPath: string) => ffmpeg.still(inputPath, outputPath, offset)
  const makeClipPreview = (outputPath: string) =>
    ffmpeg.preview({
      inputPath,
      outputPath,
      duration: settings.previewDuration,
      bitrate: settings.previewMaxBitrate,
    })
  await Promise.all([
    unlessThere(outputs.thumb, makeClipThumbnail),
    unlessThere(outputs.still, makeClipStill),
    unlessThere(outputs.preview, makeClipPreview),
  ])
  return duration
}

async function describePack({ packName, videos: clips, outputDir }: VideoPackPlan) {
  const fileList = listVideoPackFiles(packName, clips, outputDir)
  const sizes = new Map(
    await Promise.all(fileList.map(async (file) => [file.relativePath, await sizeOnDisk(file.absolutePath)] as const)),
  )
  const pack: VideoPack = {
    packName,
    slug: makePackSlug(packName, generateUuid()),
    clips,
    sizeOf: (path) => sizes.get(path) ?? 0,
  }
  return { pack, result: { projectJson: buildVideoPackManifest(pack), fileList, outputDir } }
}
/** For a pack that is complete already. It writes nothing. */
export const resultFromExistingOutputs = async (plan: VideoPackPlan): Promise<VideoPackResult> =>
  (await describePack(plan)).result

/** The project keeps its id, which others refer to, and its files that are no clips, such as the cover. */
async function writeRecords(pack: VideoPack, { projectJson, outputDir }: VideoPackResult): Promise<void> {
  const folder = new DesktopStorageBackend(outputDir)
  const manifests = getManifestStore(manifestPlace(folder))
  const names = clipFileNames(pack.clips)
  const formerFiles = (await manifests.read())?.files ?? []
  for (const [position, clip] of pack.clips.entries())
    await folder.writeJSON(`files/${names[position]}`, buildClipFile(pack, clip))
  await folder.writeJSON('downloads.json', buildVideoPackDownloads(pack))
  await folder.writeJSON('previews/manifest.json', buildMotionsManifest(pack))
  await manifests.change((former) => {
    const others = (former.files ?? []).filter(({ type, filename }) => type !== 'clip' && !names.includes(filename))
    const files = [...projectJson.files, ...others].map((entry, order) => ({ ...entry, order }))
    return { ...former, ...projectJson, id: former.id, createdAt: former.createdAt, files }
  })
  for (const { type, filename } of formerFiles)
    if (type === 'clip' && !names.includes(filename)) await folder.deleteFile(`files/${filename}`)
}

/** Makes what is missing of the pack; what an earlier run left is kept. */
export async function encodeVideoPack(job: EncodeJob): Promise<VideoPackResult> {
  const { packName, videos, outputDir, onProgress, signal } = job
  const small = videos.find(({ variant }) => !variant)
  if (small) throw new Error(`"${small.filename}" is below HD and can't be part of a pack.`)
  for (const name of ['exports/HD', 'exports/4K', 'exports/Stills', 'previews/thumbs', 'previews/videos'])
    await requireDesktopFs().mkdir(`${outputDir}/${name}`)
  onProgress('Starting transcode…', 0)
  await adoptFormerOutputs(job)
  await writePackClipManifest(outputDir, buildPackClipManifest(packName, videos))
  const share = 50 / videos.length
  for (const [position, clip] of videos.entries()) {
    await makeRendition(job, clip, 'HD', position * share)
    if (clip.variant === '4K') await makeRendition(job, clip, '4K', (position + 0.5) * share)
    onProgress(`Transcoded ${position + 1}/${videos.length}`, (position + 1) * share)
  }
  onProgress('Generating previews…', 50)
  const durations = new Map<VideoEntry, number>()
  await inParallel(videos, clipsAtOnce, async (clip) => {
    signal?.throwIfAborted()
    durations.set(clip, await makePreviews(job, clip))
    onProgress(`Previews ${durations.size}/${videos.length}`, 50 + (durations.size * share) / 2)
  })
  onProgress('Writing per-clip metadata…', 88)
  const measured = videos.map((clip) => ({ ...clip, probe: { ...clip.probe, duration: durations.get(clip)! } }))
  const { pack, result } = await describePack({ ...job, videos: measured })
  onProgress('Writing project metadata…', 90)
  await projectPorts.whileReleased(outputDir, () => writeRecords(pack, result).then(() => outputDir))
  onProgress('Done', 100)
  return result
}

export interface ScanResult {
  complete: boolean
  found: string[]
  missing: string[]
}
/** What an earlier run left of this plan. After any change of its clips, the records are no longer those of the pack. */
export async function scanVideoPackOutputs({ packName, videos, outputDir }: VideoPackPlan): Promise<ScanResult> {
  const former = (await readPackClipManifest(outputDir))?.clips ?? []
  const foreign = videos
    .filter((clip) => !former.some(isSameClip(clip)))
    .flatMap(({ index }) => Object.values(clipOutputs(packName, index)))
  const listed = await readHostRecord<{ total_videos?: number }>(`${outputDir}/previews/manifest.json`)
  if (listed?.total_videos !== videos.length) foreign.push('previews/manifest.json')
  const [found, missing]: [string[], string[]] = [[], []]
  for (const { relativePath, absolutePath } of listVideoPackFiles(packName, videos, outputDir)) {
    const least = /\.(hesk|json)$/.test(relativePath) ? 1 : MIN_OUTPUT_BYTES
    const isThere = !foreign.includes(relativePath) && (await sizeOnDisk(absolutePath)) >= least
    ;(isThere ? found : missing).push(relativePath)
  }
  return { complete: !missing.length, found, missing }
}
