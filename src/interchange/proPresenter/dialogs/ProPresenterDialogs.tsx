import { lazy, Suspense } from 'react'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'

const ExportDialog = lazy(async () => ({
  default: (await import('./ProPresenterExportDialog.tsx')).ProPresenterExportDialog,
}))
const SaveDialog = lazy(async () => ({ default: (await import('./SaveToLibraryDialog.tsx')).SaveToLibraryDialog }))
const Browser = lazy(async () => ({ default: (await import('./LibraryBrowser.tsx')).LibraryBrowser }))
const ThemesDialog = lazy(async () => ({
  default: (await import('./ProPresenterThemesDialog.tsx')).ProPresenterThemesDialog,
}))

/** Whichever of them is open. They load when they are first asked for. */
export function ProPresenterDialogs() {
  const isExportOpen = useEditorStore((state) => state.proPresenterExportModalOpen)
  const isSaveOpen = useEditorStore((state) => state.ppSaveDialogOpen)
  const isBrowserOpen = useEditorStore((state) => state.ppLibraryBrowserOpen)
  const areThemesOpen = useEditorStore((state) => state.ppThemeBrowserOpen)
  return (
    <>
      <Suspense fallback={null}>
        {isExportOpen && <ExportDialog />}
        {isSaveOpen && <SaveDialog />}
        {isBrowserOpen && <Browser />}
      </Suspense>
      <Suspense fallback={null}>{areThemesOpen && <ThemesDialog />}</Suspense>
    </>
  )
}
