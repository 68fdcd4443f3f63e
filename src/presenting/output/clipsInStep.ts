import { videoManager } from '../../renderer/video/VideoManager.ts'

/** Where the leading window's clips are, and when they were there, in epoch milliseconds. */
interface ClipReport {
  at: number
  clips: { src: string; time: number; isPaused: boolean }[]
  /** Of the press that brought the picture: another bus can show the same clip at another time. */
  cueAt: number | undefined
}
const step = {
  reportMs: 500,
  /** A frame or so: less can't be seen from one screen to the next. */
  toleranceSec: 0.03,
  /** Further off than this, catching up would take too long to go unseen. */
  jumpSec: 1.5,
  mostRateChange: 0.25,
}

type Clock = Pick<
  HTMLVideoElement,
  'currentTime' | 'duration' | 'loop' | 'playbackRate' | 'defaultPlaybackRate' | 'seeking'
>
/** A jump takes its time, in which the others play on: the next one aims ahead by what the last ones fell short. */
const leads = new WeakMap<Clock, number>()

/** Lets a clip gain or lose a little until it is where it should be. */
export function followTime(clip: Clock, wanted: number): void {
  // Sent off anew in its middle, a slow jump would never arrive.
  if (clip.seeking) return
  const { currentTime, duration, defaultPlaybackRate: rate } = clip
  let behind = wanted - currentTime
  // One of the two may be a pass ahead.
  if (clip.loop && duration > 0) behind -= Math.round(behind / duration) * duration
  const isFarOff = Math.abs(behind) > step.jumpSec
  const isInStep = isFarOff || Math.abs(behind) < step.toleranceSec
  const change = isInStep ? 0 : Math.min(step.mostRateChange, Math.max(-step.mostRateChange, behind))
  const nextRate = rate * (1 + change)
  if (clip.playbackRate !== nextRate) clip.playbackRate = nextRate
  if (!isFarOff) return void leads.delete(clip)
  const lead = leads.has(clip) ? leads.get(clip)! + behind : 0
  const target = currentTime + behind + lead
  if (target >= duration && !clip.loop) return
  leads.set(clip, lead)
  clip.currentTime = Math.max(0, target >= duration ? target % duration : target)
}

interface ShownClip {
  fillId: string
  element: HTMLVideoElement
}
const clipsOnGlass = (): ShownClip[] =>
  videoManager.diagnosticElements().filter(({ fillId, element }) => element.src && videoManager.isOnGlass(fillId))

function lead(channel: BroadcastChannel, cueAt: number | undefined): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const report = () => {
    timer = undefined
    const clips = clipsOnGlass().map(({ element: { src, currentTime, paused } }) => ({
      src,
      time: currentTime,
      isPaused: paused,
    }))
    if (clips.length) channel.postMessage({ at: Date.now(), clips, cueAt } satisfies ClipReport)
  }
  // Also after the last frame: all are to stand on the same one.
  const stop = videoManager.onFrameUpdate(() => {
    timer ??= setTimeout(report, step.reportMs)
  })
  return () => {
    clearTimeout(timer)
    stop()
  }
}
function follow({ at, clips }: ClipReport, own: ShownClip[]): void {
  for (const { element } of own) {
    const leading = clips.find(({ src }) => src === element.src)
    if (!leading || leading.isPaused !== element.paused) continue
    const { time, isPaused } = leading
    if (!isPaused) followTime(element, time + ((Date.now() - at) / 1000) * element.defaultPlaybackRate)
    else if (Math.abs(element.currentTime - time) > step.toleranceSec) element.currentTime = time
  }
}

/** What the operator reads and moves is the time in the room, not that of the console's own copy. */
export function followRoom(program: { cueAt: () => number | undefined; holds: (fillId: string) => boolean }): void {
  const channel = new BroadcastChannel('slide-clips')
  channel.onmessage = ({ data }: MessageEvent<ClipReport>) => {
    if (data.cueAt !== program.cueAt()) return
    const own = clipsOnGlass().filter(({ fillId }) => program.holds(fillId))
    follow(data, own)
  }
}

function playEvenly(): void {
  for (const { element } of clipsOnGlass()) element.playbackRate = element.defaultPlaybackRate
}

function takePart(cueAt: number | undefined): () => void {
  const channel = new BroadcastChannel('slide-clips')
  channel.onmessage = ({ data }: MessageEvent<ClipReport>) => {
    if (data.cueAt === cueAt) follow(data, clipsOnGlass())
  }
  const ends = new AbortController()
  const untilEnd = async () => {
    // The browser grants a request all the same that was withdrawn in the same breath: nobody else would ever lead.
    if (ends.signal.aborted) return
    channel.onmessage = null
    playEvenly()
    const stopLeading = lead(channel, cueAt)
    await new Promise((resolve) => ends.signal.addEventListener('abort', resolve))
    stopLeading()
  }
  navigator.locks.request(`slide-clips ${cueAt}`, { signal: ends.signal }, untilEnd).catch((error: unknown) => {
    if (!ends.signal.aborted) console.error('[output] The clips of this window keep their own time:', error)
  })
  return () => {
    ends.abort()
    channel.close()
    playEvenly()
  }
}

/** The picture first: asking for the lock takes longer than drawing many a slide. */
function takePartSoon(cueAt: number | undefined): () => void {
  let end = () => {}
  const timer = setTimeout(() => (end = takePart(cueAt)))
  return () => {
    clearTimeout(timer)
    end()
  }
}

let isKept = false
let leave: (() => void) | null = null
let shownCueAt: number | undefined

/** A window that is held, or still catching up, neither leads nor follows. It comes back as the last in line. */
export function setInStep(isInStep: boolean, cueAt = shownCueAt): void {
  if (!isInStep || cueAt !== shownCueAt) {
    leave?.()
    leave = null
  }
  shownCueAt = cueAt
  if (isInStep) leave ??= isKept ? takePartSoon(cueAt) : null
}

/**
 * The same clip plays in every output window, and screens side by side would show that they drift. The window that
 * was open first has the time, and leaves it to the next one when it goes.
 */
export function keepClipsInStep(): () => void {
  isKept = true
  setInStep(true)
  return () => {
    isKept = false
    setInStep(false)
  }
}
