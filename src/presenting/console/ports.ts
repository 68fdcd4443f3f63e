import type { LiveSlide, OutputDestination, StoredMotion } from '../../hooks/editorStore/consoleRecords.ts'
import type { SlideRenderState } from '../../layers/renderState.ts'
import type { HeskFile, HeskSlide, TextBuildSpec } from '../../model/records.ts'
import type { TimelineNote } from '../../motion/timeline/recorder.ts'

export interface RelayedCommand {
  id: string
  args?: Record<string, unknown>
}
export interface OverlayEntry {
  slide: HeskSlide
  source: 'deck' | 'theme' | 'added'
  projectPath: string | null
  /** For one that is edited in a place of its own. */
  edit?: () => unknown
}
export type OverlayNote =
  | { action: 'show' | 'hide'; slideId: string; leaveMs?: number; transition?: StoredMotion }
  | { action: 'clear' }
type Told = Promise<unknown> | void

/**
 * What the console wants from parts that join it. Until then every gate is open, commands are not
 * relayed and notes are ignored.
 */
export const consolePorts = {
  outputs: {
    /** The audience's kinds, once they can be started; menus offer only those. */
    kinds: [] as OutputDestination['kind'][],
    isAudioFlowing: (_destinationId: string): boolean => false,
  },
  /** True when another machine drives the show and took the command. */
  relay: (_command: RelayedCommand): boolean => false,
  runsheet: {
    /** True when another item than the one on air was selected, and "Next" went there. */
    promoteSelected: (): boolean => false,
    /** True when the row on air plays in another program, which took "Previous". */
    stepBack: (): boolean => false,
    /** By the name that other programs have for the layer. */
    noteClear: (_layer: string): void => {},
  },
  gates: {
    mayActivate: (_slide: HeskSlide): boolean | Promise<boolean> => true,
    mayClear: (): boolean | Promise<boolean> => true,
  },
  timeline: {
    noteActivation: (_note: TimelineNote & { itemId: string | null }): void => {},
    noteBuildStep: (_note: TimelineNote): void => {},
    noteClear: (_kind: 'slide' | 'all'): void => {},
    noteClearCommand: (_kind: 'slide' | 'background' | 'overlays' | 'audio' | 'all'): void => {},
    isPlaying: (): boolean => false,
  },
  showControl: {
    /** Those of themes, of the overlay library and of buttons. */
    listOverlays: (): OverlayEntry[] => [],
    /** True when this window is a remote control in somebody's session, and the press went there. */
    submitToHost: (_type: string, _payload: object): boolean => false,
    isHotkey: (_key: string): boolean => false,
    /** An overlay that a button pours keeps its text animation on that button. */
    keepOverlayBuild: (_slideId: string, _build: TextBuildSpec | undefined): Told => {},
  },
  /** The audience service. It is told after the room's own screens, and nothing here waits for it. */
  audience: {
    isLive: (): boolean => false,
    /** This machine watches a show that another one runs: nothing moves on here by itself. */
    isViewer: (): boolean => false,
    /** Starts a session, or takes a prepared one live. */
    goLive: (): Promise<void> => Promise.resolve(),
    /** Reads the account's paired screens into the store. */
    refreshScreens: (): Told => {},
    /** Asks what a paired screen shall play by itself. */
    sendContent: (_screen: OutputDestination): Told => {},
    /** The join code, the audience's question and their like. */
    listOverlays: (): OverlayEntry[] => [],
    /** While it is there, the room's screens show it in place of the slide. */
    joinCode: (): { dataUrl: string; shortCode: string } | null => null,
    hideJoinCode: (): Told => {},
    /** Something else is on air: paired screens may need their own picture of it. */
    pictureChanged: (): Told => {},
    sessionLabel: (): string | null => null,
    /** By how much the room's screens wait for the phones; null while nothing is broadcast. */
    showAtLeadMs: (): number | null => null,
    /** Whether the phones hold a slide that timed playback is about to show. */
    isRoomReadyFor: (_slideId: string): Promise<boolean> => Promise.resolve(true),
    receivers: (): { phone: number; tv: number; themeId: string | null } => ({ phone: 0, tv: 0, themeId: null }),
    /** Answers options that the destination keeps while it is on. */
    arm: (_destination: OutputDestination): Promise<Record<string, unknown> | void> =>
      Promise.reject(new Error('No live Orvane session — start one first')),
    disarm: (_destination: OutputDestination): Told => {},
    /** What a running game or question makes of a slide's picture. */
    dressState: (state: SlideRenderState, _of: { slide: HeskSlide; file: HeskFile; formatId: string }) => state,
    /** True when a question on air took "Next" for its next phase. */
    stepQuestion: (_live: LiveSlide): boolean => false,
    advance: (_live: LiveSlide, _how: { cueAt?: number; transition?: StoredMotion }): Told => {},
    overlay: (_note: OverlayNote): Told => {},
    clear: (_kind: 'slide' | 'background' | 'all'): Told => {},
    backgroundPlayback: (): Told => {},
    contentChanged: (): Told => {},
  },
}

/** Whatever goes wrong there, the room has its picture. */
export function tellAudience(tell: (audience: typeof consolePorts.audience) => Told): void {
  const failed = (error: unknown) => console.warn('[ovc] The audience service was not told:', error)
  try {
    void tell(consolePorts.audience)?.catch(failed)
  } catch (error) {
    failed(error)
  }
}
