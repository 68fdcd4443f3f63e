import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { editorTuning } from './constants.ts'
import type { EditorGet, EditorState } from './state.ts'

/**
 * What the store wants from areas that join it later. An owner replaces its functions once, when the window starts;
 * until then each answers honestly that there is nothing.
 */
export const editorPorts = {
  exports: {
    /** A layer as the text of an SVG file, with what it holds and what its masks follow. */
    writeSvg: (
      _layer: Layer,
      _layers: readonly Layer[],
      _size: Size,
      _options: {
        /** For what SVG has no shapes for. */
        rasterize: (layers: readonly Layer[], size: Size) => Promise<Blob>
        resolveColor: (reference: unknown, literal: string) => string
        languageCode?: string
      },
    ): Promise<string> => Promise.reject(new Error('SVG files are not available in this version.')),
  },
  /** The document editor's own history takes the press first while that mode is open. */
  documentEditor: {
    undo: (): boolean => false,
    redo: (): boolean => false,
    canUndo: (): boolean => false,
    canRedo: (): boolean => false,
  },
}

/** The theme of the program, for files that name none. */
export const activeThemeId = (state: EditorState): string | undefined => state.activeThemeId ?? undefined

/** After the canvas took another size: once the new one is laid out. */
export function refitView(get: EditorGet): void {
  setTimeout(() => get().fitToScreen(), editorTuning.viewRefitMs)
}
