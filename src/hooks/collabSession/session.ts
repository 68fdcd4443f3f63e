import { startSupportCodeRedemption } from '../../services/collab/codeRedemption.ts'
import { controlCollab } from '../../services/collab/controlCollab.ts'
import type { CollabRole, SessionPlace } from '../../services/collab/controlRecords.ts'
import { startFileHydrationProcessor } from '../../services/collab/fileHydration.ts'
import { rememberRelayToken } from '../../services/collab/relayConnection.ts'
import { baseRoomFor, busiestBaseRoom } from '../../services/collab/rooms.ts'
import { workspaceCollab } from '../../services/collab/workspaceCollab.ts'
import { isLiveCollabEnabled } from '../../services/collabDocument/liveCollab.ts'
import { toastService } from '../../services/app/toastService.ts'
import { getCollabDocument } from '../collabDocument/documentRegistry.ts'
import { beforeLiveCollabEnds } from '../collabDocument/liveCollabSwitch.ts'
import { folderState } from '../projectFolder/folderState.ts'
import { mountRemoteWorkspace, unmountRemoteWorkspace } from '../projectFolder/remoteWorkspace.ts'
import { savingPorts } from '../saving/savingPorts.ts'
import { useEditorStore } from '../useEditorStore.ts'
import {
  collabStatus,
  getCollabSession,
  isCurrentSession,
  newSession,
  setCollabSession,
  type CollabSession,
} from './currentSession.ts'
import { closeFileRooms, getFileRoom, setReplacedHandler } from './fileRooms.ts'
import { collabPeers, startPresencePublisher, startPresence } from './presence.ts'
import { watchHost } from './hostWatch.ts'
import { ensureFileShared } from './shareFile.ts'
import { openCollabSharedFile } from './sharedFile.ts'
import { fetchReplacedFile, startFileSharing, startWorkspaceFollower, startWorkspacePublisher } from './sharing.ts'

const { getState: get } = useEditorStore
const relayAnswerMs = 10_000
const relayOfHost = () => globalThis.desktopAPI?.collab
type Relay = NonNullable<ReturnType<typeof relayOfHost>>

async function chooseRoom(relay: Relay, mode: CollabRole): Promise<string> {
  if (mode === 'host') return baseRoomFor(get().currentProjectId)
  const { rooms } = await relay.status().catch(() => ({ rooms: [] }))
  const room = busiestBaseRoom(rooms)
  if (!room) throw new Error('No active session found — click Start Session in the other window first.')
  return room
}

function checkHostIsReady(): void {
  const { currentProjectId, files, activeFileId } = get()
  if (!currentProjectId && !files.length) throw new Error('No project is open — cannot start a collab session.')
  const active = files.find((file) => file.id === activeFileId)
  if (active && active.fileType !== 'document' && !getCollabDocument(active.id))
    throw new Error('This file has no open document yet — try again once it finishes loading.')
}

async function joinWorkspace(session: CollabSession): Promise<void> {
  const isAnswered = await Promise.race([
    workspaceCollab.waitForFirstSync().then(() => true),
    new Promise<false>((resolve) => setTimeout(resolve, relayAnswerMs, false)),
  ])
  if (!isCurrentSession(session)) throw new Error('Session ended.')
  if (!isAnswered) throw new Error('The other window does not answer — try again.')
  if (!(await mountRemoteWorkspace(workspaceCollab.getSnapshot())))
    throw new Error('This window cannot mount a remote workspace (ProjectFolderProvider not ready) — try again.')
  if (!isCurrentSession(session)) throw new Error('Session ended.')
  // Another project takes the place of the shared one: that one must get nothing more of this session.
  const stopWatching = folderState.subscribe(({ isRemoteWorkspaceMounted }) => {
    if (!isRemoteWorkspaceMounted && isCurrentSession(session)) leaveCollabSession()
  })
  session.stops.push(stopWatching, startWorkspaceFollower(session))
}

function startHostServices(session: CollabSession): void {
  session.stops.push(
    startSupportCodeRedemption(),
    startFileHydrationProcessor({
      fileExists: (fileId) => get().files.some((file) => file.id === fileId),
      ensureFileShared: (fileId) => ensureFileShared(fileId, session),
      isFileRoomLive: (fileId) => getFileRoom(fileId) !== null && getCollabDocument(fileId) !== null,
    }),
  )
}

async function start(relay: Relay, mode: CollabRole): Promise<SessionPlace> {
  if (mode === 'host') checkHostIsReady()
  collabStatus.merge({ phase: 'connecting', mode, error: null })
  const { port, roomId, token } = await relay.start(await chooseRoom(relay, mode))
  rememberRelayToken(token)
  closeFileRooms()
  const session = newSession({ port, roomId, mode })
  setCollabSession(session)
  workspaceCollab.attach(session)
  if (mode === 'host') session.stops.push(startWorkspacePublisher(session))
  else await joinWorkspace(session)
  session.stops.push(startFileSharing(session), startPresencePublisher(session), startPresence(session))
  controlCollab.attach(session)
  if (mode === 'host') startHostServices(session)
  else session.stops.push(watchHost(session))
  collabStatus.merge({ phase: mode === 'host' ? 'hosting' : 'joined', roomId, port, error: null, followEnabled: true })
  return { port, roomId, mode }
}

let isStarting = false
/** Shares the open project with other windows, or joins the one that most windows are in. */
export async function startCollabSession(mode: CollabRole): Promise<SessionPlace> {
  if (!isLiveCollabEnabled()) throw new Error('Live collaboration is currently disabled.')
  if (getCollabSession() || isStarting)
    throw new Error('A collab session is already active — call leaveCollabSession() first.')
  const relay = relayOfHost()
  if (!relay) throw new Error('Live collaboration is unavailable in this build.')
  isStarting = true
  try {
    return await start(relay, mode)
  } catch (error) {
    leaveCollabSession()
    collabStatus.merge({ phase: 'error', mode, error: error instanceof Error ? error.message : String(error) })
    throw error
  } finally {
    isStarting = false
  }
}

/** Ends this window's part in the session. The others go on, and the host's files stay as they are. */
export function leaveCollabSession(): void {
  const session = getCollabSession()
  if (!session) return
  setCollabSession(null)
  for (const stop of session.stops.toReversed()) stop()
  controlCollab.detach()
  closeFileRooms()
  try {
    workspaceCollab.getAwareness()?.setLocalState(null)
  } catch {
    // The others see this window leave when its connection closes.
  }
  workspaceCollab.detach()
  if (session.mode === 'join') void unmountRemoteWorkspace()
  collabPeers.reset()
  collabStatus.reset()
}

setReplacedHandler((fileId) => {
  const session = getCollabSession()
  if (!session) return
  if (session.mode === 'join') void fetchReplacedFile(session, fileId)
  else {
    leaveCollabSession()
    collabStatus.merge({ phase: 'error', error: 'Another window shares this project now.' })
  }
})
// The documents would fall behind what the store does without them.
beforeLiveCollabEnds(leaveCollabSession)
savingPorts.openSharedFile = async (fileId) => {
  if (!getCollabSession()) return false
  const answer = await openCollabSharedFile(fileId)
  if (!answer.ok) toastService.error(answer.error)
  return answer.ok
}
