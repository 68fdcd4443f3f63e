import type { ProPresenterRef } from '../../services/playlists/records.ts'
import type { AutoExportRequest } from './autoExportToPp.ts'

export const autoExportHeskToPp = async (request: AutoExportRequest) =>
  (await import('./autoExportToPp.ts')).autoExportHeskToPp(request)

export const decodeProPresenterPresentation = async ({ uuid, arrangement }: ProPresenterRef, fallbackName?: string) =>
  (await import('./consoleDeck.ts')).decodeProPresenterPresentation(uuid, fallbackName, arrangement)

export const openProPresenterFileForEditing = async (request: { path: string | null; name?: string }) =>
  (await import('./openForEditing.ts')).openProPresenterFileForEditing(request)

export const exportDocumentSlidesToPro = async () => (await import('./documentProFile.ts')).exportDocumentSlidesToPro()
