import type { EditorGet, EditorState } from '../../../hooks/editorStore/state.ts'

/** What the frame reads and calls of slices that other areas bring; each is missing until its area is there. */
export interface LaterState {
  getModifiedManifest?(): object | null
  manifest?: { document?: { name?: string } } | null
}
export const laterState = (get: EditorGet): EditorState & LaterState => get() as EditorState & LaterState
