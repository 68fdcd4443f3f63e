import { lazy, Suspense } from 'react'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { ProPresenterImportResult } from '../../../services/proPresenter/reading/ProPresenterImporter.ts'
import { useImportRequest } from './importRequest.ts'

const ImportDialog = lazy(async () => ({
  default: (await import('./ProPresenterImportDialog.tsx')).ProPresenterImportDialog,
}))
const ExportDialog = lazy(async () => ({
  default: (await import('./ProPresenterExportDialog.tsx')).ProPresenterExportDialog,
}))
const SaveDialog = lazy(async () => ({ default: (await import('./SaveToLibraryDialog.tsx')).SaveToLibraryDialog }))
const Browser = lazy(async () => ({ default: (await import('./LibraryBrowser.tsx')).LibraryBrowser }))
const ThemesDialog = lazy(async () => ({
  default: (await import('./ProPresenterThemesDialog.tsx')).ProPresenterThemesDialog,
}))

const closeImport = () => useImportRequest.setState({ isOpen: false })
const land = async (result: ProPresenterImportResult) =>
  (await import('../openForEditing.ts')).handleImportProPresenter(result)

/** Whichever of them is open. They load when they are first asked for. */
export function ProPresenterDialogs() {
  const isImportOpen = useImportRequest((request) => request.isOpen)
  const isExportOpen = useEditorStore((state) => state.proPresenterExportModalOpen)
  const isSaveOpen = useEditorStore((state) => state.ppSaveDialogOpen)
  const isBrowserOpen = useEditorStore((state) => state.ppLibraryBrowserOpen)
  const areThemesOpen = useEditorStore((state) => state.ppThemeBrowserOpen)
  return (
    <>
      <Suspense fallback={null}>
        {isImportOpen && <ImportDialog onClose={closeImport} onImportComplete={land} />}
        {isExportOpen && <ExportDialog />}
        {isSaveOpen && <SaveDialog />}
        {isBrowserOpen && <Browser />}
      </Suspense>
      <Suspense fallback={null}>{areThemesOpen && <ThemesDialog />}</Suspense>
    </>
  )
}
