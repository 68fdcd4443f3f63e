import { lazy, Suspense } from 'react'
import { ImportProgressOverlay } from './ImportProgressOverlay.tsx'
import { deckName, requestDeckImport, useImportRequest } from './importRequest.ts'
import type { SlideImportResult } from './slideImport.ts'
import { useDroppedDecks } from './useDroppedDecks.ts'

const ProPresenterDialog = lazy(async () => ({
  default: (await import('../proPresenter/dialogs/ProPresenterImportDialog.tsx')).ProPresenterImportDialog,
}))
const PowerPointDialog = lazy(async () => ({
  default: (await import('../powerPoint/PptxImportDialog.tsx')).PptxImportDialog,
}))
const GoogleSlidesPicker = lazy(async () => ({
  default: (await import('../googleSlides/GoogleSlidesPicker.tsx')).GoogleSlidesPicker,
}))

async function handleImportProPresenter(result: SlideImportResult, file: File): Promise<void> {
  const { asEditorSlides } = await import('../proPresenter/editorSlides.ts')
  const { landDeck } = await import('./landDeck.ts')
  void landDeck('ProPresenter', deckName(file), async () => ({
    ...result,
    slides: await asEditorSlides(result.slides),
  }))
}
async function handleImportPowerPoint(result: SlideImportResult, file: File): Promise<void> {
  void (await import('./landDeck.ts')).landDeck('PowerPoint', deckName(file), () => result)
}

export function DeckImportDialogs() {
  useDroppedDecks()
  const { kind, file } = useImportRequest()
  const onClose = () => requestDeckImport(null)
  const shared = { initialFile: file, onClose }
  return (
    <>
      <Suspense fallback={null}>
        {kind === 'proPresenter' && <ProPresenterDialog {...shared} onImportComplete={handleImportProPresenter} />}
        {kind === 'powerPoint' && <PowerPointDialog {...shared} onImportComplete={handleImportPowerPoint} />}
        {kind === 'googleSlides' && <GoogleSlidesPicker onClose={onClose} />}
      </Suspense>
      <ImportProgressOverlay />
    </>
  )
}
