import type { OutputDestination } from '../../hooks/editorStore/consoleRecords.ts'
import type { HeskSlide } from '../../services/projectFolder/model/records.ts'

export interface PostOptions {
  /** Host milliseconds: when the operator cued it, and when outputs are to show it. */
  cueAt?: number
  applyAt?: number
  busId?: string | null
  /** Only this one, held or not. */
  destinationId?: string
}
export interface RelayedCommand {
  name: string
  [argument: string]: unknown
}

/**
 * What the console wants from parts that join it. Until then every gate is open, commands are not
 * relayed and notes are ignored.
 */
export const consolePorts = {
  destinations: {
    /** Which armed destinations a bus drives; without a bus, the program's. */
    servedByBus: (destinations: OutputDestination[], _busId: string | null): OutputDestination[] => destinations,
  },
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
    noteActivation: (_note: { origin: string; at: number; fileId: string | null; slideId: string }): void => {},
    noteClear: (_kind: 'slide' | 'all'): void => {},
  },
  /** The audience service. It is told after the room's own screens, and nothing here waits for it. */
  audience: {
    advance: (_slide: HeskSlide, _options: PostOptions): Promise<unknown> | void => {},
    clear: (_kind: 'slide' | 'background' | 'all'): Promise<unknown> | void => {},
    contentChanged: (): Promise<unknown> | void => {},
  },
}
