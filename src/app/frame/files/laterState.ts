import type { EditorGet, EditorState } from '../../../hooks/editorStore/state.ts'

/** What the frame reads and calls of slices that other areas bring; each is missing until its area is there. */
export interface LaterState {
  updateDocumentMetadata?(documentId: string, patch: { name: string }): void
  /** An imported ProPresenter presentation that Save writes back. */
  ppImportedUUID?: string | null
  ppImportedPath?: string | null
  ppImportedName?: string | null
  ppImportedFileId?: string | null
  getModifiedManifest?(): object | null
  manifest?: { document?: { name?: string } } | null
}
export const laterState = (get: EditorGet): EditorState & LaterState => get() as EditorState & LaterState
