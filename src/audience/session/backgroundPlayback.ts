import { tvBakeRate } from '../../fills/videoBakeEdit.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { getLayerFills } from '../../layers/fillLists.ts'
import type { SlideRenderState } from '../../layers/renderState.ts'
import { findTransportTarget } from '../../presenting/console/forAudience/index.ts'
import { sharedBackgroundClock } from '../../renderer/backgroundClock.ts'
import { videoManager } from '../../renderer/video/VideoManager.ts'
import { setBackgroundPlayback, type BackgroundClock } from '../../services/orvane/client/index.ts'
import { isSessionLive, isViewer, liveAccess, sessionClock } from './access.ts'

const { getState } = useEditorStore
const TOLERANCE_MS = 250
/** The player needs a moment before it tells where it stands. */
const SETTLE_MS = 150

/** Positions a whole loop apart are the same. */
export function sameBackgroundClock(a: BackgroundClock, b: BackgroundClock, durationSec: number): boolean {
  if ((a.bgPausedAt === undefined) !== (b.bgPausedAt === undefined)) return false
  const position = ({ bgShownAt, bgPausedAt = 0 }: BackgroundClock) => bgPausedAt - bgShownAt
  const [apart, loopMs] = [Math.abs(position(a) - position(b)), durationSec * 1000]
  return (loopMs > 0 ? Math.min(apart % loopMs, loopMs - (apart % loopMs)) : apart) <= TOLERANCE_MS
}

function backgroundClockFor(
  content: Pick<SlideRenderState, 'layers'>,
): { clock: BackgroundClock; durationSec: number } | null {
  const now = Math.round(sessionClock.now())
  const target = findTransportTarget(content)
  const fills = content.layers.flatMap((layer) => getLayerFills(layer))
  const clip = target?.isBackground ? videoManager.getVideoState(target.fillId) : null
  if (clip && clip.duration > 0) {
    // In the room's time: a clip at half speed has been on for twice as long as its own.
    const rate = tvBakeRate(fills.find(({ id }) => id === target!.fillId)?.video ?? {})
    const shownFor = (clipSec: number) => (clipSec - target!.startTime) / rate
    const bgShownAt = now - Math.round(shownFor(clip.currentTime) * 1000)
    const durationSec = shownFor(target!.endTime ?? clip.duration)
    return { clock: { bgShownAt, ...(!clip.isPlaying && { bgPausedAt: now }) }, durationSec }
  }
  // What is generated runs by the show's own clock, which never stops.
  const isGenerated = fills.some(({ video }) => video?.source?.kind === 'generative')
  const bgShownAt = now - Math.round(sharedBackgroundClock.timeSecAt(Date.now()) * 1000)
  return isGenerated ? { clock: { bgShownAt }, durationSec: 0 } : null
}
export const ovBackgroundClockForAdvance = (): BackgroundClock | undefined =>
  backgroundClockFor(getState().ctrlActiveRenderState)?.clock

let lastReport: { slideId: string; clock: BackgroundClock } | null = null
async function relayBackgroundPlayback(): Promise<void> {
  const { ctrlActiveRenderState, ovcLiveSlide } = getState()
  const [read, slideId, before] = [backgroundClockFor(ctrlActiveRenderState), ovcLiveSlide?.slideId, lastReport]
  if (!read || !slideId || !isSessionLive() || isViewer() || !getState().ovBroadcasting) return
  if (before?.slideId === slideId && sameBackgroundClock(before.clock, read.clock, read.durationSec)) return
  lastReport = { slideId, clock: read.clock }
  await setBackgroundPlayback(liveAccess(), { slideId, ...read.clock }).catch((error: unknown) => {
    lastReport = before
    console.debug('[ov] background-playback not sent:', error)
  })
}
/** After the operator played, paused or moved the background's clip: the audience's copy follows. */
export async function ovReportBackgroundPlayback(): Promise<void> {
  await new Promise((resolve) => setTimeout(resolve, SETTLE_MS))
  await relayBackgroundPlayback()
}
