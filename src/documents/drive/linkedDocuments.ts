import { errorText } from '../../services/app/errorText.ts'
import { findDocument, presentationOfKey } from '../../hooks/documents/documentSlides.ts'
import { holdDocument, patchHeldDocument, setActiveDocument } from '../../hooks/documents/openDocuments.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { toastService } from '../../services/app/toastService.ts'
import {
  googleDrive,
  loadDocLinks,
  setDocLinkStatus,
  upsertDocLink,
  type DocLink,
} from '../../services/document/drive/docLinks.ts'
import { fieldsFromDrive } from '../../services/document/drive/driveContent.ts'
import { fetchDriveDocument, linkStatusOf, type DriveDocumentBody } from '../../services/document/drive/driveFiles.ts'
import { keepWorkingCopy, readWorkingCopy } from '../../services/document/drive/workingCopies.ts'
import { connectGoogleDrive, googleDriveProvider } from '../../services/google/index.ts'
import { randomBase36 } from '../../model/ids.ts'
import type { EditorDocument } from '../../model/records.ts'
import { documentDialogs, type ReuseAction } from '../documentDialogs.ts'
import { useDocumentView, whenShown } from '../documentView.ts'
import { ensureProjectForDocuments } from '../import/importToProject.ts'
import { ProseSession } from '../session/ProseSession.ts'
import { openSlideInDesigner, rebuildSlidesFromHighlights } from '../slides/presentationActions.ts'

const get = useEditorStore.getState
export const hasLocalChanges = ({ updatedAt, driveLastSynced }: EditorDocument): boolean =>
  updatedAt > (driveLastSynced ?? 0)
export const flushShownDocument = (): void => useDocumentView.getState().session?.flush()

/** Into its file, or for a linked document into the copy that this computer keeps. */
export function changeDocument(documentId: string, fields: Partial<EditorDocument>): void {
  const document = findDocument(get(), documentId)
  if (!document?.linkId) return get().updateDocumentMetadata(documentId, fields)
  patchHeldDocument(documentId, fields)
  keepWorkingCopy(document.linkId, { ...document, ...fields })
}

export const recordLink = ({
  fileId,
  fileName,
  mimeType,
  modifiedTime,
}: Omit<DriveDocumentBody, 'text'>): Promise<DocLink> =>
  upsertDocLink({
    provider: googleDrive,
    externalId: fileId,
    title: fileName,
    mimeType,
    revision: modifiedTime,
    verifiedLive: true,
  })

const tellNotNoted = (error: unknown) => console.warn('[docLinkStore] not written:', error)
/** For a document that has its link: it is read and saved also while the list of links can't be written. */
export const refreshLink = (file: Parameters<typeof recordLink>[0]): Promise<unknown> =>
  recordLink(file).catch(tellNotNoted)

/** Null when Drive can't be read; the link's status then says why, where that is known. */
async function fetchLinkedDocumentBody({ id, externalId, title }: DocLink): Promise<DriveDocumentBody | null> {
  try {
    return await fetchDriveDocument(externalId, title)
  } catch (error) {
    console.warn(`[docBodyCache] live fetch failed for link ${id}; using the working cache.`, error)
    const status = linkStatusOf(error)
    if (status) await setDocLinkStatus(id, status).catch(tellNotNoted)
    return null
  }
}

/**
 * Fills an open document from Drive, else from this computer's copy. False when there is neither. A copy that was
 * edited is kept: whether Google's version replaces it is the person's to say.
 */
async function fillLinkedDocument(documentId: string, link: DocLink, fetched?: DriveDocumentBody): Promise<boolean> {
  const file = fetched ?? (await fetchLinkedDocumentBody(link))
  flushShownDocument()
  const copy = await readWorkingCopy(link.id)
  const isCopyKept = copy && (!file || copy.driveModifiedTime === file.modifiedTime || hasLocalChanges(copy))
  const fields = isCopyKept ? copy : file && fieldsFromDrive(file, copy)
  if (!fields) return false
  if (file) await refreshLink({ ...file, modifiedTime: fields.driveModifiedTime ?? file.modifiedTime })
  else toastService.info(`Showing "${fields.name}" from your last session — reconnect to Google to refresh it.`)
  changeDocument(documentId, {
    ...fields,
    linkId: link.id,
    linkUnavailable: false,
    creationThemeId: link.creationThemeId,
  })
  return true
}

function documentOfLink({ id: linkId, title: name, creationThemeId }: DocLink): string {
  const open = get().documents.find((document) => document.linkId === linkId)
  if (open) return open.id
  const [id, now] = [`doc_${Date.now()}_${randomBase36(7)}`, Date.now()]
  const content = { type: 'doc', content: [] }
  holdDocument({
    id,
    name,
    type: 'generic',
    content,
    createdAt: now,
    updatedAt: now,
    linkId,
    linkUnavailable: true,
    creationThemeId,
  })
  return id
}

/** Asks for the account where the link has lost it; false when the person gives up. */
export const reachAccountOf = async ({ status }: DocLink): Promise<boolean> =>
  status !== 'disconnected' || googleDriveProvider.isConnected() || connectGoogleDrive()

export async function retryDocLink(documentId: string, linkId: string | undefined): Promise<void> {
  try {
    const link = (await loadDocLinks()).find(({ id }) => id === linkId)
    if (!link?.externalId) toastService.error('This link is missing its Drive identity — remove and re-add it.')
    else if ((await reachAccountOf(link)) && !(await fillLinkedDocument(documentId, link)))
      toastService.error('Still unreachable — try again in a moment.')
  } catch (error) {
    toastService.error(`Failed to reconnect: ${errorText(error)}`)
  }
}

/** Answers the id of the document that is shown; null when no project can take its slides. */
export async function openDocLink(link: DocLink, fetched?: DriveDocumentBody): Promise<string | null> {
  if (!(await ensureProjectForDocuments())) return null
  const documentId = documentOfLink(link)
  try {
    await fillLinkedDocument(documentId, link, fetched)
  } finally {
    await setActiveDocument(documentId)
  }
  return documentId
}

async function remakeSlides(documentId: string, action: ReuseAction): Promise<void> {
  const session = await whenShown(documentId)
  if (!(session instanceof ProseSession)) return
  if (action === 'refresh') return rebuildSlidesFromHighlights(session)
  await get().addNewPresentationCopyForDocument(documentId)
  await session.slides.makeSlidesFromHighlights()
}

/** Opens what was picked in Drive. A document that has a presentation already asks what is to become of that. */
export async function openDriveDocument(fileId: string, name: string): Promise<void> {
  try {
    const known = (await loadDocLinks()).find(
      ({ provider, externalId }) => provider === googleDrive && externalId === fileId,
    )
    const presentationId = known && presentationOfKey(get(), known.id)
    const ask = (resolve: (action: ReuseAction) => void) =>
      documentDialogs.open({ kind: 'reuse', docTitle: known!.title, resolve })
    const action = presentationId ? await new Promise(ask) : null
    if (action === 'cancel') return
    if (action === 'use-existing') {
      await upsertDocLink({ ...known!, lastOpenedAt: Date.now() }).catch(tellNotNoted)
      return await openSlideInDesigner(presentationId!, undefined)
    }
    const fetched = known ? undefined : await fetchDriveDocument(fileId, name)
    const documentId = await openDocLink(known ?? (await recordLink(fetched!)), fetched)
    if (documentId && action && !findDocument(get(), documentId)?.linkUnavailable)
      await remakeSlides(documentId, action)
  } catch (error) {
    toastService.error(`Failed to open document: ${errorText(error)}`)
  }
}
