import { holdBusy } from '../../services/app/busyGate.ts'
import { generateUuid } from '../../model/ids.ts'
import { opaqueGround } from '../exportedSlides.ts'
import { renderSlideToBlob } from '../exportRender.ts'
import { withWorkFolder } from '../../services/transcode/workFolder.ts'
import type { QuickExportBlock, QuickExportPlan } from './filmPlan.ts'
import { renderSlideVideo } from './renderSlideVideo.ts'

interface Run {
  plan: QuickExportPlan
  outputPath: string
  /** 0 to 1. */
  onProgress?: (share: number) => void
  signal?: AbortSignal
}
interface Part {
  jobId: string
  outputPath: string
  width: number
  height: number
  fps: number
  signal?: AbortSignal
}
const cancelledText = 'Quick export cancelled'

const pictureOf = ({ slide, buildStep }: QuickExportBlock) => ({
  layers: slide.layers,
  look: { languageCode: slide.languageCode, ...opaqueGround(slide), ...(buildStep !== undefined && { buildStep }) },
})

async function bakeMoving(block: QuickExportBlock, part: Part, onShare: (share: number) => void) {
  const { fps, width, height, signal } = part
  const { slide, durationSec, offsetSec } = block
  const { layers, look } = pictureOf(block)
  const silent = part.outputPath.replace(/\.mp4$/, '-silent.mp4')
  await renderSlideVideo({
    layers,
    canvasSize: slide.canvasSize,
    ...look,
    offsetSec,
    durationSec,
    fps,
    width,
    height,
    outputPath: silent,
    signal,
    onProgress: (done, total) => onShare(done / total),
  })
  const { signal: _signal, ...step } = part
  await globalThis.desktopAPI!.ffmpeg.quickExportBakeClip({
    ...step,
    inputPath: silent,
    startSec: 0,
    endSec: durationSec,
    hasAudio: false,
  })
}

async function bakeStill(block: QuickExportBlock, { signal: _signal, ...part }: Part) {
  const { fs, ffmpeg } = globalThis.desktopAPI!
  const { layers, look } = pictureOf(block)
  const { width, height } = block.slide.canvasSize
  const image = await renderSlideToBlob(layers, width, height, {
    imageFormat: 'png',
    quality: 100,
    scale: Math.min(part.width / width, part.height / height),
    ...look,
  })
  const framePath = part.outputPath.replace(/\.mp4$/, '.png')
  await fs.writeFile(framePath, new Uint8Array(await image.arrayBuffer()))
  await ffmpeg.quickExportBakeStill({ ...part, framePath, durationSec: block.durationSec })
  // Else a long film would need the room of all its pictures beside that of its parts.
  await fs.deleteFile(framePath)
}

async function bake(block: QuickExportBlock, part: Part, onShare: (share: number) => void): Promise<void> {
  if (block.isMoving) return bakeMoving(block, part, onShare)
  if (!block.clip) return bakeStill(block, part)
  const { filePath: inputPath, trimInSec: startSec, trimOutSec: endSec, ...clip } = block.clip
  const { signal: _signal, ...step } = part
  const times = { startSec, endSec, lengthSec: block.durationSec }
  return globalThis.desktopAPI!.ffmpeg.quickExportBakeClip({ ...step, ...clip, ...times, inputPath })
}

/** Makes the film part by part and joins them. What is at the chosen place changes only when all is well. */
export async function runQuickExport({ plan, outputPath, onProgress, signal }: Run): Promise<void> {
  const { blocks, cuts, width, height, fps } = plan
  if (!blocks.length) throw new Error('Nothing to export — the timeline is empty.')
  const { ffmpeg } = globalThis.desktopAPI!
  const jobId = generateUuid()
  const frames = { width, height, fps }
  const totalSec = blocks.reduce((sum, { durationSec }) => sum + durationSec, plan.durationSec)
  let [doneSec, stepSec] = [0, 0]
  const report = (share: number) => onProgress?.(Math.min(1, (doneSec + share * stepSec) / totalSec))
  const ends = [
    holdBusy('export'),
    ffmpeg.onQuickExportProgress((id, percent) => id === jobId && report(percent / 100)),
  ]
  const cancel = () => void ffmpeg.quickExportCancel(jobId).catch(() => {})
  signal?.addEventListener('abort', cancel)
  ends.push(() => signal?.removeEventListener('abort', cancel))
  try {
    await withWorkFolder('quick-export', async (folder) => {
      const segmentPaths = blocks.map((block) => `${folder}/seg-${String(blocks.indexOf(block)).padStart(3, '0')}.mp4`)
      for (const [index, block] of blocks.entries()) {
        if (signal?.aborted) throw new Error(cancelledText)
        stepSec = block.durationSec
        if (blocks.indexOf(block) === index)
          await bake(block, { jobId, ...frames, outputPath: segmentPaths[index]!, signal }, report)
        doneSec += stepSec
        stepSec = 0
        report(0)
      }
      if (signal?.aborted) throw new Error(cancelledText)
      stepSec = plan.durationSec
      const segmentDurationsSec = blocks.map(({ durationSec }) => durationSec)
      await ffmpeg.quickExportFold({ jobId, ...frames, segmentPaths, segmentDurationsSec, cuts, outputPath })
    })
    onProgress?.(1)
  } catch (error) {
    cancel()
    throw error
  } finally {
    for (const end of ends) end()
  }
}
