import type { CanvasFormat } from '../../model/canvasFormats.ts'
import type { HeskFile, StoreSlide } from '../../model/records.ts'
import type { ProjectService } from '../../services/projectFolder/project/ProjectService.ts'

export interface PreviewOptions {
  availableFormats: CanvasFormat[]
  fileName: string
  fileFolder: string
  fileId: string
  presentationBackgroundEnabled?: unknown
  fileThemeId?: string
}

/**
 * What opening and saving want from areas that join them later. An owner replaces its functions once, when the window
 * starts; until then each answers honestly that there is nothing.
 */
export const savingPorts = {
  presenting: {
    /** The formats of the presentation that the presenting console has open. */
    openPresentationFormats: (): CanvasFormat[] => [],
    /** The formats that the screens are set up for, those of the file before the usual ones. */
    screenFormats: (_ofFile: readonly CanvasFormat[]): CanvasFormat[] => [],
    /** The console may be showing the file that was just saved. */
    refreshFromSavedFile: (_fileId: string, _content: HeskFile): void => {},
    /** What is on air may follow a swatch that was just saved. */
    refreshSwatches: (): void => {},
  },
  media: {
    refreshPosters: (): Promise<unknown> | void => {},
    /** Freezes what the live inputs of the open slide show now, for where they can't be shown. */
    refreshLivePosters: (): Promise<unknown> | void => {},
    generatePreviews: (_slides: StoreSlide[], _options: PreviewOptions): Promise<unknown> | void => {},
    refreshExports: (_fileId: string): Promise<unknown> | void => {},
    /** Repairs of older files, after one was opened. Answers what to change in the store. */
    healOpenedSlides: (_slides: StoreSlide[]): Promise<unknown> | void => {},
    sweepExportCaches: (_project: ProjectService | null): Promise<unknown> | void => {},
  },
  documents: {
    /** Brings what was just typed into the store, before the first wait. */
    flushEdits: (): Promise<unknown> | void => {},
  },
  /** Opens a file of the project that another window shares with this one. False when none is shared. */
  openSharedFile: (_fileId: string): Promise<boolean> => Promise.resolve(false),
}
