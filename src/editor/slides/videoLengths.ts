import type { LeadVideo } from '../../layers/leadVideo.ts'
import { withVideo } from '../../services/projectFolder/assets/mediaPictures.ts'

const probeLimitMs = 8000
const known = new Map<string, number>()
const running = new Map<string, Promise<number | null>>()

export const knownDuration = (key: string): number | null => known.get(key) ?? null

const readDuration = (src: string): Promise<number | null> =>
  withVideo(src, probeLimitMs, ({ duration }) => (Number.isFinite(duration) && duration > 0 ? duration : null))

/** Seconds; null for what can't be read, which is tried again when somebody asks again. */
export async function probeVideoDuration(key: string, src: string | undefined): Promise<number | null> {
  const held = known.get(key)
  if (held !== undefined) return held
  if (!src || typeof document === 'undefined') return null
  const probe = running.get(key) ?? readDuration(src)
  running.set(key, probe)
  const seconds = await probe
  running.delete(key)
  if (seconds !== null) known.set(key, seconds)
  return seconds
}

/** How long the chosen part of a clip plays at its speed. */
export function playedSeconds(
  duration: number,
  clip: Pick<LeadVideo, 'startTime' | 'endTime' | 'playbackRate'>,
): number {
  const start = Math.min(Math.max(clip.startTime ?? 0, 0), duration)
  const end = clip.endTime && clip.endTime > start ? Math.min(clip.endTime, duration) : duration
  return (end - start) / (clip.playbackRate && clip.playbackRate > 0 ? clip.playbackRate : 1)
}
