import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { hasPressed, ovcActivateSlide } from './activation.ts'
import { listDestinations } from '../outputs/destinations.ts'
import { startOutputs } from '../outputs/outputReports.ts'
import { consolePorts } from '../ports.ts'
import { ownScenes } from './repost.ts'

/** Later on, an output that is held or has a scene of its own would bring back what the operator has cleared. */
const isUntouched = () =>
  !hasPressed() && !ownScenes.size && !useEditorStore.getState().ovcLiveSlide && !consolePorts.audience.isViewer()

/** Outputs outlive the editor's page. Without this, "Next" would go back to the first slide in front of everybody. */
export async function resumeSlideOnAir(): Promise<void> {
  await startOutputs()
  for (const { id, status } of listDestinations()) {
    if (status !== 'armed' || !isUntouched()) continue
    const shown = await globalThis.desktopAPI?.orvanePopout.requestCurrentPayload(id)
    if (shown?.slideId && isUntouched()) await ovcActivateSlide(shown.slideId, null, { origin: 'resume' })
  }
}
