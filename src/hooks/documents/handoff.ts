import { readProjectFolderFormats } from '../../services/projectFolder/project/folderReaders.ts'
import { buildDocumentScript } from '../../services/document/documentScript.ts'
import { bumpHighlightTaskGeneration } from '../../services/document/highlights/highlightTaskQueue.ts'
import { DEFAULT_CANVAS_SIZE, normalizeFormatId, type CanvasFormat } from '../../model/canvasFormats.ts'
import type { EditorDocument } from '../../model/records.ts'
import { setDocLinkCreationTheme } from '../../services/document/drive/docLinks.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { mirrorFileLists } from '../editorStore/fileLists.ts'
import { patchFile } from '../saving/fileActions.ts'
import { slidesOfFile } from '../saving/fileContent.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { documentKeyOf, findDocument, presentationFileForDocument } from './documentSlides.ts'
import { patchHeldDocument, setActiveDocument } from './openDocuments.ts'

const { getState: get, setState: set } = useEditorStore

function documentFor(complaint: string, documentId = get().activeDocumentId): EditorDocument | undefined {
  if (!documentId) console.warn(complaint)
  return findDocument(get(), documentId)
}

/** The last is the one in use; those whose files are gone are left out. */
function recordPresentations(key: string, change: (fileIds: string[]) => string[]): void {
  const { [key]: entry, ...others } = get().handoffFileIdByDocumentId
  const ids = change(entry?.presentationFileIds ?? []).filter((id) => get().files.some((file) => file.id === id))
  const own = ids.length ? { [key]: { presentationFileIds: ids, currentId: ids.at(-1)! } } : {}
  set({ handoffFileIdByDocumentId: { ...others, ...own } })
}

async function themeFormats({ id }: EditorDocument): Promise<CanvasFormat[]> {
  const projectPath = get().getCreationTheme(id)?.projectPath
  try {
    const formats = projectPath ? await readProjectFolderFormats(projectPath) : []
    return formats.filter(({ intent }) => !intent || intent === 'presentation')
  } catch (error) {
    console.warn('[themes] createHandoffPresentation: theme format lookup failed', error)
    return []
  }
}

/** It becomes the active file, without a slide; the person stays where they are. */
async function createHandoffPresentation(document: EditorDocument): Promise<string | null> {
  const { session } = getProjectFileService()
  const formats = await themeFormats(document)
  if (getProjectFileService().session !== session) return null
  // Not the size of the last canvas: that may have been a poster.
  const { width, height } = formats[0] ?? DEFAULT_CANVAS_SIZE
  const name = `${document.name || 'Presentation'} — Presentation`
  const fileId = get().addFile(name, 'presentation', { width, height }, { targetMode: get().editorMode })
  const { linkId, driveFileId: externalId, content } = document
  patchFile({ set, get }, fileId, {
    autoCreated: true,
    ...(linkId && { script: buildDocumentScript(content) }),
    ...(linkId && externalId && { derivedFrom: { provider: 'google-drive', externalId } }),
  })
  get().deleteSlides(slidesOfFile(get(), fileId).map(({ id }) => id))
  get().clearFileHistory(fileId)
  if (formats[0]) set({ availableFormats: formats, activeFormatId: normalizeFormatId(formats[0].id) })
  mirrorFileLists(get)
  recordPresentations(documentKeyOf(document), (ids) => [...ids, fileId])
  console.log('[themes] createHandoffPresentation:', document.id, '→', fileId)
  return fileId
}

const creations = new Map<string, Promise<string | null>>()
export async function ensurePresentationForDocument(documentId?: string): Promise<string | null> {
  const document = documentFor('[themes] ensurePresentationForDocument: no document id', documentId)
  if (!document) return null
  const key = documentKeyOf(document)
  const known = presentationFileForDocument(get(), document.id) ?? creations.get(key)
  if (known) return known
  const creation = createHandoffPresentation(document).finally(() => creations.delete(key))
  creations.set(key, creation)
  return creation
}

export async function addNewPresentationCopy(documentId?: string): Promise<string | null> {
  const document = documentFor('[themes] addNewPresentationCopyForDocument: no document id', documentId)
  return document ? createHandoffPresentation(document) : null
}

/** For a presentation that is there already and is to take the document's slides. */
export const linkPresentation = (document: EditorDocument, fileId: string): void =>
  recordPresentations(documentKeyOf(document), (ids) => [...ids.filter((id) => id !== fileId), fileId])

export async function resetPresentationFromDocument(): Promise<void> {
  const document = findDocument(get(), get().activeDocumentId)
  if (!document) return console.warn('[themes] reset: no active document')
  const fileId = presentationFileForDocument(get(), document.id)
  if (!fileId) return console.info('[themes] reset: no handoff file to reset')
  bumpHighlightTaskGeneration()
  recordPresentations(documentKeyOf(document), (ids) => ids.filter((id) => id !== fileId))
  // First, or deleting the active file would open whichever comes first in the project.
  await setActiveDocument(document.id)
  get().deleteFile(fileId)
  console.log('[themes] reset complete — deleted file:', fileId)
}

export function refreshScriptForDocument(documentId: string): void {
  const [document, fileId] = [findDocument(get(), documentId), presentationFileForDocument(get(), documentId)]
  if (document?.linkId && fileId) patchFile({ set, get }, fileId, { script: buildDocumentScript(document.content) })
}

/** When a document's copy becomes a link, the presentations that were made from it stay its own. */
export function transferDocumentHandoffLinks(fromKey: string, toKey: string, externalId: string): void {
  const moved = get().handoffFileIdByDocumentId[fromKey]?.presentationFileIds ?? []
  recordPresentations(toKey, (ids) => [...ids, ...moved])
  recordPresentations(fromKey, () => [])
  for (const fileId of moved) patchFile({ set, get }, fileId, { derivedFrom: { provider: 'google-drive', externalId } })
}

export async function setCreationTheme(documentId: string, themeId: string | null): Promise<void> {
  const document = findDocument(get(), documentId)
  if (!document) return
  const choice = { creationThemeId: themeId ?? undefined } as Partial<EditorDocument>
  if (!document.linkId) return get().updateDocumentMetadata(documentId, choice)
  patchHeldDocument(documentId, choice)
  await setDocLinkCreationTheme(document.linkId, themeId ?? undefined).catch((error: unknown) =>
    console.warn('[themes] setCreationThemeForDocument: docLink persist failed', error),
  )
}

/** A new presentation with copies of the slides that the open document has made. */
export async function handoffGeneratedSlidesToCreate(): Promise<string | null> {
  const document = documentFor('[themes] handoff: no active document')
  if (!document) return null
  const made = slidesOfFile(get(), presentationFileForDocument(get(), document.id) ?? '')
  const fileId = await createHandoffPresentation(document)
  if (!fileId) return null
  for (const { name, variants } of made)
    get().createSlide({ name: name || 'Slide', variants: structuredClone(variants), fileId })
  return fileId
}
