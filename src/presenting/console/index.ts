export { ovcActivateSlide } from './air/activation.ts'
export { ovcNextSlide, ovcPrevSlide } from './air/stepping.ts'
export { ovcRerenderLiveSlide } from './air/repost.ts'
export { ovcClearAll, ovcClearBackground, ovcClearSlide, ovcRunClear, type ClearKind } from './air/clears.ts'
export { addLocalActions, dropdown, type LocalAction } from './air/localProvider.ts'
export {
  ovcApplyItemKey,
  ovcApplyItemTheme,
  ovcTransposeActivePresentation,
  ovcLoadActivePresentation,
  ovcRefreshFromSavedFile,
  ovcSetActiveFormatId,
} from './deck/deck.ts'
export { ovcMarkPresentationLive } from './air/presentationTimers.ts'
export { hideOverlayAfter, isOverlayOn, ovcClearOverlays, ovcShowOverlayFor, ovcToggleOverlay } from './air/overlays.ts'
export { ovcCancelPublicPreflight, ovcConfirmPublicPreflight } from './outputs/destinations.ts'
export { findTriviaQuestionGroup, isLastTriviaQuestion } from './deck/trivia.ts'
export { addConsoleTabs, consoleParts, outputKindSettings, type ConsoleTab } from './screens/parts.ts'
export { backendAt, ctrlClearLayer, ctrlStep, ctrlTriggerSlide } from './tools/showTools.ts'
export { consolePorts } from './ports.ts'
export { ovcArmDestination, ovcDisarmDestination } from './outputs/destinations.ts'
export { startOutputs } from './outputs/outputReports.ts'
export { startPresentationLoadTrace } from './deck/loadTrace.ts'
export { schedulePrefetchAdjacentStills } from './deck/prefetch.ts'
export { awaitDeck } from './deck/incomingDeck.ts'
export { presentOpenFile } from './deck/presentOpenFile.ts'
export { buildRenderStateFromVariant, collectLiveMediaIds, describeFormatFallback } from './air/renderStates.ts'
export { resumeSlideOnAir } from './air/resumeSlideOnAir.ts'
export { changeWorkspace, ovcSetWorkspaceUi, startWorkspace } from './outputs/workspace.ts'

export const loadControlScreen = async () => (await import('./screens/ControlScreen.tsx')).ControlScreen
export const loadOutputsPanel = async () => (await import('./screens/outputs/OutputsPanel.tsx')).OutputsPanel
export { listOverlays } from './air/overlayBundle.ts'
export { libraryFolder } from './overlays/overlayLibrary.ts'
export { openForDesign, returnToConsole } from './screens/editInDesign.ts'
/** With all that makes slides of templates. */
export const loadOverlayPouring = () => import('./overlays/pourOverlay.ts')
export const loadSlidePictures = () => import('./deck/slidePicture.ts')
export const loadEncodingIndicators = async () =>
  (await import('./screens/encoding/EncodingIndicators.tsx')).EncodingIndicators
export const loadAudioDevicesPanel = async () =>
  (await import('./screens/audio/AudioDevicesPanel.tsx')).AudioDevicesPanel
