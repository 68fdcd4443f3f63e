import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import type { ResolvedTextBuild } from '../../motion/resolved.ts'
import { bytesOf } from '../../previews/stillFiles.ts'
import { holdBusy } from '../../services/app/busyGate.ts'
import { countFrames, framePath, framePattern, type FilmOptions } from '../../services/transcode/frameFilms.ts'
import { withWorkFolder } from '../../services/transcode/workFolder.ts'
import { renderSlideToBlob } from '../exportRender.ts'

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
  buildStep?: number
  /** The film begins when the slide has moved for so long. */
  offsetSec?: number
  onProgress?: (done: number, total: number) => void
  signal?: AbortSignal
}

/** A slide as it moves, without sound: every frame is drawn for its own moment. */
export async function renderSlideVideo(options: SlideVideoOptions) {
  const { layers, canvasSize, outputPath, fps, onProgress, signal, backgroundEnabled = true } = options
  const { width = canvasSize.width, height = canvasSize.height } = options
  const { backgroundColor, backgroundUrl, textBuild, languageCode, buildStep, offsetSec = 0 } = options
  const frameCount = countFrames(options)
  const scale = Math.min(width / canvasSize.width, height / canvasSize.height)
  const { fs, ffmpeg } = globalThis.desktopAPI!
  const release = holdBusy('export')
  await withWorkFolder('video-export', async (folder) => {
    for (let index = 0; index < frameCount; index++) {
      if (signal?.aborted) throw new Error('Video export cancelled')
      const image = await renderSlideToBlob(layers, canvasSize.width, canvasSize.height, {
        imageFormat: 'png',
        quality: 100,
        scale,
        backgroundEnabled,
        motionTimeMs: (offsetSec + index / fps) * 1000,
        ...(backgroundColor && { backgroundColor }),
        ...(backgroundUrl && { backgroundUrl }),
        ...(textBuild && { textBuild }),
        ...(languageCode && { languageCode }),
        ...(buildStep !== undefined && { buildStep }),
      })
      await fs.writeFile(framePath(folder, index), await bytesOf(image))
      onProgress?.(index + 1, frameCount)
    }
    await ffmpeg.encodeFrames({ frameDir: folder, framePattern, outputPath, fps, width, height })
  }).finally(release)
  return { outputPath, frameCount, fps }
}
