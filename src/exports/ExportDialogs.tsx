import { lazy, Suspense } from 'react'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { useTakeawayDialog } from './takeaway/useTakeawayDialog.ts'

const QuickExport = lazy(async () => ({ default: (await import('./dialogs/QuickExport.tsx')).QuickExport }))
const ExportModal = lazy(async () => ({ default: (await import('./dialogs/ExportModal.tsx')).ExportModal }))
const MultiFormatExportModal = lazy(async () => ({
  default: (await import('./dialogs/MultiFormatExportModal.tsx')).MultiFormatExportModal,
}))
const ExportVideoDialog = lazy(async () => ({
  default: (await import('./dialogs/ExportVideoDialog.tsx')).ExportVideoDialog,
}))
const TakeawayDialog = lazy(async () => ({ default: (await import('./takeaway/TakeawayDialog.tsx')).TakeawayDialog }))

/** Whichever of the export dialogs is open. They load when they are first asked for. */
export function ExportDialogs() {
  const isQuickOpen = useEditorStore((state) => state.quickExportDialogOpen)
  const isOpen = useEditorStore((state) => state.exportModalOpen)
  const isPackOpen = useEditorStore((state) => state.multiFormatExportModalOpen)
  const isVideoOpen = useEditorStore((state) => state.editExportDialogOpen)
  const takeaway = useTakeawayDialog()
  const { getState } = useEditorStore
  return (
    <Suspense fallback={null}>
      {isQuickOpen && <QuickExport onClose={() => getState().closeQuickExportDialog()} />}
      {isOpen && <ExportModal onClose={() => getState().closeExportModal()} />}
      {isPackOpen && <MultiFormatExportModal onClose={() => getState().closeMultiFormatExportModal()} />}
      {isVideoOpen && <ExportVideoDialog onClose={() => getState().edCloseExport()} />}
      {takeaway.wasOpened && (
        <TakeawayDialog open={takeaway.isOpen} onClose={() => useTakeawayDialog.setState({ isOpen: false })} />
      )}
    </Suspense>
  )
}
