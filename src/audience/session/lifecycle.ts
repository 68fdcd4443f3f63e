import { initialAudienceSession } from '../../hooks/editorStore/audienceSlice.ts'
import { runningPlaylist } from '../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { listDestinations, listGoLiveDestinations } from '../../presenting/console/forAudience/index.ts'
import { ovcDisarmDestination } from '../../presenting/console/index.ts'
import { errorText } from '../../services/app/errorText.ts'
import { getWorkspaceRoot } from '../../services/app/workspaceRoot.ts'
import { endSession, statusOf, type AudienceSession, type RunOfShowEntry } from '../../services/orvane/client/index.ts'
import { retryFailedClips } from '../../services/orvane/delivery/clips.ts'
import { writeLiveSessionPointer, type LiveSessionPointer } from '../../services/orvane/livePointer.ts'
import { savedPlaylistItemTitle } from '../../services/playlists/libraryFiles.ts'
import { endCoOperating } from '../coOperators/roles.ts'
import { keepFormAnswers } from '../interaction/forms.ts'
import { hideSessionOverlays, ovSetShowQrOnPopout } from '../interaction/overlaySlides.ts'
import { ovTriggerTriviaPoll, triviaRunner } from '../interaction/trivia.ts'
import { saveSessionRecord } from '../records/savedRecords.ts'
import { returnScreensToIdle } from '../screens/pairedScreens.ts'
import { ovcSendEndCardScreenSets, resetScreenSets } from '../screens/screenSet.ts'
import { baseUrl, forgetToken, isHeld, isSessionLive, isViewer, logFailure, sessionAccess } from './access.ts'
import { resetBroadcast, sendAllAgain } from './broadcast.ts'
import { stopSessionServices } from './connection.ts'
import { finishEndCard } from './endCard.ts'
import { showing } from './onAir.ts'
import { releasePcoLiveControl } from './pcoLive.ts'
import { resetPreload } from './preload.ts'

const { getState, setState } = useEditorStore

/** What the next launch is to do with the session. */
export async function rememberSession(given?: LiveSessionPointer['state']): Promise<void> {
  const { ovSession: session, ovBroadcasting } = getState()
  const state = given ?? (isHeld() ? 'held' : ovBroadcasting ? 'broadcasting' : 'paused')
  if (!session || isViewer()) return
  const place = { baseUrl: baseUrl(), workspaceRoot: await getWorkspaceRoot() }
  await writeLiveSessionPointer({
    version: 1,
    sessionId: session.id,
    shortCode: session.shortCode,
    startedAt: Date.now(),
    playlistId: runningPlaylist(getState())?.id,
    state,
    settings: getState().ovSessionSettings,
    openForms: getState().ovFormDefinitions,
    ...place,
  })
}

export function resetSessionCaches(options?: Parameters<typeof resetBroadcast>[0]): void {
  resetBroadcast(options)
  resetPreload()
  resetScreenSets()
  retryFailedClips()
  Object.assign(showing, { card: null, clearedOnSlideId: null })
}

/** This machine has nothing to do with the session any more, whatever became of it. */
export function ovLeaveLiveSession(after: Partial<ReturnType<typeof getState>>): void {
  stopSessionServices()
  endCoOperating()
  resetSessionCaches()
  void ovSetShowQrOnPopout(false)
  setState({ ...initialAudienceSession(), ovStatus: 'idle', ovSession: null, ...after })
  triviaRunner.reset()
  hideSessionOverlays()
  for (const { id, kind, status } of listDestinations())
    if (kind === 'broadcast' && status === 'armed') void ovcDisarmDestination(id)
}

/** The service says that it is over, at this machine's word or another's. */
export function takeSessionEnd(ovSession: AudienceSession): void {
  const wasHost = !isViewer()
  ovLeaveLiveSession({ ovSession, ovError: null, ovOrphanEndedNotice: null, ovLiveElsewhere: [] })
  if (!wasHost) return
  void writeLiveSessionPointer(null)
  void releasePcoLiveControl()
  void keepFormAnswers(ovSession.id)
  void saveSessionRecord(ovSession.id)
  void returnScreensToIdle()
}

function summarizePresentationTimers(): RunOfShowEntry[] {
  const state = getState()
  const { ovcPresentationTimerLiveItemId: liveId, ovcPresentationTimerStartedAt: startedAt } = state
  return state.ovcPresentationTimerTriggerOrder.flatMap((id, order) => {
    const item = runningPlaylist(state)?.items.find((one) => one.id === id)
    const durationMs = id === liveId && startedAt ? Date.now() - startedAt : (state.ovcPresentationTimerFrozen[id] ?? 0)
    return item ? [{ presentationItemId: id, name: savedPlaylistItemTitle(item), durationMs, order }] : []
  })
}

/** Only at the operator's own end: a session that is lost must not cut the recording off. */
function ovcFinalizeSessionLinkedRecordings(): void {
  for (const { id, kind, status } of listGoLiveDestinations())
    if (kind === 'record' && status === 'armed') void ovcDisarmDestination(id)
}

export const UNCONFIRMED_END = "Session ended locally; the server didn't confirm:"
/** A viewer only leaves. */
export async function ovEndSession(): Promise<void> {
  const { ovSession: session } = getState()
  if (!session || !isSessionLive()) return
  if (isViewer()) return ovLeaveLiveSession({})
  setState({ ovStatus: 'ending' })
  // Whether or not the service of the phones confirms the end.
  void releasePcoLiveControl()
  ovcFinalizeSessionLinkedRecordings()
  await rememberSession('ending')
  const ending = await finishEndCard()
  await ovcSendEndCardScreenSets(ending?.deck ?? null).catch(logFailure('[818] end-card screen-set push failed:'))
  try {
    takeSessionEnd(await endSession(sessionAccess(session.id), ending?.card, summarizePresentationTimers()))
  } catch (error) {
    const ovSession = { ...session, status: 'ended' as const }
    if (statusOf(error) !== 404)
      return ovLeaveLiveSession({
        ovSession,
        ovStatus: 'error',
        ovError: `${UNCONFIRMED_END} ${errorText(error)}`,
      })
    ovLeaveLiveSession({ ovSession })
    await writeLiveSessionPointer(null)
  }
}

/** While it is paused, phones keep what they show. */
export async function ovSetBroadcasting(isOn: boolean): Promise<void> {
  if (!isSessionLive() || isViewer() || isHeld() || isOn === getState().ovBroadcasting) return
  setState({ ovBroadcasting: isOn })
  // A question that came on during the pause opens now, and one that is gone closes.
  if (isOn) ovTriggerTriviaPoll(getState().ovcLiveSlide)
  await Promise.all([rememberSession(), isOn && sendAllAgain()])
}

export const ovClearError = (): void =>
  setState(({ ovStatus }) => ({ ovError: null, ...(ovStatus === 'error' && { ovStatus: 'idle' }) }))

/** The session itself goes on at the service, and the next launch takes it up again. */
export function ovSignOut(): void {
  ovLeaveLiveSession({
    ovError: null,
    ovDevices: [],
    ovDevicesStatus: 'idle',
    ovDevicesError: null,
    ovLiveElsewhere: [],
  })
  forgetToken()
}
