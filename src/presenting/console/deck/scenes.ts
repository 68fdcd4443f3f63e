import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { getLibraryService } from '../../../services/projectFolder/library/LibraryService.ts'
import type { HeskFile, HeskSlide } from '../../../model/records.ts'
import type { LoadOptions } from './deck.ts'
import { materializePresentationAssets } from '../../../hooks/deck/deckMedia.ts'

/** Any slide of the library. */
export interface SceneRef {
  projectId: string
  fileId: string
  slideId: string
}
export interface Scene {
  file: HeskFile
  slide: HeskSlide
  place: LoadOptions
}

async function readPresentationFileByRef({ projectId, fileId }: SceneRef): Promise<Omit<Scene, 'slide'> | null> {
  const library = getLibraryService()
  const entry = library.resolveFileRef({ projectId, fileId })
  if (!entry) return null
  const stored = (await globalThis.desktopAPI?.heskfile.read(entry.filePath).catch(() => null)) as HeskFile | null
  if (!Array.isArray(stored?.slides)) return null
  const folder = library.getProjectByOrigin(entry.meta.origin, entry.meta.projectId)?.folderPath
  const place = { fileId, filePath: entry.filePath, ...(folder && { projectId: folder }) }
  return { file: await materializePresentationAssets(stored, folder), place }
}

export async function resolveSceneSlide(sceneRef: SceneRef): Promise<Scene | null> {
  const { ovcActivePresentationFile: deck, ...state } = useEditorStore.getState()
  const slideIn = (file: HeskFile | undefined | null) => file?.slides.find(({ id }) => id === sceneRef.slideId)
  const isLoaded = [deck?.id, state.ovcActivePresentationFileId].includes(sceneRef.fileId)
  const loaded = isLoaded && slideIn(deck)
  if (deck && loaded)
    return { file: deck, slide: loaded, place: { projectId: state.ovcActivePresentationProjectPath ?? undefined } }
  const read = await readPresentationFileByRef(sceneRef)
  const slide = slideIn(read?.file)
  return read && slide ? { ...read, slide } : null
}
