/** Every film of the program begins a new group of pictures at least this often, so that players can seek. */
const secondsBetweenKeyframes = 2
const EXPORT_BITS_PER_PIXEL = 0.15
const EXPORT_MIN_BITRATE_KBPS = 2000
const EXPORT_MAX_BITRATE_KBPS = 50_000

export interface Frames {
  width: number
  height: number
  fps: number
}

export function selectH264Level({ width, height, fps }: Frames): string {
  const isLarge = width >= 3000 || height >= 3000
  if (isLarge) return fps > 30 ? '5.2' : '5.1'
  return fps > 30 ? '4.2' : '4.1'
}
export const closedGopArgs = (fps: number): string[] => {
  const frames = String(Math.max(1, Math.round(fps * secondsBetweenKeyframes)))
  return ['-g', frames, '-keyint_min', frames, '-sc_threshold', '0']
}
/** ffmpeg goes by a file's content, not its name: a playlist called ".mp4" would have it read any other file. */
const containers = [
  'mov,matroska,avi,asf,mpeg,mpegts,mpegvideo,flv,ogg,mxf,dv,ivf,nut,h264,hevc,m4v',
  'wav,mp3,aac,flac,aiff,caf,ac3',
  'gif,apng,image2,png_pipe,jpeg_pipe,webp_pipe,bmp_pipe,tiff_pipe',
].join()
/** For every file that a person or a project brings. A name that begins with "-" or names a protocol stays a file. */
export const mediaInput = (path: string): string[] => ['-format_whitelist', containers, '-i', `file:${path}`]
export const progressArgs = ['-progress', 'pipe:1']
/** No player takes odd sides. */
export const evenSides = 'pad=ceil(iw/2)*2:ceil(ih/2)*2'
export const soundArgs = ['-c:a', 'aac', '-b:a', '128k', '-ar', '48000']

/** One filter only halves or doubles. */
export function atempoChain(rate: number): string[] {
  const filters: string[] = []
  let left = rate
  for (; left > 2; left /= 2) filters.push('atempo=2.0')
  for (; left < 0.5; left *= 2) filters.push('atempo=0.5')
  return [...filters, `atempo=${left.toFixed(6)}`]
}

export function estimateHighQualityBitrateKbps({ width, height, fps }: Frames): number {
  const kbps = Math.round((width * height * fps * EXPORT_BITS_PER_PIXEL) / 1000)
  return Math.min(EXPORT_MAX_BITRATE_KBPS, Math.max(EXPORT_MIN_BITRATE_KBPS, kbps))
}

export const rateArgs = (kbps: number): string[] => {
  const times = (factor: number) => `${Math.round(kbps * factor)}k`
  return ['-b:v', times(1), '-maxrate', times(1.2), '-bufsize', times(2)]
}
/** H.264 of one rate, size and make, with whatever encoder this computer has. */
export const h264Args = (encoder: string, frames: Frames, kbps: number): string[] =>
  [
    ['-c:v', encoder, ...rateArgs(kbps)],
    ['-profile:v', 'high', '-level', selectH264Level(frames)],
  ].flat()
/** The name says nothing of the container: a film gets its own name only once it is whole. */
export const mp4Output = (path: string): string[] => ['-movflags', '+faststart', '-f', 'mp4', path]

export interface EncodeFramesOptions extends Frames {
  /** Of the numbered pictures. */
  inputPattern: string
  outputPath: string
}
export function buildEncodeFramesArgs(encoder: string, options: EncodeFramesOptions): string[] {
  const { inputPattern, outputPath, fps } = options
  return [
    ['-y', '-framerate', String(fps), '-i', inputPattern],
    h264Args(encoder, options, estimateHighQualityBitrateKbps(options)),
    ['-vf', `${evenSides},format=yuv420p`],
    ['-r', String(fps), ...closedGopArgs(fps), '-an', ...mp4Output(outputPath)],
  ].flat()
}
