import { errorText } from '../../services/app/errorText.ts'
import { findDocument } from '../../hooks/documents/documentSlides.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { confirmService } from '../../services/app/confirmService.ts'
import { toastService } from '../../services/app/toastService.ts'
import { plainTextOf } from '../../services/document/documentScript.ts'
import { checkDriveDocUpToDate, googleDocType, saveDocumentToDrive } from '../../services/document/drive/driveFiles.ts'
import { documentToHtmlPage } from '../../services/document/export/htmlPage.ts'
import { googleDriveProvider } from '../../services/google/index.ts'
import type { EditorDocument } from '../../model/records.ts'
import { documentDialogs } from '../documentDialogs.ts'
import { changeDocument, flushShownDocument, refreshLink } from './linkedDocuments.ts'

function activeDocument(): EditorDocument | undefined {
  flushShownDocument()
  const state = useEditorStore.getState()
  const document = findDocument(state, state.activeDocumentId)
  if (document && plainTextOf(document.content).trim()) return document
  toastService.error('No document content to save')
  return undefined
}

async function mayOverwrite({ driveFileId, driveModifiedTime }: EditorDocument): Promise<boolean> {
  if (!driveFileId || (await checkDriveDocUpToDate(driveFileId, driveModifiedTime)).upToDate) return true
  const body = 'The Google Doc changed since you imported it — overwrite?'
  return confirmService.confirm({
    title: 'Save to Google Drive',
    body,
    confirmLabel: 'Overwrite',
    confirmColor: 'error',
  })
}

/** Over its Google Doc where it has one, else as a new one in this folder. */
export async function saveActiveDocumentToDrive(parentId?: string): Promise<void> {
  const document = activeDocument()
  try {
    if (!document || !(await mayOverwrite(document))) return
    const html = await documentToHtmlPage(document)
    const saved = await saveDocumentToDrive(html, document.name || 'Untitled', {
      fileId: document.driveFileId,
      parentId,
    })
    // What was typed during the upload still counts as a change of this side.
    const synced = { driveModifiedTime: saved.modifiedTime, driveLastSynced: document.updatedAt }
    changeDocument(document.id, { driveFileId: saved.fileId, driveMimeType: googleDocType, ...synced })
    if (document.linkId) await refreshLink({ ...saved, mimeType: googleDocType })
    toastService.success(`Saved "${saved.fileName}" to Google Drive`)
  } catch (error) {
    toastService.error(`Failed to save document: ${errorText(error)}`)
  }
}

export async function beginSaveToDrive(): Promise<void> {
  const document = activeDocument()
  if (!document) return
  // One that has its place needs no folder, only an account.
  if (document.driveFileId && googleDriveProvider.isConnected()) await saveActiveDocumentToDrive()
  else documentDialogs.open({ kind: 'drive', mode: 'save' })
}
