import type { Layer, TextRecord } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import type { DocumentEdits } from '../../services/collabDocument/documentEdits.ts'
import type { StoreSlide } from '../../services/projectFolder/model/records.ts'
import type { VariantKey } from '../../services/projectFolder/model/variantKeys.ts'
import { getProjectedDocument } from '../collabDocument/editorStoreBridge.ts'
import type { EditorGet, EditorState } from './state.ts'

export interface LayerEdit {
  layerId: string
  changes: Partial<Layer>
}
export interface ThumbnailJob {
  slideId: string
  variantKey: VariantKey
  layers: readonly Layer[]
  canvasSize: Size
  backgroundColor?: string
}

/**
 * What the store wants from areas that join it later. An owner replaces its functions once, when the window starts;
 * until then each answers honestly that there is nothing.
 */
export const editorPorts = {
  documents: {
    /** The replicated copy of an open file, also while live collaboration is switched off. */
    get: (fileId: string): DocumentEdits | null => {
      const projected = getProjectedDocument()
      return projected?.fileId === fileId ? projected.cdoc : null
    },
    /** Brings the layers of the address that is active now from the projected document into the store. */
    rebindProjection: (): void => {},
  },
  content: {
    /** Asked once for each edit, before it is written: it may record or detach a projected style. False refuses. */
    guardEdits: (_get: EditorGet, _edits: LayerEdit[]): boolean => true,
    inferLayerRole: (_layer: Layer, _canvas: Size): { role?: string; confidence: number } | null => null,
    relayoutComponentGroup: (
      group: Layer,
      children: Layer[],
      _box: { x?: number; y?: number; width: number; height: number },
      _options: { canvas: Size; layoutId?: string; formatId?: string },
    ): { group: Layer; children: Layer[] } => ({ group, children }),
    /** The box that a component's layout takes on a canvas; null for an unknown layout. */
    componentLayoutRect: (
      _layoutId: string,
      _canvas: Size,
    ): { x: number; y: number; width: number; height: number } | null => null,
    /** A text flow as the box that its role gets in the slide's content source; null when it has no layers. */
    normalizeTextFlow: (
      _slide: StoreSlide,
      _flow: { role: string },
    ): ({ role: string } & Record<string, unknown>) | null => null,
    /** A slide's style overrides as read back from restored layers; null when nothing changed. */
    refreshStyleOverrides: (
      _slide: StoreSlide,
      _layers: readonly Layer[],
      _variantKey: VariantKey,
      _state: EditorState,
    ): StoreSlide['styleOverrides'] | null => null,
  },
  text: {
    computeTextAutoSize: (_layer: Layer): { width?: number; height?: number } | null => null,
    computeFittedFontSize: (_layer: Layer): TextRecord | null => null,
    /** The smallest box around the letters, from the layer's corner. */
    inkBounds: (_layer: Layer): { x: number; y: number; width: number; height: number } | null => null,
  },
  pictures: {
    /** Resolves to a picture's address; rejects with "Cancelled" when a newer job replaced it. */
    queueThumbnail: (_job: ThumbnailJob): Promise<string | null> => Promise.resolve(null),
    regenerateVariantThumbnail: (_slideId: string, _variantKey?: VariantKey): Promise<unknown> => Promise.resolve(),
    enqueueActiveFilePreviews: (_state: EditorState): Promise<unknown> | void => {},
  },
  media: {
    isProjectOpen: (): boolean => false,
    /** True for a temporary address whose stored file the project already knows. */
    isMapped: (_source: string): boolean => false,
    /** Stores a file among the open project's media and answers its path, "assets/…". */
    importFile: (_file: File): Promise<string> => Promise.reject(new Error('No project is open.')),
    /** From now on, saving writes the stored path in place of the temporary address. */
    registerMapping: (_storedPath: string, _source: string): void => {},
  },
  engines: {
    /** Frees the window's engines; true while another screen still holds one. */
    release: (): Promise<boolean> | boolean => false,
    clearImageCaches: (): Promise<void> | void => {},
  },
  /** The document editor's own history takes the press first while that mode is open. */
  documentEditor: { undo: (): boolean => false, redo: (): boolean => false },
}
export type EditorPorts = typeof editorPorts

/** Actions of slices that may not be there; each is skipped when it is absent. */
interface LaterActions {
  fitToScreen?(): void
  /** Keeps words that were typed into a placeholder, before a step is recorded. */
  commitHarvestLiterals?(): void
}
export const laterActions = (get: EditorGet): LaterActions => get() as LaterActions
