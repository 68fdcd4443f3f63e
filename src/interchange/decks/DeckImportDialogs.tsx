import { lazy, Suspense } from 'react'
import type { ProPresenterImportResult } from '../../services/proPresenter/reading/ProPresenterImporter.ts'
import type { SlideImportResult } from '../powerPoint/parsePptx.ts'
import { requestDeckImport, useImportRequest } from './importRequest.ts'
import { useDroppedDecks } from './useDroppedDecks.ts'

const ProPresenterDialog = lazy(async () => ({
  default: (await import('../proPresenter/dialogs/ProPresenterImportDialog.tsx')).ProPresenterImportDialog,
}))
const PowerPointDialog = lazy(async () => ({
  default: (await import('../powerPoint/PptxImportDialog.tsx')).PptxImportDialog,
}))

const landProPresenter = async (result: ProPresenterImportResult) =>
  (await import('../proPresenter/openForEditing.ts')).handleImportProPresenter(result)
const landPowerPoint = async (result: SlideImportResult, file: File) =>
  (await import('../powerPoint/landDeck.ts')).handleImportPowerPoint(result, file.name)

export function DeckImportDialogs() {
  useDroppedDecks()
  const { kind, file } = useImportRequest()
  const shared = { initialFile: file, onClose: () => requestDeckImport(null) }
  return (
    <Suspense fallback={null}>
      {kind === 'proPresenter' && <ProPresenterDialog {...shared} onImportComplete={landProPresenter} />}
      {kind === 'powerPoint' && <PowerPointDialog {...shared} onImportComplete={landPowerPoint} />}
    </Suspense>
  )
}
