import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import type { ResolvedTextBuild } from '../../motion/resolved.ts'
import { renderSlideToBlob } from '../exportRender.ts'
import { withWorkFolder } from '../workFolder.ts'

interface FilmOptions {
  durationSec: number
  fps: number
}
export interface SlideVideoOptions extends FilmOptions {
  layers: readonly Layer[]
  canvasSize: Size
  outputPath: string
  /** As the slide when absent. */
  width?: number
  height?: number
  backgroundColor?: string
  backgroundEnabled?: boolean
  backgroundUrl?: string
  textBuild?: ResolvedTextBuild
  languageCode?: string
  onProgress?: (done: number, total: number) => void
  signal?: AbortSignal
}

const framePattern = 'frame-%06d.png'
const framePath = (folder: string, index: number) => `${folder}/frame-${String(index).padStart(6, '0')}.png`
const countFrames = ({ durationSec, fps }: FilmOptions) => Math.max(1, Math.round(durationSec * fps))
const bytesOf = async (image: Blob) => new Uint8Array(await image.arrayBuffer())

/** A slide as it moves, without sound: every frame is drawn for its own moment. */
export async function renderSlideVideo(options: SlideVideoOptions) {
  const { layers, canvasSize, outputPath, fps, onProgress, signal, backgroundEnabled = true } = options
  const { width = canvasSize.width, height = canvasSize.height } = options
  const { backgroundColor, backgroundUrl, textBuild, languageCode } = options
  const frameCount = countFrames(options)
  const scale = Math.min(width / canvasSize.width, height / canvasSize.height)
  const { fs, ffmpeg } = globalThis.desktopAPI!
  await withWorkFolder('video-export', async (folder) => {
    for (let index = 0; index < frameCount; index++) {
      if (signal?.aborted) throw new Error('Video export cancelled')
      const image = await renderSlideToBlob(layers, canvasSize.width, canvasSize.height, {
        imageFormat: 'png',
        quality: 100,
        scale,
        backgroundEnabled,
        motionTimeMs: (index * 1000) / fps,
        ...(backgroundColor && { backgroundColor }),
        ...(backgroundUrl && { backgroundUrl }),
        ...(textBuild && { textBuild }),
        ...(languageCode && { languageCode }),
      })
      await fs.writeFile(framePath(folder, index), await bytesOf(image))
      onProgress?.(index + 1, frameCount)
    }
    await ffmpeg.encodeFrames({ frameDir: folder, framePattern, outputPath, fps, width, height })
  })
  return { outputPath, frameCount, fps }
}

/** One picture as a film, for where only films are taken. */
export async function encodeStillVideo(options: FilmOptions & Size & { frame: Blob }) {
  const { frame, width, height, fps } = options
  const frameCount = countFrames(options)
  const bytes = await bytesOf(frame)
  const { fs, ffmpeg } = globalThis.desktopAPI!
  return withWorkFolder('video-export', async (folder) => {
    const outputPath = `${folder}/still.mp4`
    for (let index = 0; index < frameCount; index++) await fs.writeFile(framePath(folder, index), bytes)
    await ffmpeg.encodeFrames({ frameDir: folder, framePattern, outputPath, fps, width, height })
    const data = await fs.readFile(outputPath)
    if (!data?.length) throw new Error('Still video encode produced no file')
    return { data, frameCount, fps }
  })
}
