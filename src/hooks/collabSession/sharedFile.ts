import { collectManifestFonts } from '../../services/collab/manifestFonts.ts'
import { requestFileHydrationAndWait } from '../../services/collab/fileHydration.ts'
import { CollabDocument } from '../../services/collabDocument/CollabDocument.ts'
import { slidesOf } from '../../services/collabDocument/manifest.ts'
import { ensureFontReady } from '../../services/fonts/fontReadiness.ts'
import type { HeskFile, StoreFile } from '../../model/records.ts'
import { loadFileSlides } from '../../model/slideConversion.ts'
import type * as Y from 'yjs'
import { adoptCollabDocument, getCollabDocument, refreshCollabProjection } from '../collabDocument/documentRegistry.ts'
import { serializeCollabDocumentForSaving } from '../collabDocument/slideSync.ts'
import { slidesOfFile } from '../saving/fileContent.ts'
import { clearCanvas, firstPlace, inSlideOrder, leaveOpenSlide, showSlide } from '../saving/openFileView.ts'
import { asListed } from '../saving/projectFiles.ts'
import { saveState } from '../saving/saveState.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { getCollabSession, isCurrentSession } from './currentSession.ts'
import { getFileRoom, joinFileRoom, keepShared } from './fileRooms.ts'
import { sharedFileFields } from './peerFileFields.ts'

const { getState: get, setState: set } = useEditorStore

async function prepareFonts(manifest: HeskFile): Promise<void> {
  await Promise.all(collectManifestFonts(manifest).map((font) => ensureFontReady(font.family, font.weight, font.style)))
}

function adopt(fileId: string, doc: Y.Doc): CollabDocument {
  const held = getCollabDocument(fileId)
  const cdoc = held?.doc === doc ? held : adoptCollabDocument(fileId, CollabDocument.fromDoc(doc))
  keepShared(fileId)
  return cdoc
}

/** On a guest: puts the host's file into the store, and onto the canvas unless told otherwise. */
export function loadSharedFileIntoStore(
  fileId: string,
  doc: Y.Doc,
  { makeActive = true }: { makeActive?: boolean } = {},
): CollabDocument | null {
  if (!slidesOf(doc)?.length) return null
  const cdoc = adopt(fileId, doc)
  const manifest = structuredClone(serializeCollabDocumentForSaving(fileId)!)
  const loaded = loadFileSlides(manifest, fileId)
  const fileType = get().files.find((file) => file.id === fileId)?.fileType ?? 'design'
  const slides = inSlideOrder(loaded.slides.map((slide) => ({ ...slide, fileType })))
  const { formats } = manifest
  const held = sharedFileFields.filter((key) => manifest[key] !== undefined).map((key) => [key, manifest[key]])
  const own: Partial<StoreFile> = { ...Object.fromEntries(held), ...(formats?.length && { formats }) }
  const content = () => ({
    // An earlier version that the host restored may lack what the record has.
    files: get().files.map((file) => (file.id === fileId ? { ...asListed(file), ...own } : file)),
    slides: [...get().slides.filter((slide) => slide.fileId !== fileId), ...slides],
  })
  if (makeActive && get().activeFileId !== fileId) leaveOpenSlide(get)
  saveState.withoutMarks(() => {
    if (!makeActive && get().activeFileId !== fileId) return set(content())
    const { fields, place } = firstPlace(get(), { slides, formats: loaded.availableFormats }, manifest.defaultSize)
    clearCanvas(set, get, {
      ...content(),
      ...fields,
      activeFileId: fileId,
      slidesEnabled: true,
      backgroundEnabled: true,
    })
    if (slides[0]) showSlide(set, get, slides[0], place)
    refreshCollabProjection()
  })
  void prepareFonts(manifest).catch((error: unknown) => console.warn('[collab] fonts of a shared file:', error))
  return cdoc
}

export type OpenedSharedFile = { ok: true } | { ok: false; error: string }
const refuse = (error: string): OpenedSharedFile => ({ ok: false, error })

/** The newest opening takes the canvas, however long an earlier one has to wait. */
let openings = 0

/** On a guest: opens a file of the shared project, after the host has opened it for co-editing. */
export async function openCollabSharedFile(fileId: string): Promise<OpenedSharedFile> {
  const session = getCollabSession()
  if (session?.mode !== 'join') return refuse('Not in an active collab session.')
  const file = get().files.find((one) => one.id === fileId)
  if (!file) return refuse('This file is not in the shared project.')
  const showMode = (): OpenedSharedFile => {
    const mode = file.fileType === 'document' ? 'document' : 'design'
    if (get().editorMode !== mode) get().setEditorMode(mode)
    return { ok: true }
  }
  if (getCollabDocument(fileId) && slidesOfFile(get(), fileId).length) {
    await get().setActiveFile(fileId, { keepEditorMode: true })
    return showMode()
  }
  // The host shares none, and would let this window wait for the answer.
  if (file.fileType === 'document') return refuse('This file could not be opened.')
  const opening = ++openings
  leaveOpenSlide(get)
  if (!getFileRoom(fileId)) {
    const answer = await requestFileHydrationAndWait(fileId)
    if (!isCurrentSession(session)) return refuse('Session ended.')
    if (answer.status !== 'ok') return refuse(answer.error ?? 'This file could not be opened.')
  }
  const doc = await joinFileRoom(fileId, session.port, session.roomId)
  if (!isCurrentSession(session)) return refuse('Session ended.')
  const isNewest = opening === openings
  if (!doc || !loadSharedFileIntoStore(fileId, doc, { makeActive: isNewest }))
    return refuse('This file could not be loaded.')
  return isNewest ? showMode() : { ok: true }
}
