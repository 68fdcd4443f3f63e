import type { EncoderOptions } from '../../bridge/areas/outputs.ts'
import type { CaptureSpec } from '../orvane/paintFrame.ts'
import { AUDIO_CHANNELS, AUDIO_SAMPLE_RATE } from './soundFeed.ts'

export type EncodeTarget = { kind: 'file'; path: string } | { kind: 'rtmp'; url: string; streamKey: string }
export interface EncodeOptions extends Omit<EncoderOptions, keyof CaptureSpec>, CaptureSpec {
  target: EncodeTarget
  /** ffmpeg's name of it. */
  encoder: string
}

const PRORES_PROFILE_ARG = { '422': '2', '422hq': '3', '4444': '4' }
/** Else ffmpeg studies one pipe while the other runs full, and the take begins with a gap. */
const atOnce = ['-probesize', '32', '-analyzeduration', '0', '-thread_queue_size', '8']

export function validateEncodeCombo({ container = 'mp4', videoCodec, proresProfile }: EncoderOptions): string | null {
  if (container !== 'mp4' && container !== 'mov') return 'Choose MP4 or MOV as the container.'
  if (videoCodec !== 'prores') return null
  if (container !== 'mov') return 'ProRes needs a MOV container.'
  return proresProfile && Object.hasOwn(PRORES_PROFILE_ARG, proresProfile) ? null : 'Choose a ProRes profile.'
}

export function rtmpPublishUrl(url: string, streamKey: string): string {
  const base = url.trim().replace(/\/+$/, '')
  return streamKey.trim() ? `${base}/${streamKey.trim()}` : base
}

/** The pictures on standard input, and the sound on the pipe after standard error. */
export function feedArguments({ width, height, fps }: CaptureSpec, { hasSound }: { hasSound: boolean }): string[] {
  const pictures = ['-f', 'rawvideo', '-pix_fmt', 'bgra', '-s', `${width}x${height}`, '-r', String(fps), '-i', 'pipe:0']
  const sound = ['-f', 'f32le', '-ar', String(AUDIO_SAMPLE_RATE), '-ac', String(AUDIO_CHANNELS), '-i', 'pipe:3']
  return [
    '-hide_banner',
    '-nostats',
    '-loglevel',
    'error',
    ...atOnce,
    ...pictures,
    ...(hasSound ? [...atOnce, ...sound] : []),
  ]
}

function videoArguments(options: EncodeOptions): string[] {
  const { encoder, fps, target, proresProfile = '422', videoBitrateKbps = 6000, keyframeSeconds = 2 } = options
  if (encoder.startsWith('prores'))
    return [
      '-profile:v',
      PRORES_PROFILE_ARG[proresProfile],
      '-pix_fmt',
      proresProfile === '4444' ? 'yuva444p10le' : 'yuv422p10le',
    ]
  const rate = `${videoBitrateKbps}k`
  const picture = ['-b:v', rate, '-g', String(Math.max(1, Math.round(fps * keyframeSeconds))), '-pix_fmt', 'yuv420p']
  const isLive = target.kind === 'rtmp'
  return [
    ...(encoder.startsWith('libx26') ? ['-preset', 'veryfast'] : []),
    ...(encoder === 'libx264' && isLive ? ['-tune', 'zerolatency'] : []),
    // It writes to standard error whatever ffmpeg's own level is, and would pass for the reason of a failure.
    ...(encoder === 'libx265' ? ['-x265-params', 'log-level=error'] : []),
    // Apple's players know HEVC by this tag alone.
    ...(/hevc|265/.test(encoder) ? ['-tag:v', 'hvc1'] : []),
    // After a long still slide an encoder would spend all that it saved at once, more than the line carries.
    ...(isLive ? ['-maxrate', rate, '-bufsize', `${2 * videoBitrateKbps}k`] : []),
    ...picture,
  ]
}

/** A take plays up to its last seconds, whatever ends it: a power cut, a full disk, a crash. */
const inPieces = ['-movflags', '+frag_keyframe+delay_moov', '-min_frag_duration', '1000000', '-flush_packets', '1']

/**
 * A short gap in the network passes unseen. After a longer one the platform has given the stream up, and the operator
 * has to hear of it: left alone, ffmpeg waits for a quarter of an hour, or for ever.
 */
const longestSilenceMs = 15_000

function targetArguments({ target, container = 'mp4' }: EncodeOptions): string[] {
  if (target.kind === 'file') return [...inPieces, '-f', container, '-y', target.path]
  const url = rtmpPublishUrl(target.url, target.streamKey)
  const limit = ['-rw_timeout', String(longestSilenceMs * 1000)]
  return [...limit, ...(url.startsWith('rtmps:') ? ['-tls_verify', '1'] : []), '-f', 'flv', url]
}

export function buildEncodeArgs(options: EncodeOptions): string[] {
  const problem = options.target.kind === 'file' && validateEncodeCombo(options)
  if (problem) throw new Error(problem)
  return [
    feedArguments(options, { hasSound: true }),
    // Players read every HD picture as BT.709; left alone, ffmpeg would make BT.601. ProRes takes its tags from the frames.
    ['-vf', 'scale=out_color_matrix=bt709,setparams=colorspace=bt709:color_primaries=bt709:color_trc=bt709'],
    ['-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709'],
    ['-c:v', options.encoder, ...videoArguments(options)],
    ['-c:a', 'aac', '-b:a', `${options.audioBitrateKbps ?? 128}k`, '-ar', String(AUDIO_SAMPLE_RATE)],
    ['-progress', 'pipe:2'],
    targetArguments(options),
  ].flat()
}
