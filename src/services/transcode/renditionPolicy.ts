import type { VideoProbe } from '../../../bridge/areas/media.ts'
import type { Size } from '../../layers/mask.ts'
import { getExtensionFromFilename } from '../projectFolder/assets/mediaTypes.ts'

export interface RenditionProbe extends Size {
  extension: string
  videoCodec: string
  hasAudio: boolean
  audioCodec?: string | null
  moovAtEnd?: boolean
  /** Seconds. */
  duration: number
}
export type RenditionVerdict = 'conforming' | 'needs-remux' | 'needs-rendition'

/** What every output plays on every computer. HEVC is not among them: that takes a graphics card which can. */
const played = {
  containers: ['mp4', 'm4v', 'mov', 'webm'],
  videoCodecs: ['h264', 'vp8', 'vp9', 'av1'],
  audioCodecs: ['aac', 'mp3', 'opus', 'vorbis', 'flac'],
}

export function classifyVideoProbe(probe: RenditionProbe): RenditionVerdict {
  const isPlayed =
    played.containers.includes(probe.extension.toLowerCase().replace(/^\./, '')) &&
    played.videoCodecs.includes(probe.videoCodec.toLowerCase()) &&
    (!probe.hasAudio || played.audioCodecs.includes(probe.audioCodec?.toLowerCase() ?? ''))
  if (!isPlayed) return 'needs-rendition'
  return probe.moovAtEnd ? 'needs-remux' : 'conforming'
}

export const renditionProbeOf = (path: string, probe: VideoProbe): RenditionProbe => ({
  ...probe,
  extension: getExtensionFromFilename(path),
  videoCodec: probe.codec,
})

/** The pixels of HD, or of 4K, in the clip's own shape: a banner for a wide wall stays as wide. Never enlarged. */
export function renditionSizeFor({ width, height }: Size, fourKArmed = false): Size {
  const pixels = fourKArmed ? 3840 * 2160 : 1920 * 1080
  const longestSide = 4096
  const scale = Math.min(1, Math.sqrt(pixels / (width * height)), longestSide / Math.max(width, height))
  const even = (side: number) => Math.max(2, Math.round((side * scale) / 2) * 2)
  return { width: even(width), height: even(height) }
}
