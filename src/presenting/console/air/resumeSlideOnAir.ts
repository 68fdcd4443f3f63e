import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { ovcActivateSlide } from './activation.ts'
import { listDestinations } from '../outputs/destinations.ts'
import { startOutputs } from '../outputs/outputReports.ts'

const isUntouched = () => {
  const { ovcLiveSlide, ovcActiveSlideId } = useEditorStore.getState()
  return !ovcLiveSlide && !ovcActiveSlideId
}

/** Outputs outlive the editor's page. Without this, "Next" would go back to the first slide in front of everybody. */
export async function resumeSlideOnAir(): Promise<void> {
  await startOutputs()
  for (const { id, status } of listDestinations()) {
    if (status !== 'armed' || !isUntouched()) continue
    const shown = await globalThis.desktopAPI?.orvanePopout.requestCurrentPayload(id)
    if (shown?.slideId && isUntouched()) await ovcActivateSlide(shown.slideId, null, { origin: 'resume' })
  }
}
