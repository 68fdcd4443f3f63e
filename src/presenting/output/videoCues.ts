import type { Fill } from '../../fills/fill.ts'
import type { Layer } from '../../layers/layer.ts'
import type { SlideRenderState } from '../../layers/renderState.ts'
import { collectVideoFills, mediaKeyOf } from '../../renderer/engine/mediaContinuity.ts'
import { rendererPorts } from '../../renderer/ports.ts'

/** A clip this near its start has just been started: seeking again would stutter. */
const START_TOLERANCE_SEC = 0.25
/** The old slide's clips are rewound when nobody can see them any more. */
const PARK_DELAY_MS = 1000

const videosOf = (layers: readonly Layer[]): Map<string, Fill> =>
  new Map(collectVideoFills(layers).map(({ fillId, fill }) => [fillId, fill]))

/** Where a clip that waits for its operator stands: on its poster frame, within what is played of it. */
function posterSecond({ video = {} }: Fill): number {
  const { startTime = 0, endTime = Infinity, posterTime = startTime } = video
  return Math.min(endTime, Math.max(startTime, posterTime))
}

function rewind(fill: Fill): void {
  const { video } = rendererPorts
  if (fill.video?.manualStart) video.seek(fill.id, posterSecond(fill))
  else video.seekVideosToStart([fill.id], { unlessWithinSec: START_TOLERANCE_SEC })
}

function hasEnded({ id, video = {} }: Fill): boolean {
  const element = rendererPorts.video.peekVideo(id)
  return element !== null && (element.ended || element.currentTime >= (video.endTime ?? Infinity))
}

/** An overlay comes without a cue: a clip that was hidden in its middle begins anew with it. */
export function rewindHidden(layers: readonly Layer[]): void {
  for (const fill of videosOf(layers).values()) if (!rendererPorts.video.isOnGlass(fill.id)) rewind(fill)
}

/** Starts the clips of each cue, and parks those of the one before once they are out of sight. */
export class VideoCues {
  private cueAt: number | null = null
  private shown = new Map<string, Fill>()
  private leaving = new Map<string, Fill>()
  private startedAt = 0

  /** Takes note of a cue; false for one that was seen before. */
  isNew(cueAt: number | undefined): boolean {
    if (cueAt === undefined || cueAt === this.cueAt) return false
    this.cueAt = cueAt
    return true
  }
  isLatest = (cueAt: number | undefined): boolean => cueAt === this.cueAt

  /** Before the slide is drawn: its first frame must not be one from the middle of a clip. */
  prepare(layers: readonly Layer[]): void {
    const { video } = rendererPorts
    const onAir = this.elementsOnAir()
    for (const fill of videosOf(layers).values()) {
      const element = video.peekVideo(fill.id)
      if (!element || onAir.has(element)) continue
      video.pause(fill.id)
      rewind(fill)
    }
  }

  start(
    { layers, overlayLayers: overlays = [], keepsBackground }: SlideRenderState,
    now: number,
    isSameSlide: boolean,
  ): void {
    const { video } = rendererPorts
    const media = new Set([...this.shown.values()].map(mediaKeyOf))
    const grounds = videosOf(layers.filter(({ tier }) => tier === 'background'))
    for (const fill of videosOf(layers).values()) {
      // What lies behind the words goes on, whoever presses what; the same slide again begins anew.
      const beginsAnew = isSameSlide && !grounds.has(fill.id)
      if (!beginsAnew && media.has(mediaKeyOf(fill)) && video.isFillPlaying(fill.id)) continue
      // A countdown that is over must not run again behind the next words.
      if (keepsBackground && grounds.has(fill.id) && hasEnded(fill)) continue
      const waits = fill.video?.manualStart
      if (waits) video.pause(fill.id)
      // Others stand on their start, or have just left it: going back there would show.
      if (waits || beginsAnew) rewind(fill)
      if (!waits) video.play(fill.id)
    }
    this.follow(layers, overlays, now)
  }

  /** Takes note of what is on air, also where its clips were started elsewhere. */
  follow(layers: readonly Layer[], overlays: readonly Layer[], now: number): void {
    for (const [id, fill] of this.shown) this.leaving.set(id, fill)
    this.shown = videosOf([...layers, ...overlays])
    for (const id of this.shown.keys()) this.leaving.delete(id)
    this.startedAt = now
  }

  /** A clip that still loads must not begin unseen, and the next press of its slide begins it anew. */
  clear(layers: readonly Layer[], overlays: readonly Layer[]): void {
    this.cueAt = null
    // Nothing is parked before the room sees the clear.
    this.follow(layers, overlays, Infinity)
  }

  park(now: number): void {
    if (!this.leaving.size || now - this.startedAt < PARK_DELAY_MS) return
    const { video } = rendererPorts
    const inUse = this.elementsOnAir()
    for (const [id, fill] of this.leaving) {
      const element = video.peekVideo(id)
      // The next slide may go on with the same clip under a name of its own, or an output that is held.
      if (!element || inUse.has(element) || video.isOnGlass(id)) continue
      video.pause(id)
      rewind(fill)
    }
    this.leaving.clear()
  }
  private elementsOnAir(): ReadonlySet<HTMLVideoElement | null> {
    return new Set([...this.shown.keys()].map((id) => rendererPorts.video.peekVideo(id)))
  }
  reset(): void {
    this.leaving.clear()
  }
}
