import type { CutResolution, QuickExportClipOptions, QuickExportStillOptions } from '../../bridge/areas/media.ts'
import {
  atempoChain,
  closedGopArgs,
  h264Args,
  mediaInput,
  mp4Output,
  progressArgs,
  soundArgs,
  type Frames,
} from './videoArguments.ts'

const SILENT_AUDIO_SOURCE = 'anullsrc=channel_layout=stereo:sample_rate=48000'
const silence = ['-f', 'lavfi', '-i', SILENT_AUDIO_SOURCE]
/** Shorter trims and smaller changes of speed come from rounding. */
const TRIM_EPSILON_SEC = 0.02
const RATE_EPSILON = 0.001
const stereo = ['-ac', '2']

const bitrateKbpsFor = ({ width, height }: Frames): number => (Math.min(width, height) >= 1080 ? 5000 : 2500)
/** Every part of a film and the film itself: parts that are alike can be joined without drawing them anew. */
const videoEncodeArgs = (encoder: string, frames: Frames): string[] =>
  [
    h264Args(encoder, frames, bitrateKbpsFor(frames)),
    ['-pix_fmt', 'yuv420p', '-r', String(frames.fps), ...closedGopArgs(frames.fps)],
    ['-video_track_timescale', '90000', ...soundArgs, ...stereo],
  ].flat()
type Placing = Pick<QuickExportClipOptions, 'fit' | 'align'>
const middle = { x: 0.5, y: 0.5 }
/** Parts of other sizes could not be joined. */
function fitInto({ width: w, height: h }: Pick<Frames, 'width' | 'height'>, { fit, align = middle }: Placing = {}) {
  if (fit === 'fill') return [`scale=${w}:${h}`, 'setsar=1']
  const placed = fit === 'cover' ? `crop=${w}:${h}:(iw-ow)*` : `pad=${w}:${h}:(ow-iw)*`
  const across = fit === 'cover' ? '(ih-oh)*' : '(oh-ih)*'
  return [
    `scale=${w}:${h}:force_original_aspect_ratio=${fit === 'cover' ? 'increase' : 'decrease'}`,
    `${placed}${align.x}:${across}${align.y}`,
    'setsar=1',
  ]
}
/** A clip whose box is larger than the frame shows a part of itself. */
function framedBy({ width, height }: Frames, box: NonNullable<QuickExportClipOptions['box']>) {
  const [x, y] = [Math.max(0, Math.round(-box.x * width)), Math.max(0, Math.round(-box.y * height))]
  const even = (pixels: number) => Math.ceil(pixels / 2) * 2
  return {
    size: {
      width: even(Math.max(width + x, Math.round(box.width * width))),
      height: even(Math.max(height + y, Math.round(box.height * height))),
    },
    crop: `crop=${width}:${height}:${x}:${y}`,
  }
}

export function buildQuickExportClipSegmentArgs(encoder: string, options: QuickExportClipOptions): string[] {
  const { inputPath, outputPath, endSec = 0, rate = 1, hasAudio, volume = 1 } = options
  const { fadeInSec = 0, fadeOutSec = 0 } = options
  const startSec = (options.startSec ?? 0) > TRIM_EPSILON_SEC ? options.startSec! : 0
  const isSped = Math.abs(rate - 1) > RATE_EPSILON
  const clipSec = Math.max(0, endSec - startSec) / (isSped ? rate : 1)
  const lengthSec = options.lengthSec ?? clipSec
  const isHeld = clipSec > 0 && lengthSec > clipSec + TRIM_EPSILON_SEC
  const fadeOutAtSec = Math.max(0, clipSec - fadeOutSec)
  const framed = options.box && framedBy(options, options.box)
  const filters = [
    'format=yuv420p',
    ...(isSped ? [`setpts=${(1 / rate).toFixed(6)}*PTS`] : []),
    ...fitInto(framed?.size ?? options, options),
    ...(options.flipX ? ['hflip'] : []),
    ...(options.flipY ? ['vflip'] : []),
    ...(framed ? [framed.crop] : []),
    // The last frame holds when the file ends before its part does.
    `tpad=stop_mode=clone:stop_duration=${lengthSec.toFixed(3)}`,
    ...(fadeInSec > 0 ? [`fade=t=in:st=0:d=${fadeInSec.toFixed(3)}`] : []),
    ...(fadeOutSec > 0 ? [`fade=t=out:st=${fadeOutAtSec.toFixed(3)}:d=${(clipSec - fadeOutAtSec).toFixed(3)}`] : []),
  ]
  return [
    ['-y', ...(startSec ? ['-ss', startSec.toFixed(3)] : [])],
    // What was cut off its end must not come after it.
    [...(isHeld ? ['-t', (endSec - startSec).toFixed(3)] : []), ...mediaInput(inputPath)],
    [...(hasAudio ? [] : silence), '-map', '0:v:0', '-map', hasAudio ? '0:a:0' : '1:a:0'],
    ['-threads', '2', ...(lengthSec ? ['-t', lengthSec.toFixed(3)] : []), '-vf', filters.join()],
    videoEncodeArgs(encoder, options),
    // Sound that ends early must not end the picture.
    hasAudio ? ['-af', [`volume=${volume.toFixed(3)}`, ...(isSped ? atempoChain(rate) : []), 'apad'].join()] : [],
    ['-shortest', ...progressArgs, ...mp4Output(outputPath)],
  ].flat()
}

export function buildQuickExportStillSegmentArgs(encoder: string, options: QuickExportStillOptions): string[] {
  const { framePath, outputPath, fps, durationSec } = options
  return [
    ['-y', '-loop', '1', '-framerate', String(fps), '-i', framePath, ...silence, '-map', '0:v:0', '-map', '1:a:0'],
    ['-t', Math.max(1 / fps, durationSec).toFixed(3)],
    ['-vf', ['format=yuv420p', ...fitInto(options)].join()],
    [...videoEncodeArgs(encoder, options), '-shortest', ...progressArgs, ...mp4Output(outputPath)],
  ].flat()
}

/** Alike, and joined by hard cuts alone: nothing has to be drawn anew. */
export const buildJoinArgs = (listPath: string, outputPath: string): string[] =>
  ['-y -f concat -safe 0 -i'.split(' '), listPath, '-c', 'copy', progressArgs, mp4Output(outputPath)].flat()

export interface FoldPart {
  path: string
  durationSec: number
}
export type CrossFade = Extract<CutResolution, { kind: 'xfade' }>

/** Where each part fades into the next one; the film is shorter by every fade. */
export function buildQuickExportFoldGraph(parts: readonly FoldPart[], fades: readonly CrossFade[]) {
  if (!parts.length) throw new Error('buildQuickExportFoldGraph: no segments')
  if (fades.length !== parts.length - 1)
    throw new Error(`buildQuickExportFoldGraph: expected ${parts.length - 1} cuts, got ${fades.length}`)
  // The fade refuses parts whose clocks tick differently.
  const filters = parts.flatMap(({ durationSec }, index) => [
    `[${index}:v]settb=AVTB,setpts=PTS-STARTPTS[v${index}]`,
    // Sound comes in blocks of its own length: uncut it would fall behind a little with every part.
    `[${index}:a]apad,atrim=end=${durationSec.toFixed(3)}[a${index}]`,
  ])
  let [video, audio, totalDurationSec] = ['v0', 'a0', parts[0]!.durationSec]
  for (const [index, { name, durationSec }] of fades.entries()) {
    const next = index + 1
    const offset = Math.max(0, totalDurationSec - durationSec).toFixed(3)
    const seconds = durationSec.toFixed(3)
    filters.push(
      `[${video}][v${next}]xfade=transition=${name}:duration=${seconds}:offset=${offset}[vxf${next}]`,
      `[${audio}][a${next}]acrossfade=d=${seconds}[axf${next}]`,
    )
    ;[video, audio] = [`vxf${next}`, `axf${next}`]
    totalDurationSec += parts[next]!.durationSec - durationSec
  }
  return { filterComplex: filters.join(';'), videoLabel: video, audioLabel: audio, totalDurationSec }
}

export function buildQuickExportFoldArgs(
  encoder: string,
  frames: Frames,
  { parts, fades, outputPath }: { parts: readonly FoldPart[]; fades: readonly CrossFade[]; outputPath: string },
): string[] {
  const { filterComplex, videoLabel, audioLabel } = buildQuickExportFoldGraph(parts, fades)
  return [
    // One thread each: every further one keeps whole frames in memory.
    ['-y', ...parts.flatMap(({ path }) => ['-threads', '1', '-i', path])],
    ['-filter_complex', filterComplex, '-map', `[${videoLabel}]`, '-map', `[${audioLabel}]`],
    [...videoEncodeArgs(encoder, frames), ...progressArgs, ...mp4Output(outputPath)],
  ].flat()
}
