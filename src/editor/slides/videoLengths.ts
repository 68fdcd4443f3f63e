import type { LeadVideo } from '../../layers/leadVideo.ts'

const probeLimitMs = 8000
const known = new Map<string, number>()
const running = new Map<string, Promise<number | null>>()

export const knownDuration = (key: string): number | null => known.get(key) ?? null

function readDuration(src: string): Promise<number | null> {
  const video = document.createElement('video')
  Object.assign(video, { preload: 'metadata', muted: true, crossOrigin: 'anonymous' })
  return new Promise<number | null>((resolve) => {
    const timer = setTimeout(() => resolve(null), probeLimitMs)
    const settle = (seconds: number | null) => {
      clearTimeout(timer)
      resolve(seconds)
    }
    video.onloadedmetadata = () => settle(Number.isFinite(video.duration) && video.duration > 0 ? video.duration : null)
    video.onerror = () => settle(null)
    video.src = src
  }).finally(() => {
    video.onloadedmetadata = video.onerror = null
    // Only so does the page let go of the file.
    video.removeAttribute('src')
    video.load()
  })
}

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

/** As clocks show it: "0:07", "12:30", "1:02:05". */
export function formatLength(seconds: number): string {
  const whole = Math.max(0, Math.round(seconds))
  const [hours, minutes] = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60]
  const two = (value: number) => String(value).padStart(2, '0')
  return `${hours ? `${hours}:${two(minutes)}` : minutes}:${two(whole % 60)}`
}
