import { cutTransition } from '../../motion/resolved.ts'
import type { SlideRenderState } from '../../layers/renderState.ts'
import type { HeskFile } from '../../model/records.ts'
import type {
  BusSceneMeta,
  CarriedBackground,
  ConsoleFormat,
  LayerTargets,
  LiveSlide,
  OverlayLeave,
  PlayOrderEntry,
  PresentingWorkspace,
  RenderTemplateInfo,
  ScreenHealthRow,
  StoredMotion,
  VariantSource,
} from './consoleRecords.ts'
import type { SliceCreator } from './state.ts'
import { readLocal, writeLocal } from '../../services/app/localValues.ts'

/** What is empty while nothing is loaded or live. */
export interface ConsoleDeckFields {
  ovcActivePresentationFile: HeskFile | null
  ovcActivePresentationFileId: string | null
  ovcActivePresentationFilePath: string | null
  ovcActivePresentationProjectPath: string | null
  /** Another presentation is being read for the console. */
  ovcIsDeckComing: boolean
  ovcCurrentPresentationSlides: PlayOrderEntry[]
  ovcPresentationFormats: ConsoleFormat[]
  ovcActiveFormatId: string
  /** Semitones by which the chords of the loaded presentation differ from its file. */
  ovcAppliedTranspose: number
  /** The place in the presentation. It outlives a clear, so that "Next" goes on from there. */
  ovcActiveSlideId: string | null
  ovcActiveStepIndex: number | null
  ovcSelectedItemId: string | null
  ovcActiveItemId: string | null
  /** What is on air; null after a clear. */
  ovcLiveSlide: LiveSlide | null
  ovcLiveBackground: CarriedBackground
  ovcActiveOverlayIds: string[]
  ovcOverlayLeaving: Record<string, OverlayLeave>
  /** Host milliseconds: since when the newest reaction fades; null while it stands, and without one. */
  ovcReactionLeaveStartAtHostMs: number | null
  ovcActiveLayersAction: { fileId: string | null; targets: LayerTargets } | null
  /** By render source: the state that it showed last. */
  ovcFeedRenderStates: Record<string, SlideRenderState>
  ovcRenderFormatSources: Record<string, VariantSource>
  ovcRenderTemplateInfo: Record<string, RenderTemplateInfo>
  /** The same of the slide that "Next" would show. */
  ovcNextTemplateInfo: Record<string, RenderTemplateInfo>
  ovcBusSceneMeta: Record<string, { preview?: BusSceneMeta; program?: BusSceneMeta }>
  ovcAutoAdvanceNextAt: number | null
  /** The program picture: the console's own view and the program's outputs follow it. */
  ctrlActiveRenderState: SlideRenderState
}

/**
 * The live set-up and what is on air. The actions that change it are functions of `src/presenting/console`: the editor
 * starts without them.
 */
export interface ConsoleSlice extends ConsoleDeckFields {
  /** Null until the console read it from the workspace's settings. */
  ovcWorkspace: PresentingWorkspace | null
  ovcHeldDestinationIds: Record<string, true>
  ovcPublicPreflight: { mode: 'arm' | 'go-live'; ids: string[] } | null
  ovcRestoredPublicDisarmed: string[]
  /** The clocks of the playlist's items: since when one is on air, and how long the others were. */
  ovcPresentationTimerLiveItemId: string | null
  ovcPresentationTimerStartedAt: number | null
  ovcPresentationTimerFrozen: Readonly<Record<string, number>>
  ovcPresentationTimerTriggerOrder: readonly string[]
  screenHealthRows: ScreenHealthRow[]
  /** Another value brings the confidence monitor's picture into view. */
  ovcStagePreviewFocusToken: number | null
  ctrlGlobalTransitions: { slide: StoredMotion; background: StoredMotion; overlay: StoredMotion }
  ctrlGlobalTextBuild: StoredMotion | null
  /** Nothing gives the band its usual transition back. */
  ctrlSetGlobalTransition(band: 'slide' | 'background' | 'overlay', transition: StoredMotion | undefined): void
  ctrlSetGlobalTextBuild(build: StoredMotion | undefined): void
}

const emptyRenderState: SlideRenderState = Object.freeze({
  layers: [],
  backgroundColor: null,
  backgroundEnabled: false,
  backgroundUrl: null,
  width: 1920,
  height: 1080,
  slideKey: 'pres:cleared',
  motion: cutTransition,
  backgroundMotion: cutTransition,
})

export const initialConsoleDeck = (): ConsoleDeckFields => ({
  ovcActivePresentationFile: null,
  ovcActivePresentationFileId: null,
  ovcActivePresentationFilePath: null,
  ovcActivePresentationProjectPath: null,
  ovcIsDeckComing: false,
  ovcCurrentPresentationSlides: [],
  ovcPresentationFormats: [],
  ovcActiveFormatId: 'hd',
  ovcAppliedTranspose: 0,
  ovcActiveSlideId: null,
  ovcActiveStepIndex: null,
  ovcSelectedItemId: null,
  ovcActiveItemId: null,
  ovcLiveSlide: null,
  ovcLiveBackground: null,
  ovcActiveOverlayIds: [],
  ovcOverlayLeaving: {},
  ovcReactionLeaveStartAtHostMs: null,
  ovcActiveLayersAction: null,
  ovcFeedRenderStates: {},
  ovcRenderFormatSources: {},
  ovcRenderTemplateInfo: {},
  ovcNextTemplateInfo: {},
  ovcBusSceneMeta: {},
  ovcAutoAdvanceNextAt: null,
  ctrlActiveRenderState: emptyRenderState,
})

const usualTransitions = {
  slide: { type: 'dissolve', durationMs: 500 },
  background: { type: 'dissolve', durationMs: 500 },
  overlay: { type: 'dissolve', durationMs: 300 },
}
const motionKey = (name: string) => `hesk-editor-global-motion-${name}`
function readMotion(name: string): StoredMotion | null {
  const stored = readLocal<StoredMotion>(motionKey(name))
  return typeof stored?.type === 'string' ? stored : null
}

export const createConsoleSlice: SliceCreator<ConsoleSlice> = (set) => ({
  ...initialConsoleDeck(),
  ovcWorkspace: null,
  ovcHeldDestinationIds: {},
  ovcPublicPreflight: null,
  ovcRestoredPublicDisarmed: [],
  ovcPresentationTimerLiveItemId: null,
  ovcPresentationTimerStartedAt: null,
  ovcPresentationTimerFrozen: {},
  ovcPresentationTimerTriggerOrder: [],
  screenHealthRows: [],
  ovcStagePreviewFocusToken: null,
  ctrlGlobalTransitions: {
    slide: readMotion('slide') ?? usualTransitions.slide,
    background: readMotion('background') ?? usualTransitions.background,
    overlay: readMotion('overlay') ?? usualTransitions.overlay,
  },
  ctrlGlobalTextBuild: readMotion('text'),
  ctrlSetGlobalTransition(band, transition) {
    writeLocal(motionKey(band), transition ?? null)
    set((state) => ({
      ctrlGlobalTransitions: { ...state.ctrlGlobalTransitions, [band]: transition ?? usualTransitions[band] },
    }))
  },
  ctrlSetGlobalTextBuild(build) {
    writeLocal(motionKey('text'), build ?? null)
    set({ ctrlGlobalTextBuild: build ?? null })
  },
})
