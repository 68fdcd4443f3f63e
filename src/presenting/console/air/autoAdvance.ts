import type { LiveSlide } from '../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { findLeadVideoFill } from '../../../layers/leadVideo.ts'
import { videoManager } from '../../../renderer/video/VideoManager.ts'
import { pickVariantEntry } from '../../../services/projectFolder/model/pickVariantEntry.ts'
import { ovcActivateSlide } from './activation.ts'
import { AutoAdvanceTimer, type AutoAdvanceInput } from './AutoAdvanceTimer.ts'
import { findPosition, isOverlayEntry } from '../deck/playOrder.ts'
import { normalizePresentationSettings } from '../../../services/projectFolder/model/presentationSettings.ts'
import { consolePorts } from '../ports.ts'
import { slideOfLive } from './renderStates.ts'

const { getState, setState, subscribe } = useEditorStore

/** An overlay can't take the place of a slide: stopping at one would end the loop. */
const placesOf = ({ order }: LiveSlide): number[] => [...order.keys()].filter((at) => !isOverlayEntry(order[at]!))

function leadVideoOf(live: LiveSlide) {
  const slide = slideOfLive(live)
  return slide ? findLeadVideoFill(pickVariantEntry(slide, live.formatId)?.[1].layers ?? []) : null
}

function readAutoAdvancePlan(): AutoAdvanceInput | null {
  const { ovcLiveSlide: live } = getState()
  if (!live || consolePorts.timeline.isPlaying()) return null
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
  advance(index) {
    const { ovcLiveSlide: live } = getState()
    if (!live) return
    const place = placesOf(live)[index]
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
  },
})

/** The slide stays until the operator goes on. */
export const ovcCancelAutoAdvanceTimer = (): void => timer.stop()

/** Moves presentations on that run by themselves, for as long as a slide of them is on air. */
export function startAutoAdvance(): void {
  subscribe((state, before) => {
    if (state.ovcLiveSlide !== before.ovcLiveSlide) timer.reschedule()
  })
  videoManager.onEnded((fillId) => {
    const { ovcLiveSlide: live } = getState()
    if (readAutoAdvancePlan()?.currentMode === 'afterVideo' && live && leadVideoOf(live)?.fillId === fillId)
      timer.notifyVideoEnded()
  })
}
