import type { DocumentEdits } from '../../services/collabDocument/documentEdits.ts'
import { getVariantKey, type VariantAddress } from '../../model/variantKeys.ts'
import type { EditorState, EditorStore } from '../editorStore/state.ts'

type ActiveAddress = Pick<
  EditorState,
  'activeSlideId' | 'activeLanguageCode' | 'activeFormatId' | 'activeSnapshotId_v2'
>
/** The undo history of the projected document; it records only local edits. */
export interface DocumentHistory {
  /** The number of steps that `undo` can take back. */
  readonly undoDepth: number
  /** True when something changed. The restored layers are sound when it returns. */
  undo(): boolean
  redo(): boolean
  markBoundary(): void
  /** While held, everything joins one step. */
  holdStep(hold: boolean): void
}
export interface ProjectedDocument {
  fileId: string
  cdoc: DocumentEdits
  history?: DocumentHistory
}
export interface CollabWriteTarget {
  cdoc: DocumentEdits
  addr: VariantAddress
}

let editorStore: EditorStore | null = null
/** The document whose changes come back into the store's `layers`; at most one, that of the active file. */
let projected: ProjectedDocument | null = null
let projectionTarget: VariantAddress | null = null

export function registerEditorStore(store: EditorStore): void {
  editorStore = store
}
export const isEditorStoreRegistered = (): boolean => editorStore !== null

export function getEditorStore(): EditorStore {
  if (!editorStore) {
    throw new Error(
      '[collabDocument/editorStoreBridge] used before registerEditorStore() ran — src/hooks/useEditorStore must import this module and call it immediately after create().',
    )
  }
  return editorStore
}

export function getActiveVariantAddress(state: ActiveAddress = getEditorStore().getState()): VariantAddress | null {
  if (!state.activeSlideId) return null
  const { activeLanguageCode, activeFormatId, activeSnapshotId_v2 } = state
  return {
    slideId: state.activeSlideId,
    variantKey: getVariantKey(activeLanguageCode, activeFormatId, activeSnapshotId_v2),
  }
}

/** Set while the working layers belong to another place than the active address names. */
export const getProjectionTargetAddress = (): VariantAddress | null => projectionTarget
export function setProjectionTargetAddress(address: VariantAddress | null): void {
  projectionTarget = address
}

/** Called by the projection when it starts and stops feeding the store. */
export function setProjectedDocument(document: ProjectedDocument | null): void {
  projected = document
}
export const getProjectedDocument = () => projected

/** Null unless a write into the document comes back as store layers: otherwise the edit would vanish from the screen. */
export function getCollabWriteTarget(state: EditorState): CollabWriteTarget | null {
  const addr = getActiveVariantAddress(state)
  if (!projected || !addr || state.activeFileId !== projected.fileId) return null
  const slide = state.slides.find((candidate) => candidate.id === addr.slideId)
  if (slide?.fileId && slide.fileId !== projected.fileId) return null
  return projected.cdoc.hasVariant(addr) ? { cdoc: projected.cdoc, addr } : null
}
