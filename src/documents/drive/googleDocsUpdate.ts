import { errorText } from '../../services/app/errorText.ts'
import { useEffect } from 'react'
import { findDocument } from '../../hooks/documents/documentSlides.ts'
import { refreshScriptForDocument } from '../../hooks/documents/handoff.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { confirmService } from '../../services/app/confirmService.ts'
import { toastService } from '../../services/app/toastService.ts'
import { fieldsFromDrive } from '../../services/document/drive/driveContent.ts'
import { checkDriveDocUpToDate, fetchDriveDocument } from '../../services/document/drive/driveFiles.ts'
import { googleDriveProvider } from '../../services/google/index.ts'
import type { EditorDocument } from '../../model/records.ts'
import { changeDocument, flushShownDocument, hasLocalChanges, refreshLink } from './linkedDocuments.ts'

const get = useEditorStore.getState
const checksApartMs = 30_000
let isChecking = false
let lastCheck = { documentId: '', at: 0 }
/** By document, Google's version that the person chose not to take. */
const keptAgainst = new Map<string, string>()

function latest(documentId: string): EditorDocument | undefined {
  flushShownDocument()
  return findDocument(get(), documentId)
}

const askToUpdate = ({ name }: EditorDocument) =>
  confirmService.confirm({
    title: 'Google Doc changed',
    body: `“${name}” was edited in Google Docs, and you have changes here too. Updating replaces this document with the Google Docs version.`,
    confirmLabel: 'Update from Google Docs',
    cancelLabel: 'Keep mine',
    isCancelFocused: true,
    confirmColor: 'error',
  })

async function refreshDriveDocument({ id, name, driveFileId, driveModifiedTime }: EditorDocument, isAsked: boolean) {
  const { upToDate, remoteModifiedTime } = await checkDriveDocUpToDate(driveFileId!, driveModifiedTime)
  if (upToDate) return isAsked && toastService.info('Already up to date with Google Docs')
  if (!isAsked && keptAgainst.get(id) === remoteModifiedTime) return
  const file = await fetchDriveDocument(driveFileId!, name)
  // Only now: words may have been typed while Google answered.
  const document = latest(id)
  if (!document) return
  if (hasLocalChanges(document) && !(await askToUpdate(document))) return void keptAgainst.set(id, remoteModifiedTime)
  const { name: theirName, ...fields } = fieldsFromDrive(file, document)
  changeDocument(id, document.linkId ? { ...fields, name: theirName } : fields)
  refreshScriptForDocument(id)
  if (document.linkId) await refreshLink(file)
  toastService.success(`Updated "${name}" from Google Docs`)
}

/** Brings Google's version of the active document in. A check that nobody asked for is silent unless it finds something. */
export async function updateFromGoogleDocs({ isAsked }: { isAsked: boolean }): Promise<void> {
  const document = findDocument(get(), get().activeDocumentId)
  const tell = (severity: 'info' | 'error', message: string) => {
    if (isAsked) toastService[severity](message)
  }
  if (!document?.driveFileId) return tell('info', "This document isn't linked to a Google Doc")
  if (isChecking) return
  if (!googleDriveProvider.isConnected() || navigator.onLine === false)
    return tell('error', 'Connect Google Drive to update from Google Docs')
  isChecking = true
  try {
    await refreshDriveDocument(document, isAsked)
  } catch (error) {
    tell('error', `Failed to update from Google Docs: ${errorText(error)}`)
  } finally {
    isChecking = false
  }
}

/** Looks whenever a document is shown, and when the person comes back to the window. */
export function useGoogleDocsUpdate(documentId: string): void {
  useEffect(() => {
    const check = () => {
      if (lastCheck.documentId === documentId && Date.now() - lastCheck.at < checksApartMs) return
      lastCheck = { documentId, at: Date.now() }
      void updateFromGoogleDocs({ isAsked: false })
    }
    check()
    addEventListener('focus', check)
    return () => removeEventListener('focus', check)
  }, [documentId])
}
