import { isSongPresentation } from '../../content/songs/songSlides.ts'
import { toastService } from '../../services/app/toastService.ts'
import type { EditorDocument, StoreFile } from '../../model/records.ts'
import type { EditorState } from '../editorStore/state.ts'
import { slidesOfFile } from '../saving/fileContent.ts'
import { isFileContentConfirmed } from '../saving/loadedFiles.ts'
import { clearCanvas, leaveOpenSlide } from '../saving/openFileView.ts'
import { saveState } from '../saving/saveState.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { documentKeyOf, findDocument, presentationFileForDocument } from './documentSlides.ts'

const { getState: get, setState: set } = useEditorStore
const fileOf = (state: EditorState, fileId: string | null) => state.files.find(({ id }) => id === fileId)

/** The key of the document whose presentation the file is. */
export const ownerKeyOf = (state: EditorState, fileId: string | null): string | undefined =>
  Object.keys(state.handoffFileIdByDocumentId).find((key) => state.handoffFileIdByDocumentId[key]!.currentId === fileId)

export const isSongFile = (state: EditorState, file: StoreFile): boolean =>
  file.fileType === 'presentation' && !ownerKeyOf(state, file.id) && isSongPresentation(slidesOfFile(state, file.id))

/** Without reading it again: its words are in the store, and newer there than on the disk. */
function showOwnFile(fileId: string | null): void {
  if (get().activeFileId === fileId) return
  leaveOpenSlide(get)
  saveState.withoutMarks(() => clearCanvas(set, get, { activeFileId: fileId }))
}

/** The file with the document's slides becomes the active one, so that Create and Present show them. */
export async function setActiveDocument(documentId: string): Promise<void> {
  const own = fileOf(get(), documentId)
  const withSlides = own?.fileType === 'presentation' ? own.id : presentationFileForDocument(get(), documentId)
  set({ activeDocumentId: documentId })
  if (get().editorMode !== 'document') get().setEditorMode('document')
  if (!withSlides) return showOwnFile(own?.id ?? null)
  // One without slides would be read again, over those that are just being made.
  if (get().activeFileId !== withSlides || !isFileContentConfirmed(withSlides))
    await get().setActiveFile(withSlides, { keepEditorMode: true })
}

/** A record that no file is written from: a song's, whose words are its slides, or a linked document's. */
export function holdDocument(document: EditorDocument): void {
  saveState.withoutMarks(() =>
    set({ documents: [...get().documents.filter(({ id }) => id !== document.id), document] }),
  )
}
export const patchHeldDocument = (documentId: string, patch: Partial<EditorDocument>): void =>
  saveState.withoutMarks(() => get().updateDocumentMetadata(documentId, patch))

function openSongDocument({ id, name }: StoreFile): void {
  const now = Date.now()
  holdDocument({ id, name, type: 'song', content: { type: 'doc', content: [] }, createdAt: now, updatedAt: now })
}

/** Shows the document that goes with the active file: itself, its song, or the one that it was made from. */
export async function followActiveFile(): Promise<void> {
  const state = get()
  const file = fileOf(state, state.activeFileId)
  if (file && !findDocument(state, file.id) && isSongFile(state, file)) openSongDocument(file)
  if (file && findDocument(get(), file.id)) return setActiveDocument(file.id)
  // It is still being read.
  if (file?.fileType === 'document') return
  const key = ownerKeyOf(state, state.activeFileId)
  const owner = state.documents.find((document) => documentKeyOf(document) === key)
  if (owner) return setActiveDocument(owner.id)
  if (key && fileOf(state, key)) return get().setActiveFile(key)
  // It may turn out to be a song, when it is read or its words are made.
  const isEmpty = file && slidesOfFile(state, file.id).every(({ layers }) => !layers.length)
  const active = findDocument(state, state.activeDocumentId)
  // A document without slides leaves another presentation open, which may then take them.
  const hasSlides = active && (active.type === 'song' || presentationFileForDocument(state, active.id))
  if (active && hasSlides && !isEmpty) await setActiveDocument(active.id)
}

/** False when its words could not be saved; then it stays. */
export async function closeDocument(documentId: string): Promise<boolean> {
  await get().flushAutoSaveNow()
  const state = get()
  const document = findDocument(state, documentId)
  if (!document) return true
  const own = fileOf(state, documentId)
  if (own?.fileType === 'document' ? saveState.isDirty(own.id) : !own && !document.linkId) {
    toastService.error(`"${document.name}" stays open: its latest changes are not saved yet.`)
    return false
  }
  const others = state.documents.filter((one) => one !== document)
  const next = others[Math.min(state.documents.indexOf(document), others.length - 1)]
  const isActive = state.activeDocumentId === documentId
  // Else the document would open again with its file.
  if (isActive) showOwnFile(null)
  saveState.withoutMarks(() => set({ documents: others, ...(isActive && { activeDocumentId: null }) }))
  if (isActive && next) await setActiveDocument(next.id)
  return true
}

/** A document file of the open project; one that is open already isn't read again. */
export const openDocumentFile = (fileId: string): Promise<void> =>
  findDocument(get(), fileId) ? setActiveDocument(fileId) : get().setActiveFile(fileId)
