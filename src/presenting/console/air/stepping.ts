import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { normalizePresentationSettings } from '../../../services/projectFolder/model/presentationSettings.ts'
import { findPosition, stepFrom } from '../deck/playOrder.ts'
import { consolePorts } from '../ports.ts'
import { buildStateOf, ovcActivateSlide, ovcSetLiveBuildStep } from './activation.ts'

const { getState } = useEditorStore

/** The slide on air, while it is also the place in the presentation that is loaded. */
function liveInDeck() {
  const { ovcLiveSlide: live, ovcActiveSlideId } = getState()
  return live?.slideId === ovcActiveSlideId ? live : null
}

async function step(direction: 1 | -1): Promise<void> {
  const { ovcCurrentPresentationSlides: order, ovcActivePresentationFile: deck, ...state } = getState()
  const live = liveInDeck()
  const build = buildStateOf(live)
  if (build && build.step !== (direction === 1 ? build.count : 0)) return ovcSetLiveBuildStep(build.step + direction)
  if (live && direction === 1 && consolePorts.audience.stepQuestion(live)) return
  const from = findPosition(order, state.ovcActiveSlideId, state.ovcActiveStepIndex)
  if (from < 0 && direction === -1) return
  const { loopAtEnd } = normalizePresentationSettings(deck?.presentationSettings)
  const to = stepFrom(order, from, direction, from >= 0 && loopAtEnd)
  // Who goes back finds a slide as it was left: built to its end.
  if (to !== null) await ovcActivateSlide(order[to]!.id, to, direction === 1 ? {} : { buildStep: Infinity })
}

/** Builds before slides. After a clear it goes on with the slide behind the cleared one. */
export async function ovcNextSlide(): Promise<void> {
  if (!consolePorts.relay({ name: 'ov_next' }) && !consolePorts.runsheet.promoteSelected()) await step(1)
}
export async function ovcPrevSlide(): Promise<void> {
  if (!consolePorts.relay({ name: 'ov_prev' })) await step(-1)
}
