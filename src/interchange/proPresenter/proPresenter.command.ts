import { command } from '../../ui/commands/command.ts'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import { requestDeckImport } from '../decks/importRequest.ts'

const hasSlide = ({ activeSlideId }: EditorState) => activeSlideId !== null
const hasSongDocument = ({ documents, activeDocumentId }: EditorState) =>
  documents.some(({ id, chordProContent }) => id === activeDocumentId && chordProContent)

export default [
  command({ id: 'import-propresenter', run: () => requestDeckImport('proPresenter') }),
  command({
    id: 'export-propresenter',
    when: hasSlide,
    run: ({ getState }) => getState().openProPresenterExportModal(),
  }),
  command({
    id: 'save-to-propresenter-library',
    when: (state) => hasSlide(state) || hasSongDocument(state),
    run: ({ getState }) => getState().openSaveToProPresenterDialog(),
  }),
  command({ id: 'browse-propresenter-library', run: ({ getState }) => getState().openPPLibraryBrowser() }),
  command({
    id: 'browse-propresenter-themes',
    title: 'Browse ProPresenter Themes...',
    menuAfter: 'browse-propresenter-library',
    run: ({ getState }) => getState().openPPThemeBrowser(),
  }),
]
