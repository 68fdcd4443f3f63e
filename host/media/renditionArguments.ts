import type { PreviewClipOptions, RenditionOptions, TranscodeOptions, TvBakeOptions } from '../../bridge/areas/media.ts'
import { normalizeClipEdit } from '../../src/fills/videoBakeEdit.ts'
import {
  atempoChain,
  closedGopArgs,
  evenSides,
  h264Args,
  mediaInput,
  mp4Output,
  progressArgs,
  rateArgs,
  soundArgs,
} from './videoArguments.ts'

const PHONE_RENDITION_BITRATE_KBPS = 2500
/** Before the input for reading, after it for writing: left alone, each takes every core. */
const twoThreads = ['-threads', '2']

function parseBitrateKbps(text: string): number {
  const number = Number.parseFloat(text)
  if (!(number > 0)) throw new Error(`"${text}" is no bitrate`)
  return /m$/i.test(text) ? number * 1000 : number
}
const screenKbps = ({ width, height }: RenditionOptions) => (Math.min(width, height) >= 1080 ? 5000 : 2000)
const audioArgs = (hasAudio: boolean | undefined) => (hasAudio === false ? ['-an'] : soundArgs)
const fitInside = (width: number, height: number) => `scale=${width}:${height}:force_original_aspect_ratio=decrease`
const centreIn = (width: number, height: number) =>
  `format=yuv420p,${fitInside(width, height)},pad=${width}:${height}:(ow-iw)/2:(oh-ih)/2`
const ending = ({ fps, outputPath }: RenditionOptions, sound: string[]) =>
  ['-r', String(fps), closedGopArgs(fps), sound, progressArgs, mp4Output(outputPath)].flat()

export function buildTranscodeArgs(encoder: string, options: TranscodeOptions): string[] {
  const { inputPath, width, height, maxBitrate, codec, hasAudio } = options
  const kbps = maxBitrate ? parseBitrateKbps(maxBitrate) : screenKbps(options)
  return [
    ['-y', ...mediaInput(inputPath)],
    // The profiles and levels of H.264 are none of HEVC.
    codec === 'hevc' ? ['-c:v', encoder, '-tag:v', 'hvc1', ...rateArgs(kbps)] : h264Args(encoder, options, kbps),
    ['-vf', centreIn(width, height)],
    ending(options, audioArgs(hasAudio)),
  ].flat()
}

interface Making {
  kbps: number
  sound: string[]
  beforeInput?: string[]
  afterInput?: string[]
  filters?: string[]
}
/** Keeps the source's shape, and leaves the computer to the show. */
function backgroundArgs(encoder: string, options: RenditionOptions, making: Making): string[] {
  const { kbps, sound, beforeInput = [], afterInput = [], filters = [] } = making
  const { inputPath, width, height } = options
  return [
    [
      '-y',
      '-filter_threads',
      '1',
      ...twoThreads,
      ...beforeInput,
      ...mediaInput(inputPath),
      ...twoThreads,
      ...afterInput,
    ],
    h264Args(encoder, options, kbps),
    encoder === 'libx264' ? ['-preset', 'veryfast'] : [],
    ['-vf', ['format=yuv420p', ...filters, fitInside(width, height), evenSides].join()],
    ending(options, sound),
  ].flat()
}

export const buildRenditionTranscodeArgs = (encoder: string, options: RenditionOptions): string[] =>
  backgroundArgs(encoder, options, { kbps: screenKbps(options), sound: audioArgs(options.hasAudio) })

export const buildPhoneRenditionArgs = (encoder: string, options: RenditionOptions): string[] =>
  backgroundArgs(encoder, options, {
    kbps: PHONE_RENDITION_BITRATE_KBPS,
    sound: audioArgs(options.hasAudio === true),
  })

/** Of the film that comes out; 0 when nobody knows. */
export function tvBakeLengthSec({ edit = {}, totalDurationSec = 0 }: TvBakeOptions): number {
  const { startTime, endTime, playbackRate } = normalizeClipEdit(edit)
  return Math.max(0, (endTime ?? totalDurationSec) - startTime) / playbackRate
}

export function buildTvBakeArgs(encoder: string, options: TvBakeOptions): string[] {
  const { startTime, endTime, playbackRate, flipX, flipY, fadeIn, ...edit } = normalizeClipEdit(options.edit ?? {})
  const lengthSec = tvBakeLengthSec(options)
  const fadeOut = Math.min(edit.fadeOut, lengthSec)
  const isSped = playbackRate !== 1
  const filters = [
    flipX && 'hflip',
    flipY && 'vflip',
    isSped && `setpts=${(1 / playbackRate).toFixed(6)}*PTS`,
    fadeIn > 0 && `fade=t=in:st=0:d=${fadeIn.toFixed(3)}`,
    fadeOut > 0 && `fade=t=out:st=${(lengthSec - fadeOut).toFixed(3)}:d=${fadeOut.toFixed(3)}`,
  ].filter((filter) => filter !== false)
  const tempo = isSped && options.hasAudio !== false ? ['-af', atempoChain(playbackRate).join()] : []
  return backgroundArgs(encoder, options, {
    kbps: screenKbps(options),
    sound: [...tempo, ...audioArgs(options.hasAudio)],
    beforeInput: startTime ? ['-ss', startTime.toFixed(3)] : [],
    afterInput: endTime === null ? [] : ['-t', lengthSec.toFixed(3)],
    filters,
  })
}

export function buildPreviewArgs(options: PreviewClipOptions): string[] {
  const { inputPath, outputPath, offset = 0, duration = 5, crf = 40, bitrate = '150k', fps = 15 } = options
  const kbps = Number(bitrate.replace(/\D/g, '')) || 150
  return [
    ['-y', '-ss', String(offset), ...mediaInput(inputPath), '-t', String(duration)],
    ['-c:v', 'libvpx-vp9', '-crf', String(crf), '-b:v', bitrate],
    ['-maxrate', `${Math.round(kbps * 1.5)}k`, '-bufsize', `${kbps * 2}k`],
    ['-row-mt', '1', '-cpu-used', '2', '-deadline', 'good', '-vf', centreIn(640, 360)],
    ['-r', String(fps), '-an', '-f', 'webm', outputPath],
  ].flat()
}

/** The same streams, with the index in front. */
export const buildFaststartRemuxArgs = (inputPath: string, outputPath: string): string[] =>
  [['-y', ...mediaInput(inputPath), '-c', 'copy'], mp4Output(outputPath)].flat()
