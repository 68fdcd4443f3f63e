import {
  decideFollowNavigation,
  shouldApplySelection,
  shouldFollowRemoteContext,
  stampOfContext,
  stampOfSelection,
  type ActiveContext,
  type FollowTracker,
  type SelectionPresence,
  type Stamp,
} from '../../services/collab/followRules.ts'
import { workspaceCollab } from '../../services/collab/workspaceCollab.ts'
import { leaveOpenSlide } from '../saving/openFileView.ts'
import { slidesOfFile } from '../saving/fileContent.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { useStaffStatus } from '../useStaffStatus.ts'
import { collabStatus, isCurrentSession, type CollabSession } from './currentSession.ts'
import { addressOf, placeOf } from './editorPlace.ts'
import { joinFileRoom } from './fileRooms.ts'
import { loadSharedFileIntoStore } from './sharedFile.ts'

const { getState: get } = useEditorStore
const followTiming = { pollMs: 50, fileWaitMs: 3000, slideWaitMs: 1500 }

interface PeerPlace {
  activeContext?: ActiveContext | null
  selection?: SelectionPresence | null
}
/** Calls `look` for every other peer, now and whenever presence changes. */
function watchPeers(session: CollabSession, look: (peerId: number, place: PeerPlace) => void) {
  const awareness = workspaceCollab.getAwareness()!
  const ownId = workspaceCollab.getClientId()
  const check = () => {
    for (const [peerId, state] of awareness.getStates() as Map<number, PeerPlace>)
      if (peerId !== ownId && isCurrentSession(session)) look(peerId, state)
  }
  awareness.on('change', check)
  queueMicrotask(check)
  return () => awareness.off('change', check)
}

export function followRemoteNavigation(session: CollabSession): () => void {
  const tracker: FollowTracker = { seen: new Map(), hasLanded: false }
  return watchPeers(session, (peerId, { activeContext }) => {
    const context = shouldFollowRemoteContext({
      tracker,
      mode: session.mode,
      peerId,
      context: activeContext ?? null,
      lastStamp: session.navStamp,
      local: placeOf(get()),
      followEnabled: collabStatus.get().followEnabled,
    })
    if (context) void applyRemoteContext(session, context, stampOfContext(context))
  })
}
export function followRemoteSelection(session: CollabSession): () => void {
  return watchPeers(session, (_peerId, { selection }) => {
    if (selection) applyRemoteSelection(session, selection)
  })
}

async function waitUntil(session: CollabSession, isThere: () => boolean, waitMs: number): Promise<boolean> {
  const end = Date.now() + waitMs
  while (!isThere() && Date.now() < end && isCurrentSession(session))
    await new Promise((resolve) => setTimeout(resolve, followTiming.pollMs))
  return isThere()
}

/** On a guest: the file that the other one is in. */
async function followIntoFile(session: CollabSession, fileId: string): Promise<void> {
  const listed = () => get().files.find((file) => file.id === fileId)
  if (!(await waitUntil(session, () => Boolean(listed()), followTiming.fileWaitMs)) || !isCurrentSession(session))
    return
  // Documents are not shared: the wait for its slides would hold up the next step that the other one takes.
  if (listed()?.fileType === 'document') return
  leaveOpenSlide(get)
  const doc = await joinFileRoom(fileId, session.port, session.roomId)
  if (doc && isCurrentSession(session)) loadSharedFileIntoStore(fileId, doc)
}

const slideIdsHere = (): Set<string> => {
  const state = get()
  return new Set(state.activeFileId ? slidesOfFile(state, state.activeFileId).map((slide) => slide.id) : [])
}

async function goTo(session: CollabSession, remote: ActiveContext): Promise<void> {
  if (session.mode === 'join' && remote.fileId && remote.fileId !== get().activeFileId)
    await followIntoFile(session, remote.fileId)
  // Whoever adds a slide goes there at once; the slide itself takes a little longer.
  if (remote.slideId && remote.fileId === get().activeFileId)
    await waitUntil(session, () => slideIdsHere().has(remote.slideId!), followTiming.slideWaitMs)
  if (!isCurrentSession(session)) return
  const state = get()
  const { apply } = decideFollowNavigation({
    remote,
    local: placeOf(state),
    slideIds: slideIdsHere(),
    formatIds: new Set(state.availableFormats.map((format) => format.id)),
    fileIds: new Set(state.files.map((file) => file.id)),
    mode: session.mode,
    mayShowWebsite: useStaffStatus.getState().status === 'staff',
  })
  const { editorMode, slideId, languageCode, formatId, snapshotId } = apply
  if (editorMode) get().setEditorMode(editorMode)
  if (slideId) await get().setActiveSlide(slideId)
  if (languageCode ?? formatId ?? snapshotId)
    get().switchToVariant({
      ...(languageCode && { languageCode }),
      ...(formatId && { formatId }),
      ...(snapshotId && { snapshotId }),
    })
}

export async function applyRemoteContext(session: CollabSession, ctx: ActiveContext, stamp: Stamp): Promise<void> {
  if (!isCurrentSession(session)) return
  if (session.slideTransitionInFlight) {
    session.pendingRemoteContext = { ctx, stamp }
    return
  }
  session.slideTransitionInFlight = true
  session.remoteNavigation = stamp
  try {
    await goTo(session, ctx)
  } catch (error) {
    console.warn('[collab] could not follow:', error)
  } finally {
    session.slideTransitionInFlight = false
    session.remoteNavigation = null
  }
  const { pendingRemoteContext: next, pendingRemoteSelection: selection } = session
  session.pendingRemoteContext = session.pendingRemoteSelection = null
  if (selection) applyRemoteSelection(session, selection)
  if (next) await applyRemoteContext(session, next.ctx, next.stamp)
}

export function applyRemoteSelection(session: CollabSession, selection: SelectionPresence): void {
  if (!isCurrentSession(session)) return
  if (session.slideTransitionInFlight) {
    session.pendingRemoteSelection = selection
    return
  }
  const { followEnabled } = collabStatus.get()
  if (!shouldApplySelection({ followEnabled, selection, local: addressOf(get()), lastStamp: session.selStamp })) return
  session.remoteSelection = session.selStamp = stampOfSelection(selection)
  try {
    if (selection.layerIds.length) get().selectLayers(selection.layerIds)
    else get().deselectAll()
  } finally {
    session.remoteSelection = null
  }
}
