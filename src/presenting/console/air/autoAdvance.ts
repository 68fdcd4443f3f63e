import type { LiveSlide } from '../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { findLeadVideoFill } from '../../../layers/leadVideo.ts'
import { videoManager } from '../../../renderer/video/VideoManager.ts'
import { pickVariantEntry } from '../../../model/pickVariantEntry.ts'
import { ovcActivateSlide } from './activation.ts'
import { AutoAdvanceTimer, planAutoAdvance, type AutoAdvanceInput } from './AutoAdvanceTimer.ts'
import { findPosition, isOverlayEntry } from '../deck/playOrder.ts'
import { normalizePresentationSettings } from '../../../model/presentationSettings.ts'
import { consolePorts } from '../ports.ts'
import { slideOfLive } from './renderStates.ts'

const { getState, setState, subscribe } = useEditorStore

/** An overlay can't take the place of a slide: stopping at one would end the loop. */
const placesOf = ({ order }: LiveSlide): number[] => [...order.keys()].filter((at) => !isOverlayEntry(order[at]!))

function leadVideoOf(live: LiveSlide) {
  const slide = slideOfLive(live)
  return slide ? findLeadVideoFill(pickVariantEntry(slide, live.formatId)?.[1].layers ?? []) : null
}

/** By then a clip is there, however slow its drive, or its file is gone. */
const MISSING_CLIP_MS = 30_000
/** What can't be played never ends either: an unattended loop would stand there for ever. */
function goOnWithoutClip(): void {
  const pressedAt = getState().ovcLiveSlide?.pressedAt
  setTimeout(() => {
    const { ovcLiveSlide: live } = getState()
    if (live?.pressedAt !== pressedAt || readAutoAdvancePlan()?.currentMode !== 'afterVideo') return
    if (!videoManager.peekVideo(leadVideoOf(live!)!.fillId)) timer.notifyVideoEnded()
  }, MISSING_CLIP_MS)
}

/** The press of the slide that the operator asked to stay. */
let stayingSince: number | undefined

function readAutoAdvancePlan(): AutoAdvanceInput | null {
  const { ovcLiveSlide: live } = getState()
  return live?.pressedAt === stayingSince || consolePorts.timeline.isPlaying() ? null : planOf(live)
}

function planOf(live: LiveSlide | null): AutoAdvanceInput | null {
  if (!live || consolePorts.audience.isViewer()) return null
  const { mode, autoAdvance, loopAtEnd } = normalizePresentationSettings(live.file.presentationSettings)
  const places = placesOf(live)
  const currentIndex = places.indexOf(findPosition(live.order, live.slideId, live.stepIndex))
  if (!autoAdvance.enabled || mode !== 'loop' || currentIndex < 0) return null
  const slide = slideOfLive(live)
  const lead = leadVideoOf(live)
  const { mode: ownMode } = (slide?.autoAdvance ?? {}) as { mode?: string }
  // One that repeats or waits for its operator would hold the slide for ever.
  const isAfterVideo = ownMode === 'afterVideo' && lead && !lead.looping && !lead.manualStart
  return {
    enabled: true,
    intervalMs: autoAdvance.intervalMs,
    loopAtEnd,
    slideCount: places.length,
    currentIndex,
    ...(slide?.displayDurationMs && { currentDwellMs: slide.displayDurationMs }),
    ...(isAfterVideo && { currentMode: 'afterVideo' }),
  }
}

const timer = new AutoAdvanceTimer({
  read: readAutoAdvancePlan,
  onSchedule: (at) => {
    if (getState().ovcAutoAdvanceNextAt !== at) setState({ ovcAutoAdvanceNextAt: at })
  },
  advance() {
    const { ovcLiveSlide: live } = getState()
    if (!live) return
    // Slides may have been added or moved since the countdown began.
    const input = planOf(live)
    const place = placesOf(live)[(input && planAutoAdvance(input))?.nextIndex ?? -1]
    if (place === undefined) return
    void ovcActivateSlide(live.order[place]!.id, place, { origin: 'transport', buildStep: Infinity }).finally(() => {
      // A slide that was refused must not end the loop.
      if (getState().ovcLiveSlide === live) timer.reschedule()
    })
  },
  onArmed({ currentMode }) {
    if (currentMode !== 'afterVideo') return
    // Its end is heard from the clip that plays in this window. All that draws slides comes with it: only when needed.
    import('../program/liveOutput.ts').then((liveOutput) => liveOutput.ensureLiveOutputRenderer()).catch(() => {})
    goOnWithoutClip()
  },
})

/** After timed playback has begun or ended. */
export const ovcRescheduleAutoAdvance = (): void => timer.reschedule()

/** The slide stays until the operator goes on. */
export function ovcCancelAutoAdvanceTimer(): void {
  stayingSince = getState().ovcLiveSlide?.pressedAt
  timer.stop()
}

/** An edit of the words, or of another setting, must not start the countdown again. */
function countdownKey(live: LiveSlide | null): string {
  const { currentIndex, slideCount = 0, ...plan } = planOf(live) ?? {}
  return JSON.stringify([live?.pressedAt, live?.buildStep, plan, currentIndex === slideCount - 1, slideCount > 1])
}

/** Moves presentations on that run by themselves, for as long as a slide of them is on air. */
export function startAutoAdvance(): void {
  subscribe(({ ovcLiveSlide: live }, { ovcLiveSlide: before }) => {
    if (live === before || countdownKey(live) === countdownKey(before)) return
    // Who turns the loop off and on again wants it to run.
    if (!planOf(live)) stayingSince = undefined
    timer.reschedule()
  })
  videoManager.onEnded((fillId) => {
    const { ovcLiveSlide: live } = getState()
    if (readAutoAdvancePlan()?.currentMode === 'afterVideo' && live && leadVideoOf(live)?.fillId === fillId)
      timer.notifyVideoEnded()
  })
}
