import type { HeskFile, StoreFile } from '../../model/records.ts'
import { toStoredSlides } from '../../model/slideConversion.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { getCollabDocument, loadCollabDocument, registerCollabDocument } from '../collabDocument/documentRegistry.ts'
import { manifestFromStore, slidesOfFile } from '../saving/fileContent.ts'
import { inTurnOfFile } from '../saving/fileTurns.ts'
import { confirmFileLoaded } from '../saving/loadedFiles.ts'
import { ownIdOf, readSlideFile, withChangesSince } from '../saving/openFile.ts'
import { saveState } from '../saving/saveState.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { isCurrentSession, type CollabSession } from './currentSession.ts'
import { getFileRoom, shareFileRoom } from './fileRooms.ts'

const { getState: get, setState: set } = useEditorStore
const preparing = new Set<string>()

/** Reads a file that nobody has open, as opening it would, but leaves the canvas alone. */
async function loadAside(file: StoreFile): Promise<void> {
  const service = getProjectFileService()
  if (service.projectPath === null) return
  const { session } = service
  await inTurnOfFile(get, service, file.id, async (filename) => {
    const json = await service.readFile<HeskFile>(filename)
    if (!json || (json.type as string) === 'document') return
    const read = await readSlideFile({ get }, file, json, service)
    // Opened here meanwhile: that has edits already.
    const isWanted = () => service.session === session && !slidesOfFile(get(), file.id).length
    if (!isWanted()) return
    const held = { ...read.json, slides: toStoredSlides(read.slides, { stripRuntime: false }) }
    await loadCollabDocument(file.id, service.getProjectBackend(), `files/${filename}`, held)
    if (!isWanted()) return
    saveState.withoutMarks(() =>
      set((state) => ({
        files: state.files.map((one) => (one.id === file.id ? withChangesSince(read.file, one) : one)),
        slides: [...state.slides, ...read.slides],
      })),
    )
    // What guests write into it is saved from here on.
    confirmFileLoaded(file.id, ownIdOf(get(), file.id, read.json.id))
  })
}

async function prepareDocument(file: StoreFile): Promise<void> {
  const slides = slidesOfFile(get(), file.id)
  if (slides.length) registerCollabDocument(file.id, manifestFromStore(get(), file, slides))
  else await loadAside(file)
}

/** On the host: opens a file for co-editing, wherever it is: on the canvas, in the store, or on disk only. */
export async function ensureFileShared(fileId: string, session: CollabSession): Promise<void> {
  if (!isCurrentSession(session) || session.mode !== 'host' || getFileRoom(fileId)) return
  if (!getCollabDocument(fileId)) {
    const file = get().files.find((one) => one.id === fileId)
    if (preparing.has(fileId) || !file || file.fileType === 'document') return
    preparing.add(fileId)
    try {
      await prepareDocument(file)
    } catch (error) {
      console.warn(`[collab] "${file.name}" could not be shared:`, error)
    } finally {
      preparing.delete(fileId)
    }
  }
  if (isCurrentSession(session)) shareFileRoom(fileId, session.port, session.roomId)
}
