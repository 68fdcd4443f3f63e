import { videoManager } from '../../renderer/video/VideoManager.ts'

/** Where the leading window's clips are, and when they were there, in epoch milliseconds. */
interface ClipReport {
  at: number
  clips: { src: string; time: number }[]
}
const step = {
  reportMs: 500,
  /** A frame or so: less can't be seen from one screen to the next. */
  toleranceSec: 0.03,
  /** Further off than this, catching up would take too long to go unseen. */
  jumpSec: 1.5,
  mostRateChange: 0.25,
}

type Clock = Pick<HTMLVideoElement, 'currentTime' | 'duration' | 'loop' | 'playbackRate' | 'defaultPlaybackRate'>

/** Lets a clip gain or lose a little until it is where it should be. */
export function followTime(clip: Clock, wanted: number): void {
  const { currentTime, duration, defaultPlaybackRate: rate } = clip
  let behind = wanted - currentTime
  // One of the two may be a pass ahead.
  if (clip.loop && duration > 0) behind -= Math.round(behind / duration) * duration
  const isFarOff = Math.abs(behind) > step.jumpSec
  const isInStep = isFarOff || Math.abs(behind) < step.toleranceSec
  const change = isInStep ? 0 : Math.min(step.mostRateChange, Math.max(-step.mostRateChange, behind))
  const nextRate = rate * (1 + change)
  if (clip.playbackRate !== nextRate) clip.playbackRate = nextRate
  if (isFarOff && currentTime + behind < duration) clip.currentTime = Math.max(0, currentTime + behind)
}

const playingClips = () => videoManager.diagnosticElements().filter(({ element }) => !element.paused && element.src)

function lead(channel: BroadcastChannel): () => void {
  let reportedAt = 0
  return videoManager.onFrameUpdate(() => {
    const at = Date.now()
    if (at - reportedAt < step.reportMs) return
    reportedAt = at
    const clips = playingClips().map(({ element: { src, currentTime } }) => ({ src, time: currentTime }))
    if (clips.length) channel.postMessage({ at, clips } satisfies ClipReport)
  })
}
function follow({ at, clips }: ClipReport): void {
  for (const { element } of playingClips()) {
    const leading = clips.find(({ src }) => src === element.src)
    if (leading) followTime(element, leading.time + ((Date.now() - at) / 1000) * element.defaultPlaybackRate)
  }
}

/**
 * The same clip plays in every output window: heard from two of them it would be an echo, and screens side by side
 * would show that they drift. The window that was open first has the sound and the time, and leaves both to the next
 * one when it goes.
 */
export function keepClipsInStep(): () => void {
  videoManager.setForcedMuted(true)
  const channel = new BroadcastChannel('slide-clips')
  channel.onmessage = ({ data }: MessageEvent<ClipReport>) => follow(data)
  const ends = new AbortController()
  const untilEnd = async () => {
    channel.onmessage = null
    for (const { element } of playingClips()) element.playbackRate = element.defaultPlaybackRate
    videoManager.setForcedMuted(false)
    const stopLeading = lead(channel)
    await new Promise((resolve) => ends.signal.addEventListener('abort', resolve))
    stopLeading()
  }
  navigator.locks.request('slide-clips', { signal: ends.signal }, untilEnd).catch((error: unknown) => {
    if (!ends.signal.aborted) console.error('[output] The sound of slides stays off here:', error)
  })
  return () => {
    ends.abort()
    channel.close()
    videoManager.setForcedMuted(true)
  }
}
