import type { AudienceSlice } from './audienceSlice.ts'
import type { AnimationSlice } from './animationSlice.ts'
import type { TimelineSlice } from './timelineSlice.ts'
import type { VideoInputsSlice } from './videoInputsSlice.ts'
import type { LiveGuestsSlice } from './liveGuestsSlice.ts'
import type { AudioSlice } from './audioSlice.ts'
import type { AuthSlice } from './authSlice.ts'
import type { BackgroundTasksSlice } from './backgroundTasksSlice.ts'
import type { BrandsSlice } from './brandsSlice.ts'
import type { CanvasSlice } from './canvasSlice.ts'
import type { CatalogSlice } from './catalogSlice.ts'
import type { ClipboardSlice } from './clipboardSlice.ts'
import type { ComponentActions } from './componentSlice.ts'
import type { ConversionActions } from './conversionSlice.ts'
import type { ConsoleSlice } from './consoleSlice.ts'
import type { ControlPagesSlice } from './controlPagesSlice.ts'
import type { CoreFields } from './coreFields.ts'
import type { DocumentModeSlice } from './documentModeSlice.ts'
import type { DocumentActions } from './documentSlice.ts'
import type { EditFocusFields } from './editFocusSlice.ts'
import type { EditModesSlice } from './editModesSlice.ts'
import type { ExportActions } from './exportSlice.ts'
import type { FileHistorySlice } from './fileHistorySlice.ts'
import type { FormatActions } from './formatSlice.ts'
import type { GuidesSlice } from './guidesSlice.ts'
import type { HomeSlice } from './homeSlice.ts'
import type { FilesSlice } from './filesSlice.ts'
import type { HistorySlice } from './historySlice.ts'
import type { ImagePixelsSlice } from './imagePixelsSlice.ts'
import type { LanguageActions } from './languageSlice.ts'
import type { LayerActions } from './layerSlice.ts'
import type { BackgroundActions } from './legacy/backgroundSlice.ts'
import type { DesignActions } from './legacy/designSlice.ts'
import type { ImportSlice } from './legacy/importSlice.ts'
import type { SlideMakingActions } from './legacy/slideMakingSlice.ts'
import type { SlideModeActions } from './legacy/slideModeSlice.ts'
import type { LiveTimelineSlice } from './liveTimelineSlice.ts'
import type { LocalTimersSlice } from './localTimersSlice.ts'
import type { MaskSlice } from './maskSlice.ts'
import type { MediaActions } from './mediaSlice.ts'
import type { ModeSlice } from './modeSlice.ts'
import type { LegacyProjectSlice } from './legacyProjectSlice.ts'
import type { PresentationSystemsSlice } from './presentationSystemsSlice.ts'
import type { PlaylistSlice } from './playlistSlice.ts'
import type { ProjectSlice } from './projectSlice.ts'
import type { ProjectionSlice } from './projectionSlice.ts'
import type { SelectionActions } from './selectionSlice.ts'
import type { SlideClipboardActions } from './slideClipboardSlice.ts'
import type { SlideActions } from './slideSlice.ts'
import type { SnapshotActions } from './snapshotSlice.ts'
import type { StackingActions } from './stackingSlice.ts'
import type { SwatchSlice } from './swatchSlice.ts'
import type { TextEditSlice } from './textEditSlice.ts'
import type { ThemesSlice } from './themesSlice.ts'
import type { UiSlice } from './uiSlice.ts'

/**
 * The whole store. Every slice declares its fields and actions as an interface in its own file and adds one name here
 * and one creator in `slices.ts`.
 */
export interface EditorState
  extends
    CoreFields,
    AnimationSlice,
    AudioSlice,
    LiveGuestsSlice,
    VideoInputsSlice,
    AuthSlice,
    BackgroundActions,
    BackgroundTasksSlice,
    BrandsSlice,
    CanvasSlice,
    CatalogSlice,
    ClipboardSlice,
    ComponentActions,
    ConversionActions,
    AudienceSlice,
    ConsoleSlice,
    ControlPagesSlice,
    DesignActions,
    DocumentActions,
    DocumentModeSlice,
    EditFocusFields,
    EditModesSlice,
    ExportActions,
    FileHistorySlice,
    GuidesSlice,
    HomeSlice,
    FilesSlice,
    FormatActions,
    HistorySlice,
    ImagePixelsSlice,
    ImportSlice,
    LanguageActions,
    LayerActions,
    LiveTimelineSlice,
    LocalTimersSlice,
    MaskSlice,
    MediaActions,
    ModeSlice,
    LegacyProjectSlice,
    PresentationSystemsSlice,
    PlaylistSlice,
    ProjectSlice,
    ProjectionSlice,
    SelectionActions,
    SlideClipboardActions,
    SlideActions,
    SlideMakingActions,
    SlideModeActions,
    SnapshotActions,
    StackingActions,
    SwatchSlice,
    TextEditSlice,
    ThemesSlice,
    TimelineSlice,
    UiSlice {}

export type EditorSet = (change: Partial<EditorState> | ((state: EditorState) => Partial<EditorState>)) => void
export type EditorGet = () => EditorState
/** Other slices are reached only through `get`, at the moment of the call. */
export type SliceCreator<S> = (set: EditorSet, get: EditorGet) => S

export interface EditorStore {
  getState: EditorGet
  setState: EditorSet
  subscribe(listener: (state: EditorState, previous: EditorState) => void): () => void
}
