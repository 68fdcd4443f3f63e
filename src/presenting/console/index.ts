export { ovcActivateSlide } from './air/activation.ts'
export { ovcNextSlide, ovcPrevSlide } from './air/stepping.ts'
export { ovcRerenderLiveSlide } from './air/repost.ts'
export { ovcClearAll, ovcClearBackground, ovcClearSlide } from './air/clears.ts'
export {
  ovcApplyItemKey,
  ovcApplyItemTheme,
  ovcTransposeActivePresentation,
  ovcLoadActivePresentation,
  ovcRefreshFromSavedFile,
  ovcSetActiveFormatId,
} from './deck/deck.ts'
export { normalizePresentationSettings } from '../../services/projectFolder/model/presentationSettings.ts'
export { materializePresentationAssets } from './deck/deckMedia.ts'
export { ovcMarkPresentationLive } from './air/presentationTimers.ts'
export { ovcClearOverlays, ovcShowOverlayFor, ovcToggleOverlay } from './air/overlays.ts'
export { ovcCancelPublicPreflight, ovcConfirmPublicPreflight } from './outputs/destinations.ts'
export { findTriviaQuestionGroup, isLastTriviaQuestion } from './deck/trivia.ts'
export { consoleParts, outputKindSettings } from './screens/parts.ts'
export { ctrlClearLayer } from './tools/showTools.ts'
export { consolePorts } from './ports.ts'
export { ovcArmDestination, ovcDisarmDestination } from './outputs/destinations.ts'
export { startOutputs } from './outputs/outputReports.ts'
export { schedulePrefetchAdjacentStills } from './deck/prefetch.ts'
export { presentOpenFile } from './deck/presentOpenFile.ts'
export { buildRenderStateFromVariant, collectLiveMediaIds, describeFormatFallback } from './air/renderStates.ts'
export { resumeSlideOnAir } from './air/resumeSlideOnAir.ts'
export { changeWorkspace, ovcSetWorkspaceUi, startWorkspace } from './outputs/workspace.ts'

export const loadControlScreen = async () => (await import('./screens/ControlScreen.tsx')).ControlScreen
export const loadOutputsPanel = async () => (await import('./screens/outputs/OutputsPanel.tsx')).OutputsPanel
