import { lazy, Suspense } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { useFileNameConflict } from './fileNameConflict.ts'

const SavePresentationDialog = lazy(async () => ({
  default: (await import('./SavePresentationDialog.tsx')).SavePresentationDialog,
}))
const FileNameConflictDialog = lazy(async () => ({
  default: (await import('./FileNameConflictDialog.tsx')).FileNameConflictDialog,
}))

export function DraftDialogs() {
  const isSaving = useEditorStore((state) => state.savePresentationDialogOpen)
  const isAsking = useFileNameConflict((state) => state.pending !== null)
  return (
    <Suspense fallback={null}>
      {isSaving && <SavePresentationDialog />}
      {isAsking && <FileNameConflictDialog />}
    </Suspense>
  )
}
