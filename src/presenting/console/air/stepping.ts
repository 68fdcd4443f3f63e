import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { normalizePresentationSettings } from '../../../model/presentationSettings.ts'
import { deckHasCome } from '../deck/incomingDeck.ts'
import { findPosition, stepFrom } from '../deck/playOrder.ts'
import { useRemoteShow } from '../external/remoteShow.ts'
import { consolePorts } from '../ports.ts'
import { ctrlStep } from '../tools/showTools.ts'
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
  if (useRemoteShow.getState().isExternal) return ctrlStep(1)
  if (consolePorts.relay({ id: 'ov_next' })) return
  await deckHasCome()
  if (!consolePorts.runsheet.promoteSelected()) await step(1)
}
export async function ovcPrevSlide(): Promise<void> {
  if (useRemoteShow.getState().isExternal) return ctrlStep(-1)
  if (consolePorts.relay({ id: 'ov_prev' })) return
  await deckHasCome()
  if (!consolePorts.runsheet.stepBack()) await step(-1)
}
