import { command } from '../ui/commands/command.ts'
import type { EditorState } from '../hooks/editorStore/state.ts'
import { useTakeawayDialog } from './takeaway/useTakeawayDialog.ts'

const hasFile = ({ activeFileId }: EditorState) => activeFileId !== null
const hasSlide = ({ activeSlideId }: EditorState) => activeSlideId !== null

export default [
  command({
    id: 'quick-export-image',
    when: hasSlide,
    run: ({ getState }) => getState().openQuickExportDialog(),
  }),
  command({ id: 'export-pdf', when: hasFile, run: ({ getState }) => getState().openExportModal('pdf') }),
  command({ id: 'export-images', when: hasFile, run: ({ getState }) => getState().openExportModal('images') }),
  command({ id: 'export-video', when: hasSlide, run: ({ getState }) => getState().edOpenExport() }),
  command({
    id: 'export-image-package',
    title: 'Export Image Package...',
    menuAfter: 'export-images',
    when: hasSlide,
    run: ({ getState }) => getState().openMultiFormatExportModal(),
  }),
  command({
    id: 'share-takeaway',
    when: hasFile,
    run: () => useTakeawayDialog.setState({ isOpen: true, wasOpened: true }),
  }),
  command({ id: 'export', when: hasFile, run: ({ getState }) => getState().openExportModal() }),
]
