import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type { VideoProbe } from '../../bridge/areas/media.ts'
import { refuseLinkOutOfProject } from '../projectLinks.ts'
import { detectMoovAtEnd } from './movieBoxes.ts'
import { mediaInput } from './videoArguments.ts'

interface Stream {
  codec_type?: string
  codec_name?: string
  pix_fmt?: string
  width?: number
  height?: number
  r_frame_rate?: string
  side_data_list?: { rotation?: number | string }[]
  tags?: { rotate?: string }
}
export interface FfprobeReport {
  streams?: Stream[]
  format?: { duration?: string; size?: string }
}

const maxReportBytes = 10 * 1024 * 1024

function displayRotationDegrees({ side_data_list: sideData, tags }: Stream): number {
  const turned = sideData?.find(({ rotation }) => rotation !== undefined)
  const degrees = Number(turned?.rotation ?? tags?.rotate ?? 0)
  return Number.isFinite(degrees) ? degrees : 0
}
function frameRate(rate = '0/1'): number {
  const [frames, seconds] = rate.split('/').map(Number)
  return seconds ? frames! / seconds : 0
}

/** Null for a file without a picture. */
export function videoProbeFromFfprobe({ streams = [], format }: FfprobeReport): Omit<VideoProbe, 'moovAtEnd'> | null {
  const video = streams.find((stream) => stream.codec_type === 'video')
  const audio = streams.find((stream) => stream.codec_type === 'audio')
  if (!video) return null
  const { width = 0, height = 0 } = video
  const isOnItsSide = Math.abs(Math.round(displayRotationDegrees(video) / 90)) % 2 === 1
  return {
    width: isOnItsSide ? height : width,
    height: isOnItsSide ? width : height,
    duration: Number.parseFloat(format?.duration ?? '') || 0,
    size: Number.parseInt(format?.size ?? '', 10) || 0,
    codec: video.codec_name ?? 'unknown',
    pixFmt: video.pix_fmt ?? 'unknown',
    fps: frameRate(video.r_frame_rate),
    hasAudio: audio !== undefined,
    audioCodec: audio?.codec_name ?? null,
  }
}

async function runFfprobe(program: string | null, path: string): Promise<string> {
  const options = ['-v', 'quiet', '-print_format', 'json', '-show_format', '-show_streams']
  try {
    if (!program) throw new Error('the program is not installed')
    await refuseLinkOutOfProject(path)
    const { stdout } = await promisify(execFile)(program, [...options, ...mediaInput(path)], {
      maxBuffer: maxReportBytes,
    })
    return stdout
  } catch (error) {
    throw new Error(`ffprobe failed: ${(error as Error).message}`)
  }
}

export async function probeVideo(program: string | null, path: string): Promise<VideoProbe> {
  const report = await runFfprobe(program, path)
  let probe: ReturnType<typeof videoProbeFromFfprobe>
  try {
    probe = videoProbeFromFfprobe(JSON.parse(report) as FfprobeReport)
  } catch (error) {
    throw new Error(`Failed to parse ffprobe output: ${String(error)}`)
  }
  if (!probe) throw new Error('No video stream found')
  return { ...probe, moovAtEnd: await detectMoovAtEnd(path) }
}
