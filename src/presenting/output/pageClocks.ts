import { strokeFlowClock, videoFillClock, type FrameClock } from '../../renderer/clocks.ts'
import { videoFades } from '../../renderer/video/videoFades.ts'
import { connectLayerMotion, LayerMotionClock } from './LayerMotionClock.ts'

/** All engines of a page share it, as they share the port. */
const layerMotionClock = new LayerMotionClock()
connectLayerMotion(layerMotionClock)

/** Moves on what moves by itself on this page, with an engine's own clocks. The sum rises when something did. */
export function advanceClocks(nowMs: number, ...own: readonly (FrameClock | null)[]): number {
  const clocks = [videoFillClock, ...own.filter((clock) => clock !== null)]
  for (const clock of clocks) clock.tick(nowMs / 1000)
  strokeFlowClock.tick(nowMs)
  layerMotionClock.tick(nowMs)
  videoFades.tick()
  return [...clocks, strokeFlowClock, layerMotionClock, videoFades].reduce((sum, clock) => sum + clock.getRevision(), 0)
}
