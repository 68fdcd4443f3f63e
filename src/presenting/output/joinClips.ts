import type { ClipTimes, SlideRenderState } from '../../layers/renderState.ts'
import { collectVideoFills } from '../../renderer/engine/mediaContinuity.ts'
import { videoManager } from '../../renderer/video/VideoManager.ts'
import { seekAlong } from './capture/clipHandOver.ts'
import type { VideoTransport } from './videoTransport.ts'

/** A clip that has not come by then may never do so: it is looked for more seldom. */
const wait = { everyMs: 30, forStartMs: 8000, thenEveryMs: 1000, looksAtPaused: 10, betweenLooksMs: 300 }
/** Nearer than this, a clip that plays is left alone: a seek would show, and the outputs keep each other in step. */
const NEAR_SEC = 0.5

const fillsIn = ({ layers, overlayLayers = [] }: SlideRenderState) => collectVideoFills([...layers, ...overlayLayers])
const clipsIn = (state: SlideRenderState) =>
  fillsIn(state).map(({ fill, mediaKey }) => {
    const fillId = () => videoManager.resolveResidentFillId(fill) ?? fill.id
    return { mediaKey, fillId, element: () => videoManager.peekVideo(fillId()) }
  })

/** Where this window's copies of a picture's clips are now. One that hasn't started yet would pass for paused. */
export function readClipTimes(state: SlideRenderState): ClipTimes | undefined {
  const clips = clipsIn(state).flatMap(({ mediaKey, fillId, element }) => {
    const clip = videoManager.isOnGlass(fillId()) && element()
    return clip && clip.src && mediaKey ? { mediaKey, time: clip.currentTime, isPaused: clip.paused } : []
  })
  return clips.length ? { at: Date.now(), clips } : undefined
}

/** The operator goes on while an output still loads its clips. */
export function afterTransport(
  { at, clips }: ClipTimes,
  state: SlideRenderState,
  { op, fillId, timeSec }: VideoTransport,
  now = Date.now(),
): ClipTimes {
  const target = fillsIn(state).find((entry) => entry.fillId === fillId)?.mediaKey
  return {
    at: now,
    clips: clips.map(({ mediaKey, time, isPaused }) => {
      const clip = { mediaKey, time: isPaused ? time : time + (now - at) / 1000, isPaused }
      if (mediaKey !== target) return clip
      return op === 'seek' ? { ...clip, time: timeSec ?? clip.time } : { ...clip, isPaused: op === 'pause' }
    }),
  }
}

/** For an output that comes in the middle of a picture. The times are null once it shows another one. */
export async function joinClips(state: SlideRenderState, times: () => ClipTimes | null): Promise<void> {
  const began = Date.now()
  const find = (mediaKey: string | null) => times()?.clips.find((one) => one.mediaKey === mediaKey)
  await Promise.all(
    clipsIn(state).map(async ({ mediaKey, fillId, element }) => {
      // The engine starts a clip with its first paint: paused before that, it would play all the same.
      while (find(mediaKey) && !videoManager.isOnGlass(fillId())) {
        const everyMs = Date.now() - began < wait.forStartMs ? wait.everyMs : wait.thenEveryMs
        await new Promise((resolve) => setTimeout(resolve, everyMs))
      }
      const [clip, own] = [find(mediaKey), element()]
      if (!clip || !own) return
      if (clip.isPaused) videoManager.pause(fillId())
      else videoManager.play(fillId())
      await seekAlong(own, clip, times()!.at, clip.isPaused ? 0 : NEAR_SEC)
      // What a clip that stands loses now, nobody gives back: the others tell their time only while they play.
      for (let looks = 0; clip.isPaused && looks < wait.looksAtPaused; looks++) {
        await new Promise((resolve) => setTimeout(resolve, wait.betweenLooksMs))
        const [now, shown] = [find(mediaKey), element()]
        if (!now?.isPaused || !shown) return
        if (!shown.paused || Math.abs(shown.currentTime - now.time) > 0.1) await seekAlong(shown, now, times()!.at)
      }
    }),
  )
}
