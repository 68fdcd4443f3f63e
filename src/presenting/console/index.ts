export { ovcActivateSlide, ovcNextSlide, ovcPrevSlide, ovcRerenderLiveSlide } from './activation.ts'
export { ovcClearAll, ovcClearBackground, ovcClearSlide } from './clears.ts'
export { ovcLoadActivePresentation, ovcRefreshFromSavedFile, ovcSetActiveFormatId } from './deck.ts'
export { normalizePresentationSettings } from '../../services/projectFolder/model/presentationSettings.ts'
export { startOutputs } from './outputReports.ts'
export { presentOpenFile } from './presentOpenFile.ts'
export { buildRenderStateFromVariant, describeFormatFallback } from './renderStates.ts'
export { ovcSetRenderSourceIntent, ovcSetWorkspaceUi } from './workspace.ts'

export const loadControlScreen = async () => (await import('./screens/ControlScreen.tsx')).ControlScreen
export const loadOutputsPanel = async () => (await import('./screens/OutputsPanel.tsx')).OutputsPanel
