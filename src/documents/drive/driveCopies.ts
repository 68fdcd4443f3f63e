import { errorText } from '../../services/app/errorText.ts'
import { findDocument } from '../../hooks/documents/documentSlides.ts'
import { transferDocumentHandoffLinks } from '../../hooks/documents/handoff.ts'
import { inTurnOfFile } from '../../hooks/saving/fileTurns.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { googleDrive, upsertDocLink } from '../../services/document/drive/docLinks.ts'
import { checkDriveDocUpToDate, linkStatusOf } from '../../services/document/drive/driveFiles.ts'
import { keepWorkingCopy, readWorkingCopy, workingCopiesWritten } from '../../services/document/drive/workingCopies.ts'
import type { DocumentFile, EditorDocument } from '../../model/records.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import type { StoredDocument } from '../workspace/useStoredDocuments.ts'
import { hasLocalChanges } from './linkedDocuments.ts'

const get = useEditorStore.getState

/** A document of the project that was copied from Drive, under its file's id and name. */
export type DriveCopyCandidate = EditorDocument & { driveFileId: string }
export const listDriveLinkedDocuments = (stored: readonly StoredDocument[]): DriveCopyCandidate[] =>
  stored.flatMap(({ file: { id, name }, document }) =>
    document?.driveFileId ? [{ ...document, id, name, driveFileId: document.driveFileId }] : [],
  )

const reasons: Record<string, string> = {
  disconnected: 'Google Drive is not connected',
  missing: 'it is no longer in Google Drive',
  forbidden: 'this Google account may not open it',
}
export const reasonOf = (error: unknown): string => reasons[linkStatusOf(error) ?? ''] ?? errorText(error)

/** What was typed or highlighted in the copy goes on in the linked document. */
export async function convertDriveCopyToLink(candidate: DriveCopyCandidate): Promise<void> {
  await get().flushAutoSaveNow()
  const copy = findDocument(get(), candidate.id) ?? candidate
  const { id, name: title, driveFileId: externalId, driveMimeType: mimeType } = candidate
  const { trashed, remoteModifiedTime: revision } = await checkDriveDocUpToDate(externalId, copy.driveModifiedTime)
  if (trashed) throw new Error('it is in the Google Drive trash. Keep it here instead')
  const link = await upsertDocLink({ provider: googleDrive, externalId, title, mimeType, revision })
  const linked = await readWorkingCopy(link.id)
  if (linked && hasLocalChanges(linked) && hasLocalChanges(copy)) throw new Error('its link has changes of its own')
  if (!linked || !hasLocalChanges(linked)) keepWorkingCopy(link.id, { ...copy, linkId: link.id })
  if (!(await workingCopiesWritten())) throw new Error('its words could not be kept on this computer')
  transferDocumentHandoffLinks(id, link.id, externalId)
  get().deleteFile(id)
}

const unlinked = { driveFileId: null, driveMimeType: null, driveLastSynced: null, driveModifiedTime: null }
export async function keepDriveCopy({ id }: DriveCopyCandidate): Promise<void> {
  if (findDocument(get(), id)) {
    get().updateDocumentMetadata(id, unlinked)
    return get().flushAutoSaveNow()
  }
  const service = getProjectFileService()
  await inTurnOfFile(get, service, id, async (filename) => {
    const stored = await service.readFile<DocumentFile>(filename)
    if (!stored) throw new Error('its file could not be read')
    await service.writeFile(filename, { ...stored, ...unlinked })
  })
}
