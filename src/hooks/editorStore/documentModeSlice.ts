import type { HandoffMap } from '../../model/handoffMap.ts'
import type { EditorDocument } from '../../model/records.ts'
import { patchFile } from '../saving/fileActions.ts'
import type { SliceCreator } from './state.ts'

/** Rich-text documents, and the presentations that their highlights make. */
export interface DocumentModeSlice {
  handoffFileIdByDocumentId: HandoffMap
  updateDocumentMetadata(documentId: string, patch: Partial<EditorDocument>): void
  /** Of the active document when none is named. Makes it once; null without a document. */
  ensurePresentationForDocument(documentId?: string): Promise<string | null>
  addNewPresentationCopyForDocument(documentId?: string): Promise<string | null>
  keepPresentationFile(fileId: string): void
  /** Deletes the active document's presentation; the one before it takes its place. */
  resetPresentationFromDocument(): Promise<void>
}

const handoff = () => import('../documents/handoff.ts')

export const createDocumentModeSlice: SliceCreator<DocumentModeSlice> = (set, get) => ({
  handoffFileIdByDocumentId: {},
  updateDocumentMetadata(documentId, patch) {
    const change = (one: EditorDocument) => (one.id === documentId ? { ...one, ...patch, id: documentId } : one)
    if (get().documents.some(({ id }) => id === documentId)) set({ documents: get().documents.map(change) })
  },
  ensurePresentationForDocument: async (documentId) => (await handoff()).ensurePresentationForDocument(documentId),
  addNewPresentationCopyForDocument: async (documentId) => (await handoff()).addNewPresentationCopy(documentId),
  keepPresentationFile(fileId) {
    if (get().files.some(({ id, autoCreated }) => id === fileId && autoCreated))
      patchFile({ set, get }, fileId, { autoCreated: undefined })
  },
  resetPresentationFromDocument: async () => (await handoff()).resetPresentationFromDocument(),
})
