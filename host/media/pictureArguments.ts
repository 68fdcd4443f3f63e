import { extname } from 'node:path'
import { mediaInput } from './videoArguments.ts'

const encoders: Record<string, string> = {
  '.jpg': 'mjpeg',
  '.jpeg': 'mjpeg',
  '.png': 'png',
  '.webp': 'libwebp',
  '.bmp': 'bmp',
}
/** One picture, of the kind that `target` names; it is written under a name that says nothing. */
export function pictureOutput(target: string, temporary: string): string[] {
  const encoder = encoders[extname(target).toLowerCase()]
  if (!encoder) throw new Error(`no picture can be written as "${extname(target)}"`)
  return ['-frames:v', '1', '-c:v', encoder, '-f', 'image2', '-update', '1', temporary]
}

const frameAt = (inputPath: string, offsetSec: number) => ['-y', '-ss', String(offsetSec), ...mediaInput(inputPath)]
export const buildThumbnailArgs = (inputPath: string, offsetSec: number): string[] =>
  frameAt(inputPath, offsetSec).concat('-vf', 'scale=480:-1')
export const buildStillArgs = (inputPath: string, offsetSec: number): string[] =>
  frameAt(inputPath, offsetSec).concat('-q:v', '2')

export interface Filmstrip {
  durationSec: number
  frameCount: number
  frameWidth: number
  frameHeight: number
}
export function buildFilmstripArgs(inputPath: string, strip: Filmstrip): string[] {
  const { durationSec, frameCount, frameWidth, frameHeight } = strip
  const fps = Math.max(0.001, frameCount / Math.max(0.001, durationSec))
  const tile = `${frameWidth}:${frameHeight}`
  const filters = `fps=${fps},scale=${tile}:force_original_aspect_ratio=increase,crop=${tile},tile=${frameCount}x1`
  return ['-y', ...mediaInput(inputPath), '-vf', filters]
}

/** A name or digits, with an opacity after "@". Anything else could add filters, and those read and write files. */
const plainColor = /^#?\w+(@[\w.]+)?$/
export function buildWaveformArgs(inputPath: string, width: number, height: number, color: string): string[] {
  if (!plainColor.test(color)) throw new Error(`"${color}" is no colour`)
  const filters = `aformat=channel_layouts=mono,showwavespic=s=${width}x${height}:colors=${color}`
  return ['-y', ...mediaInput(inputPath), '-filter_complex', filters]
}
