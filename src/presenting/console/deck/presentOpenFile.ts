import { manifestFromStore, slidesOfFile } from '../../../hooks/saving/fileContent.ts'
import { saveState } from '../../../hooks/saving/saveState.ts'
import { savingPorts } from '../../../hooks/saving/savingPorts.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { storeFileFilename } from '../../../services/projectFolder/fileNames.ts'
import { normalizePresentationFormats } from '../../../model/formatLists.ts'
import type { HeskFile, StoreFile } from '../../../model/records.ts'
import { getProjectFileService } from '../../../services/projectFolder/project/ProjectFileService.ts'
import { ovcRerenderLiveSlide } from '../air/repost.ts'
import { resolveDestinationFormat } from '../outputs/destinationFormat.ts'
import { sourceOf } from '../outputs/renderGroups.ts'
import { isRunningPlaylist, ovcLoadActivePresentation } from './deck.ts'
import { awaitDeck } from './incomingDeck.ts'
import { refreshWhenTyped } from './refreshWhenTyped.ts'

const { getState } = useEditorStore

Object.assign(savingPorts.presenting, {
  openPresentationFormats: () => normalizePresentationFormats(getState().ovcPresentationFormats),
  screenFormats(fileFormats) {
    const { destinations = [], renderSources = [] } = getState().ovcWorkspace ?? {}
    const wanted = destinations.flatMap(
      (one) => resolveDestinationFormat(one, sourceOf(one, renderSources), { fileFormats }).format ?? [],
    )
    return [...new Map(wanted.map((format) => [format.id, format])).values()]
  },
  refreshFromSavedFile: refreshWhenTyped,
  refreshSwatches: () =>
    void ovcRerenderLiveSlide().catch((error: unknown) => {
      console.error('[ovc] The slide on air could not take its new colours:', error)
    }),
} satisfies typeof savingPorts.presenting)

const hasSlides = ({ fileType }: StoreFile) => fileType !== 'document' && fileType !== 'playlist'

/** From the disk; what could not be saved, or is on no disk of this window, comes from the editor. */
async function readOpenFile(file: StoreFile): Promise<{ content: HeskFile | null; isPrepared: boolean }> {
  // A draft that was saved lies elsewhere, as one that came from ProPresenter does.
  const isOnDisk = getProjectFileService().projectPath !== null && !file.isDraft && !saveState.isDirty(file.id)
  if (!isOnDisk && slidesOfFile(getState(), file.id).length)
    return { content: manifestFromStore(getState(), file), isPrepared: true }
  const content = await getProjectFileService().readFile<HeskFile>(storeFileFilename(file))
  return { content, isPrepared: false }
}

async function loadOpenFile(): Promise<void> {
  await getState()
    .flushAutoSaveNow()
    .catch(() => {})
  const { files, activeFileId: fileId } = getState()
  if (isRunningPlaylist(getState())) return
  const file = files.find((one) => one.id === fileId)
  if (!file || !hasSlides(file)) return ovcLoadActivePresentation(null)
  const { projectPath } = getProjectFileService()
  const { content, isPrepared } = await readOpenFile(file)
  if (getState().activeFileId !== fileId || isRunningPlaylist(getState())) return
  if (!content) {
    toastService.error(`"${file.name}" can't be read right now.`)
    return
  }
  const place = {
    ...(projectPath && { projectId: projectPath }),
    // A draft has no file that an edit could go to: the editor takes it.
    ...(projectPath && !file.isDraft && { filePath: `${projectPath}/files/${storeFileFilename(file)}` }),
  }
  await ovcLoadActivePresentation(content, { fileId: file.id, ...place }, { isPrepared })
}

/** Makes what the editor has open ready to go on air, with its newest words. */
export function presentOpenFile(): Promise<void> {
  const state = getState()
  const load = loadOpenFile()
  // Who comes back to the slides that are here already goes on at once.
  const staysAsItIs = state.activeFileId === state.ovcActivePresentationFileId || isRunningPlaylist(state)
  return staysAsItIs ? load : awaitDeck(load)
}
