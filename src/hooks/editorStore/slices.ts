import { createAudienceSlice } from './audienceSlice.ts'
import { createAnimationSlice } from './animationSlice.ts'
import { createTimelineEditSlice } from './timelineSlice.ts'
import { createVideoInputsSlice } from './videoInputsSlice.ts'
import { createLiveGuestsSlice } from './liveGuestsSlice.ts'
import { createAudioSlice } from './audioSlice.ts'
import { createAuthSlice } from './authSlice.ts'
import { createBackgroundTasksSlice } from './backgroundTasksSlice.ts'
import { createBrandsSlice } from './brandsSlice.ts'
import { createCanvasSlice } from './canvasSlice.ts'
import { createCatalogSlice } from './catalogSlice.ts'
import { createClipboardSlice } from './clipboardSlice.ts'
import { createComponentSlice } from './componentSlice.ts'
import { createConversionSlice } from './conversionSlice.ts'
import { createConsoleSlice } from './consoleSlice.ts'
import { createControlPagesSlice } from './controlPagesSlice.ts'
import { createDocumentModeSlice } from './documentModeSlice.ts'
import { createDocumentSlice } from './documentSlice.ts'
import { createEditFocusSlice } from './editFocusSlice.ts'
import { createEditModesSlice } from './editModesSlice.ts'
import { createExportSlice } from './exportSlice.ts'
import { createFileHistorySlice } from './fileHistorySlice.ts'
import { createFormatSlice } from './formatSlice.ts'
import { createGuidesSlice } from './guidesSlice.ts'
import { createFilesSlice } from './filesSlice.ts'
import { createHistorySlice } from './historySlice.ts'
import { createHomeSlice } from './homeSlice.ts'
import { createImagePixelsSlice } from './imagePixelsSlice.ts'
import { createLanguageSlice } from './languageSlice.ts'
import { createLayerSlice } from './layerSlice.ts'
import { createBackgroundSlice } from './legacy/backgroundSlice.ts'
import { createDesignSlice } from './legacy/designSlice.ts'
import { createImportSlice } from './legacy/importSlice.ts'
import { createSlideMakingSlice } from './legacy/slideMakingSlice.ts'
import { createSlideModeSlice } from './legacy/slideModeSlice.ts'
import { createLiveTimelineSlice } from './liveTimelineSlice.ts'
import { createLocalTimersSlice } from './localTimersSlice.ts'
import { createMaskSlice } from './maskSlice.ts'
import { createMediaSlice } from './mediaSlice.ts'
import { createModeSlice } from './modeSlice.ts'
import { createLegacyProjectSlice } from './legacyProjectSlice.ts'
import { createPresentationSystemsSlice } from './presentationSystemsSlice.ts'
import { createPlaylistSlice } from './playlistSlice.ts'
import { createProjectSlice } from './projectSlice.ts'
import { createProjectionSlice } from './projectionSlice.ts'
import { createSelectionSlice } from './selectionSlice.ts'
import { createSlideClipboardSlice } from './slideClipboardSlice.ts'
import { createSlideSlice } from './slideSlice.ts'
import { createSnapshotSlice } from './snapshotSlice.ts'
import { createStackingSlice } from './stackingSlice.ts'
import { createSwatchSlice } from './swatchSlice.ts'
import { createTextEditSlice } from './textEditSlice.ts'
import { createThemesSlice } from './themesSlice.ts'
import { createUiSlice } from './uiSlice.ts'
import type { EditorState, SliceCreator } from './state.ts'

/** One line per slice. */
export const sliceCreators: readonly SliceCreator<Partial<EditorState>>[] = [
  createAnimationSlice,
  createAudioSlice,
  createLiveGuestsSlice,
  createVideoInputsSlice,
  createAuthSlice,
  createBackgroundSlice,
  createBackgroundTasksSlice,
  createBrandsSlice,
  createCanvasSlice,
  createCatalogSlice,
  createClipboardSlice,
  createComponentSlice,
  createConversionSlice,
  createAudienceSlice,
  createConsoleSlice,
  createControlPagesSlice,
  createDesignSlice,
  createDocumentModeSlice,
  createDocumentSlice,
  createEditFocusSlice,
  createEditModesSlice,
  createExportSlice,
  createFileHistorySlice,
  createGuidesSlice,
  createFilesSlice,
  createFormatSlice,
  createHistorySlice,
  createHomeSlice,
  createImagePixelsSlice,
  createImportSlice,
  createLanguageSlice,
  createLayerSlice,
  createLiveTimelineSlice,
  createLocalTimersSlice,
  createMaskSlice,
  createMediaSlice,
  createModeSlice,
  createLegacyProjectSlice,
  createPresentationSystemsSlice,
  createPlaylistSlice,
  createProjectSlice,
  createProjectionSlice,
  createSelectionSlice,
  createSlideClipboardSlice,
  createSlideMakingSlice,
  createSlideModeSlice,
  createSlideSlice,
  createSnapshotSlice,
  createStackingSlice,
  createSwatchSlice,
  createTextEditSlice,
  createThemesSlice,
  createTimelineEditSlice,
  createUiSlice,
]
