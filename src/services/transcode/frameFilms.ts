import type { Size } from '../../layers/mask.ts'
import { withWorkFolder } from './workFolder.ts'

export interface FilmOptions {
  durationSec: number
  fps: number
}

export const framePattern = 'frame-%06d.png'
export const framePath = (folder: string, index: number): string =>
  `${folder}/frame-${String(index).padStart(6, '0')}.png`
export const countFrames = ({ durationSec, fps }: FilmOptions): number => Math.max(1, Math.round(durationSec * fps))

/** One picture as a film, for where only films are taken. */
export async function encodeStillClip(options: FilmOptions & Size & { frame: Blob }) {
  const { frame, width, height, fps } = options
  const frameCount = countFrames(options)
  const { fs, ffmpeg } = globalThis.desktopAPI!
  return withWorkFolder('video-export', async (folder) => {
    const outputPath = `${folder}/still.mp4`
    await fs.writeFile(framePath(folder, 0), new Uint8Array(await frame.arrayBuffer()))
    for (let index = 1; index < frameCount; index++) await fs.copyFile(framePath(folder, 0), framePath(folder, index))
    await ffmpeg.encodeFrames({ frameDir: folder, framePattern, outputPath, fps, width, height })
    const data = await fs.readFile(outputPath)
    if (!data?.length) throw new Error('Still video encode produced no file')
    return { data, frameCount, fps }
  })
}
