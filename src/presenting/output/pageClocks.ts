import type { SlideRenderState } from '../../layers/renderState.ts'
import { strokeFlowClock, videoFillClock } from '../../renderer/clocks.ts'
import { motionMarksOf } from '../../renderer/engine/mediaContinuity.ts'
import { videoFades } from '../../renderer/video/videoFades.ts'
import { connectLayerMotion, LayerMotionClock } from './LayerMotionClock.ts'
import { sharedBackgroundClock } from '../../renderer/backgroundClock.ts'

/** All engines of a page share it, as they share the port. */
const layerMotionClock = new LayerMotionClock({ originAt: (wallMs) => sharedBackgroundClock.ensureOrigin(wallMs) })
connectLayerMotion(layerMotionClock)
export const beginSlideMotion = (at?: number): void => layerMotionClock.beginSlide(at)
export function noteBackgroundMotion({ layers, backgroundSince }: SlideRenderState): void {
  if (backgroundSince === undefined) return
  const marks = layers.filter(({ tier }) => tier === 'background').flatMap(motionMarksOf)
  layerMotionClock.noteBackground(marks, backgroundSince)
}

/** What an engine moves by the time of the show. */
export interface ShowFollower {
  tick(showSeconds: number): void
  getRevision(): number
}

/** Moves on what moves by itself on this page, with an engine's own clocks. The sum rises when something did. */
export function advanceClocks(
  nowMs: number,
  own: readonly (ShowFollower | null)[],
  showSeconds = sharedBackgroundClock.timeSecAt(Date.now()),
): number {
  for (const clock of own) clock?.tick(showSeconds)
  const clocks = [videoFillClock, ...own.filter((clock) => clock !== null)]
  videoFillClock.tick(nowMs / 1000)
  strokeFlowClock.tick(nowMs)
  layerMotionClock.tick(nowMs)
  videoFades.tick()
  return [...clocks, strokeFlowClock, layerMotionClock, videoFades].reduce((sum, clock) => sum + clock.getRevision(), 0)
}
