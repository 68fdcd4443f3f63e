import { isInOpenProject } from '../../hooks/deck/openProjectFiles.ts'
import type { EditorGet, EditorState } from '../../hooks/editorStore/state.ts'

type TitleState = Pick<
  EditorState,
  'editorMode' | 'files' | 'activeFileId' | 'currentProjectName' | 'documents' | 'activeDocumentId'
> &
  Partial<
    Pick<EditorState, 'ovcActivePresentationFile' | 'ovcActivePresentationFileId' | 'ovcActivePresentationFilePath'>
  >

const activeDocument = ({ documents, activeDocumentId }: TitleState) =>
  documents.find(({ id }) => id === activeDocumentId) ?? documents[0]
const activeFile = ({ files, activeFileId }: TitleState) => files.find(({ id }) => id === activeFileId)

/** What is being edited: `isNamed` when its name can be changed in the title. */
export function titleOf(state: TitleState): { title: string; isNamed: boolean } {
  const shown = state.editorMode === 'control' ? state.ovcActivePresentationFile : null
  const isEdited =
    state.ovcActivePresentationFileId === state.activeFileId && isInOpenProject(state.ovcActivePresentationFilePath)
  if (shown && !isEdited) return { title: shown.name, isNamed: false }
  const edited = state.editorMode === 'document' ? activeDocument(state) : activeFile(state)
  if (edited) return { title: edited.name || 'Untitled', isNamed: true }
  return { title: state.currentProjectName || 'Hesk Editor', isNamed: false }
}

export function handleTitleRename(get: EditorGet, typed: string): void {
  const state = get()
  const name = typed.trim()
  if (!name || name === titleOf(state).title) return
  const document = state.editorMode === 'document' ? activeDocument(state) : undefined
  if (document) state.updateDocumentMetadata(document.id, { name })
  const fileId = state.editorMode === 'document' ? document?.id : state.activeFileId
  if (fileId && state.files.some(({ id }) => id === fileId)) state.renameFile(fileId, name)
}
