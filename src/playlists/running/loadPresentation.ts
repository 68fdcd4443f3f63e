import { recoverArrangementsFromHistory, recoverSongFromHistory } from '../../hooks/deck/historyRecovery.ts'
import { saveState } from '../../hooks/saving/saveState.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { ovcLoadActivePresentation, startPresentationLoadTrace } from '../../presenting/console/index.ts'
import {
  locateLibraryFile,
  readLibraryPresentation,
  warnOnce,
  type FilePointer,
} from '../../services/playlists/libraryFiles.ts'
import { claimPresentationLoad, isPresentationLoadCurrent } from '../../services/playlists/loadClaims.ts'
import type { ProPresenterRef } from '../../services/playlists/records.ts'
import { storeFileFilename } from '../../services/projectFolder/fileNames.ts'
import { ensureLibraryReady } from '../../services/projectFolder/library/libraryReady.ts'
import { isOneFolder } from '../../services/projectFolder/library/realFolders.ts'
import type { HeskFile } from '../../model/records.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { placesInGroups } from './driveProPresenter.ts'

export interface LoadRequest extends FilePointer {
  arrangement?: string
  transpose?: number
  keyAtImport?: string
}
interface FoundDeck {
  file: HeskFile
  /** The project's folder, which the console finds the media by. */
  projectId: string
  filePath: string
}

const { getState } = useEditorStore

async function readFromLibrary(request: LoadRequest): Promise<FoundDeck | null> {
  await ensureLibraryReady()
  const found = locateLibraryFile(request)
  if (!found) return null
  const { projectId, filePath } = found.entry
  // A folder that was copied outside the program has its original's ids: what is open is the one that is meant.
  const { manifest, projectPath } = getProjectFileService()
  if (manifest?.id === projectId && projectPath && !isOneFolder(projectPath, found.projectFolderPath ?? '')) {
    const open = await readFromOpenProject(request)
    if (open) return open
  }
  return { file: await readLibraryPresentation(found.entry), projectId: found.projectFolderPath ?? projectId, filePath }
}

/** A page without the host has no library, and a file made a moment ago is not in it yet. */
async function readFromOpenProject({ fileId }: LoadRequest): Promise<FoundDeck | null> {
  const service = getProjectFileService()
  const [open, { projectPath }] = [getState().files.find(({ id }) => id === fileId), service]
  if (!open || !projectPath) return null
  const filename = storeFileFilename(open)
  const file = await service.readFile<HeskFile>(filename)
  return file && { file, projectId: projectPath, filePath: `${projectPath}/files/${filename}` }
}

/** False when it failed; a load that a newer one overtook touches nothing and counts as done. */
export async function loadPlaylistItemPresentation(request: LoadRequest): Promise<boolean> {
  const claim = claimPresentationLoad()
  const trace = startPresentationLoadTrace(request.fileId)
  try {
    // The word that was mended a second ago must be the one that goes on air.
    if (saveState.isDirty(request.fileId))
      await getState()
        .flushAutoSaveNow()
        .catch(() => {})
    const found = (await readFromLibrary(request)) ?? (await readFromOpenProject(request))
    // Only what the row asks for: other arrangements may have been deleted on purpose.
    if (found && request.arrangement)
      await recoverArrangementsFromHistory(found.file, found.filePath, request.arrangement)
    if (!isPresentationLoadCurrent(claim)) return true
    trace.phase('read')
    // Only songs have them. Old versions are searched beside the show, which does not wait for a key or a number.
    if (found?.file.arrangements?.length) void recoverSongFromHistory(found.file, found.filePath)
    if (!found) {
      warnOnce(
        `[playlistLoader] LibraryService could not resolve fileId=${request.fileId} (projectId=${request.projectId}). Slides will not load.`,
      )
      return false
    }
    const { file, ...place } = found
    await ovcLoadActivePresentation(file, { ...request, ...place })
    return true
  } catch (error) {
    console.error('[playlistLoader] Failed to load presentation slides:', error)
    return !isPresentationLoadCurrent(claim)
  }
}

/** A presentation of a ProPresenter library on this computer, in the row's arrangement or the one selected there. */
export async function loadProPresenterRunsheetItem(ref: ProPresenterRef, title?: string): Promise<boolean> {
  const claim = claimPresentationLoad()
  const { decodeProPresenterPresentation } = await import('../../interchange/proPresenter/index.ts')
  const decoded = await decodeProPresenterPresentation(ref, title)
  if (!isPresentationLoadCurrent(claim)) return true
  if (!decoded) return false
  const { file, arrangement, places } = decoded
  for (const [slideId, place] of places) placesInGroups.set(slideId, place)
  await ovcLoadActivePresentation(file, { fileId: file.id, arrangement }, { isPrepared: true })
  return true
}

export async function unloadPresentation(): Promise<void> {
  claimPresentationLoad()
  await ovcLoadActivePresentation(null)
}
