// What the audience service and a second operator's machine need of the console, beside what everybody gets.
export { beginPress, ovcSetLiveBuildStep, sanitizeActivateSlideOpts } from '../air/activation.ts'
export { ovcRescheduleAutoAdvance } from '../air/autoAdvance.ts'
export { ovcPreviewScene, ovcTake, ovcTakeScene } from '../air/buses.ts'
export { listOverlays, REACTION_OVERLAY_ID } from '../air/overlayBundle.ts'
export { isOverlayOn, ovcOverlayLeaveFromSession, ovcOverlayVisibilityFromSession } from '../air/overlays.ts'
export { listListeners, repaintOverlaysOnOutputs } from '../air/posting.ts'
export { ovcResetPresentationTimers } from '../air/presentationTimers.ts'
export { buildRenderPlan, type RenderPlan } from '../air/renderPlan.ts'
export { buildClearedDeck, slideOfLive } from '../air/renderStates.ts'
export { ovcPreviewProgram, planForDestination, repostToDestination } from '../air/repost.ts'
export { resolveShownVariant, themeIdFor } from '../air/shownVariant.ts'
export { endsBackground } from '../air/slideActions.ts'
export { ensureThemeSwatchTablesFor } from '../air/themeTables.ts'
export { findTransportTarget } from '../air/videoTransport.ts'
export { materializePresentationAssets, valuesOfProject } from '../../../hooks/deck/deckMedia.ts'
export { resolveContentFlags } from '../outputs/contentFlags.ts'
export {
  changeDestination,
  listDestinations,
  listGoLiveDestinations,
  ovcHoldDestination,
  ovcRequestGoLive,
} from '../outputs/destinations.ts'
export { recordLiveSnapshotTheme } from '../health/screenHealth.ts'
export { destinationKindLabel } from '../outputs/outputWords.ts'
export { resolveRenderTarget, sourceOf } from '../outputs/renderGroups.ts'
export { ovcSetBackgroundMotion, ovcSetLayerVisibility } from '../outputs/routing.ts'
export type { OverlayEntry, OverlayNote } from '../ports.ts'
export { caption, focusRing, IconAction, oneLine, useChoiceMenu, type Entry } from '../screens/controls.tsx'
export * from '../tools/showTools.ts'
export { openConsoleTab } from '../screens/parts.ts'
export { usePolled } from '../screens/usePolled.ts'
export { ContentSwitches } from '../screens/outputs/ContentSwitches.tsx'
export { useFocusMark } from '../screens/outputs/useFocusMark.ts'
export { passingSound } from '../sound/audioSources.ts'
export { ovcSetSlideGame } from '../deck/deckEdits.ts'
