export type PlaybackMode = 'loop' | 'once' | 'freeze-last' | 'bounce'
export interface VideoBounds {
  /** Seconds. */
  startTime?: number
  endTime?: number
}
/** How one fill plays its clip. */
export interface FillPlayback {
  element: HTMLVideoElement
  bounds: VideoBounds
  mode?: PlaybackMode
  endedEmitted?: boolean
  /** A clip that was moved to its end by hand shows that moment first. */
  suppressBoundedRestart?: boolean
  bounceDirection?: 'forward' | 'reverse'
  /** Looks at the time: with every frame, and a few times a second where no frames come. */
  timeupdateHandler?: () => void
  endedHandler?: () => void
}

export const startOf = ({ bounds }: FillPlayback): number => Math.max(0, bounds.startTime ?? 0)
const durationOf = ({ element }: FillPlayback): number => (element.duration > 0 ? element.duration : Infinity)
const endOf = (fill: FillPlayback): number => fill.bounds.endTime ?? durationOf(fill)

/** The element repeats a whole clip by itself, without a gap. */
const playsWhole = (fill: FillPlayback): boolean => startOf(fill) === 0 && endOf(fill) >= durationOf(fill)

export const isAtEnd = (fill: FillPlayback): boolean => fill.element.ended || fill.element.currentTime >= endOf(fill)

function takeEnd(fill: FillPlayback): boolean {
  if (!fill.suppressBoundedRestart) return isAtEnd(fill)
  fill.suppressBoundedRestart = false
  return false
}

export function restart(fill: FillPlayback): void {
  fill.endedEmitted = false
  fill.element.currentTime = startOf(fill)
  fill.element.play().catch(() => {})
}

function handlersFor(fill: FillPlayback, reportEnded: () => void): [onTime: () => void, onEnded: () => void] {
  const { element } = fill
  const end = (at?: number) => {
    element.pause()
    // Another seek on the last frame would only decode it again.
    if (at !== undefined && Number.isFinite(at) && Math.abs(element.currentTime - at) > 0.001) element.currentTime = at
    if (!fill.endedEmitted) reportEnded()
    fill.endedEmitted = true
  }
  const turn = () => {
    fill.bounceDirection = 'reverse'
    restart(fill)
  }
  switch (fill.mode) {
    case 'once':
      return [() => takeEnd(fill) && end(), () => end()]
    case 'freeze-last':
      return [() => takeEnd(fill) && end(endOf(fill)), () => end(durationOf(fill))]
    case 'bounce':
      return [
        () => {
          if (takeEnd(fill)) turn()
          else if (element.currentTime <= startOf(fill)) fill.bounceDirection = 'forward'
        },
        turn,
      ]
    default:
      return [() => takeEnd(fill) && restart(fill), () => restart(fill)]
  }
}

export function stopPlaybackMode({ element, timeupdateHandler, endedHandler }: FillPlayback): void {
  if (timeupdateHandler) element.removeEventListener('timeupdate', timeupdateHandler)
  if (endedHandler) element.removeEventListener('ended', endedHandler)
}

/** What happens at the end of what is played of a clip. */
export function installPlaybackMode(fill: FillPlayback, mode: PlaybackMode, reportEnded: () => void): void {
  stopPlaybackMode(fill)
  const { element } = fill
  Object.assign(fill, { mode, endedEmitted: false, timeupdateHandler: undefined, endedHandler: undefined })
  element.loop = mode === 'loop' && playsWhole(fill)
  if (element.loop) return
  const [onTime, onEnded] = handlersFor(fill, reportEnded)
  const whilePlaying = () => {
    if (!element.paused && !element.seeking) onTime()
  }
  Object.assign(fill, { timeupdateHandler: whilePlaying, endedHandler: onEnded })
  element.addEventListener('timeupdate', whilePlaying)
  element.addEventListener('ended', onEnded)
}
