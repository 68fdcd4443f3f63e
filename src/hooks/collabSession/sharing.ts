import { toastService } from '../../services/app/toastService.ts'
import { workspaceCollab } from '../../services/collab/workspaceCollab.ts'
import { workspaceFileOf } from '../../services/collab/workspaceRecords.ts'
import { forgetCollabDocument, getCollabDocument } from '../collabDocument/documentRegistry.ts'
import type { StoreFile } from '../../model/records.ts'
import type { EditorState } from '../editorStore/state.ts'
import { clearCanvas } from '../saving/openFileView.ts'
import { saveState } from '../saving/saveState.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { isCurrentSession, type CollabSession } from './currentSession.ts'
import { getFileRoom, joinFileRoom, shareFileRoom } from './fileRooms.ts'
import { ensureFileShared } from './shareFile.ts'
import { loadSharedFileIntoStore } from './sharedFile.ts'
import { isSameFileList, storeFilesOf } from './workspaceFiles.ts'

const { getState: get, setState: set } = useEditorStore

/** The file that the host's show has open; the console may not be there. */
const shownFileId = (state: EditorState): string | null =>
  (state as { ctrlActiveHeskFileId?: string | null }).ctrlActiveHeskFileId ?? null

/** On the host: tells guests which project this is and which files it has. */
export function startWorkspacePublisher(session: CollabSession): () => void {
  const publish = () => {
    const { currentProjectId: projectId, currentProjectName: projectName, files } = get()
    if (!isCurrentSession(session)) return
    // A draft is on no disk, so nobody else can open it.
    workspaceCollab.publishManifest({
      projectId,
      projectName,
      files: files.filter((file) => !file.isDraft).map(workspaceFileOf),
    })
  }
  // Before the relay has told what an earlier session left, the list would be there twice.
  let mayPublish = false
  void workspaceCollab.waitForFirstSync().then(() => {
    mayPublish = true
    publish()
  })
  return useEditorStore.subscribe((state, previous) => {
    const isSame =
      state.files === previous.files &&
      state.currentProjectId === previous.currentProjectId &&
      state.currentProjectName === previous.currentProjectName
    if (!isSame && mayPublish) publish()
  })
}

/** The host saves nothing more of files that it deleted or closed with their project: nobody may go on editing them. */
function leaveGoneFiles(before: readonly StoreFile[], files: readonly StoreFile[]): void {
  const listed = new Set(files.map((file) => file.id))
  const gone = before.filter((file) => !listed.has(file.id))
  if (!gone.length) return
  const isGone = (fileId?: string | null) => gone.some((file) => file.id === fileId)
  const active = gone.find((file) => file.id === get().activeFileId)
  saveState.withoutMarks(() => {
    const slides = get().slides.filter((slide) => !isGone(slide.fileId))
    if (active) clearCanvas(set, get, { slides, activeFileId: null })
    else set({ slides })
  })
  for (const file of gone) forgetCollabDocument(file.id)
  if (active) toastService.info(`“${active.name}” is no longer shared.`)
}

/** On a guest: keeps the list of files in step with the host's. */
export function startWorkspaceFollower(session: CollabSession): () => void {
  const follow = () => {
    const { synced, files: entries, projectName } = workspaceCollab.getSnapshot()
    if (!isCurrentSession(session) || !synced) return
    const { files: known, currentProjectName } = get()
    const files = storeFilesOf(entries, known)
    if (isSameFileList(files, known) && (projectName === null || projectName === currentProjectName)) return
    saveState.withoutMarks(() => set({ files, ...(projectName !== null && { currentProjectName: projectName }) }))
    leaveGoneFiles(known, files)
  }
  const stop = workspaceCollab.subscribe(follow)
  follow()
  return stop
}

function shareOpenFiles(session: CollabSession, state: EditorState, previous?: EditorState): void {
  const { activeFileId } = state
  if (activeFileId && !getFileRoom(activeFileId)) shareFileRoom(activeFileId, session.port, session.roomId)
  const shown = shownFileId(state)
  if (shown && shown !== (previous && shownFileId(previous)) && !getFileRoom(shown))
    void ensureFileShared(shown, session)
}

async function joinOpenFile(session: CollabSession, fileId: string): Promise<void> {
  if (getFileRoom(fileId) || getCollabDocument(fileId) || session.slideTransitionInFlight) return
  const doc = await joinFileRoom(fileId, session.port, session.roomId)
  if (doc && isCurrentSession(session) && get().activeFileId === fileId) loadSharedFileIntoStore(fileId, doc)
}

/** Opens the rooms of the files that this window works in. */
export function startFileSharing(session: CollabSession): () => void {
  if (session.mode === 'host') shareOpenFiles(session, get())
  return useEditorStore.subscribe((state, previous) => {
    if (!isCurrentSession(session)) return
    if (session.mode === 'host') shareOpenFiles(session, state, previous)
    else if (state.activeFileId && state.activeFileId !== previous.activeFileId)
      void joinOpenFile(session, state.activeFileId)
  })
}

/** Another copy of the file took the place of the one that was open: an earlier version was restored, for one. */
export async function fetchReplacedFile(session: CollabSession, fileId: string): Promise<void> {
  const doc = await joinFileRoom(fileId, session.port, session.roomId)
  if (doc && isCurrentSession(session))
    loadSharedFileIntoStore(fileId, doc, { makeActive: get().activeFileId === fileId })
}
