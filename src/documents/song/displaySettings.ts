import { findDocument } from '../../hooks/documents/documentSlides.ts'
import { patchHeldDocument } from '../../hooks/documents/openDocuments.ts'
import { isSongPresentationId } from '../../hooks/documents/songHolders.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { EditorDocument } from '../../model/records.ts'

export interface SongDisplaySettings {
  columns: number
  fontSize: 'small' | 'medium' | 'large'
  showChords: boolean
  showPageBreaks: boolean
  linesPerSlide: number
}
const defaults: SongDisplaySettings = {
  columns: 1,
  fontSize: 'medium',
  showChords: true,
  showPageBreaks: true,
  linesPerSlide: 2,
}

type WithSettings = { displaySettings?: Partial<SongDisplaySettings> } | undefined
export function displaySettingsOf(document: EditorDocument | undefined): SongDisplaySettings {
  const songDisplaySettings = { ...defaults, ...(document?.songMetadata as WithSettings)?.displaySettings }
  return { ...songDisplaySettings, columns: Number(songDisplaySettings.columns) === 2 ? 2 : 1 }
}
export const useDisplaySettings = (documentId: string): SongDisplaySettings =>
  displaySettingsOf(useEditorStore((state) => findDocument(state, documentId)))

export function changeDisplaySettings(documentId: string, change: Partial<SongDisplaySettings>): void {
  const state = useEditorStore.getState()
  const metadata = findDocument(state, documentId)?.songMetadata as WithSettings
  const patch = { songMetadata: { ...metadata, displaySettings: { ...metadata?.displaySettings, ...change } } }
  if (isSongPresentationId(documentId)) patchHeldDocument(documentId, patch)
  else state.updateDocumentMetadata(documentId, patch)
}
