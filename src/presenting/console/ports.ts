import type { LiveSlide, OutputDestination, StoredMotion } from '../../hooks/editorStore/consoleRecords.ts'
import type { SlideRenderState } from '../../layers/renderState.ts'
import type { HeskFile, HeskSlide } from '../../services/projectFolder/model/records.ts'

export interface RelayedCommand {
  name: string
  [argument: string]: unknown
}
/** Something that runs when its slide goes on air. */
export interface ProviderBinding {
  providerId: string
  actionId: string
  options: Record<string, unknown>
}
export interface ActionKind extends Pick<ProviderBinding, 'providerId' | 'actionId'> {
  providerLabel: string
  name: string
  /** One without choices is a number. */
  options: { id: string; label: string; choices?: { value: string; label: string }[]; initial?: number }[]
}
export interface OverlayEntry {
  slide: HeskSlide
  source: 'deck' | 'theme' | 'added'
  projectPath: string | null
}
export type OverlayNote =
  | { action: 'show' | 'hide'; slideId: string; leaveMs?: number; transition?: StoredMotion }
  | { action: 'clear' }
interface TimelineNote {
  origin: string
  at: number
  fileId: string | null
  slideId: string
  buildStep?: number
}
type Told = Promise<unknown> | void

/** The program's sound, channel by channel. */
export interface ProgramMix {
  /** Minus infinity for silence. */
  mixChannelPeaksDbfs(): number[]
  mixChannelMuted(channel: number): boolean
  setMixChannelMuted(channel: number, isMuted: boolean): void
}

/**
 * What the console wants from parts that join it. Until then every gate is open, commands are not
 * relayed and notes are ignored.
 */
export const consolePorts = {
  outputs: {
    /** The kinds beside windows and displays that can be started on this machine; menus offer only those. */
    kinds: [] as OutputDestination['kind'][],
    isAudioFlowing: (_destinationId: string): boolean => false,
    /** So that clocks and timers run only while an output shows one. */
    reportDemand: (_destinationId: string, _state: SlideRenderState): void => {},
  },
  /** Without it the program has no meters. */
  programMix: null as ProgramMix | null,
  /** True when another machine drives the show and took the command. */
  relay: (_command: RelayedCommand): boolean => false,
  runsheet: {
    /** True when another item than the one on air was selected, and "Next" went there. */
    promoteSelected: (): boolean => false,
  },
  gates: {
    mayActivate: (_slide: HeskSlide): boolean | Promise<boolean> => true,
    mayClear: (): boolean | Promise<boolean> => true,
  },
  timeline: {
    noteActivation: (_note: TimelineNote & { itemId: string | null }): void => {},
    noteBuildStep: (_note: TimelineNote): void => {},
    noteClear: (_kind: 'slide' | 'all'): void => {},
    isPlaying: (): boolean => false,
  },
  showControl: {
    listActions: (): ActionKind[] => [],
    /** An action of a slide that is not the console's own. */
    runAction: (_action: ProviderBinding): Told => {},
    /** Those of themes, of the overlay library and of buttons. */
    listOverlays: (): OverlayEntry[] => [],
    /** True when this window is a remote control in somebody's session, and the press went there. */
    submitToHost: (_type: string, _payload: object): boolean => false,
    isHotkey: (_key: string): boolean => false,
  },
  /** The audience service. It is told after the room's own screens, and nothing here waits for it. */
  audience: {
    isLive: (): boolean => false,
    sessionLabel: (): string | null => null,
    /** By how much the room's screens wait for the phones; null while nothing is broadcast. */
    showAtLeadMs: (): number | null => null,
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
