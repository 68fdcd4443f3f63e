import { command } from '../ui/commands/command.ts'
import { findDocument } from '../hooks/documents/documentSlides.ts'
import type { EditorState } from '../hooks/editorStore/state.ts'
import { documentDialogs } from './documentDialogs.ts'

const showsDocument = (state: EditorState) =>
  state.editorMode === 'document' && (findDocument(state, state.activeDocumentId)?.type ?? 'song') !== 'song'

export default [
  command({
    id: 'import-document',
    title: 'Import Document...',
    menuAfter: 'import-manifest',
    run({ getState }) {
      getState().setEditorMode('document')
      documentDialogs.open({ kind: 'import' })
    },
  }),
  command({
    id: 'save-to-google-drive',
    when: showsDocument,
    run: async () => (await import('./drive/saveToDrive.ts')).beginSaveToDrive(),
  }),
  command({
    id: 'update-from-google-docs',
    when: showsDocument,
    run: async () => (await import('./drive/googleDocsUpdate.ts')).updateFromGoogleDocs({ isAsked: true }),
  }),
]
