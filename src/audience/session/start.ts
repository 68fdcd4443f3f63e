import { initialAudienceSession } from '../../hooks/editorStore/audienceSlice.ts'
import { runningPlaylist } from '../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { listGoLiveDestinations, ovcResetPresentationTimers } from '../../presenting/console/forAudience/index.ts'
import { ovcArmDestination } from '../../presenting/console/index.ts'
import { getSignedInUser } from '../../services/account/index.ts'
import { confirmService } from '../../services/app/confirmService.ts'
import { errorText } from '../../services/app/errorText.ts'
import { getWorkspaceRoot } from '../../services/app/workspaceRoot.ts'
import {
  createSession,
  endSession,
  getStats,
  setCoOperatorIdentity,
  startSessionWithSnapshot,
  statusOf,
  type AudienceSession,
} from '../../services/orvane/client/index.ts'
import { withoutLocalAddresses } from '../../services/orvane/delivery/localAddresses.ts'
import {
  readLiveSessionPointer,
  writeLiveSessionPointer,
  type LiveSessionPointer,
} from '../../services/orvane/livePointer.ts'
import { withinServiceLimit } from '../../services/orvane/snapshot/serviceLimit.ts'
import { ovJoinLiveSession } from '../coOperators/control.ts'
import { machineIdentity } from '../coOperators/machineIdentity.ts'
import { beginHosting, isHostedElsewhere, reclaimHosting } from '../coOperators/roles.ts'
import { keepFormAnswers, setAnswersAside } from '../interaction/forms.ts'
import { showJoinCard } from '../interaction/overlaySlides.ts'
import { saveSessionRecord } from '../records/savedRecords.ts'
import { returnScreensToIdle } from '../screens/pairedScreens.ts'
import {
  baseUrl,
  isHeld,
  isSessionLive,
  isViewer,
  logFailure,
  ovEnsureToken,
  serviceAccess,
  sessionAccess,
} from './access.ts'
import { noteStartedWith, ovRepublishIfContentChanged, sendAllAgain } from './broadcast.ts'
import { startSessionServices } from './connection.ts'
import { prebuildEndCard } from './endCard.ts'
import {
  ovClearError,
  ovEndSession,
  ovSetBroadcasting,
  rememberSession,
  resetSessionCaches,
  takeSessionEnd,
  UNCONFIRMED_END,
} from './lifecycle.ts'
import { runBackgroundMediaUpload } from './liveMedia.ts'
import { buildOnAir, pointersAt, pointersOf } from './onAir.ts'
import { takePcoLiveControl } from './pcoLive.ts'
import { prepareSessionDecks, runPlaylistPrewarm } from './preload.ts'
import { restoreSessionSettings } from './settings.ts'

const { getState, setState } = useEditorStore

async function mayStart(): Promise<boolean> {
  const { ovSession, ovLiveElsewhere } = getState()
  if (isSessionLive()) {
    const title = `End current Orvane session ${ovSession!.shortCode} and start a new one?`
    if (!(await confirmService.confirm({ title, confirmLabel: 'End and start', confirmColor: 'warning' }))) return false
    await ovEndSession()
    return true
  }
  const [other] = ovLiveElsewhere
  const where = other?.drivingName ? ` on ${other.drivingName}` : ''
  const body = `"${other?.name || other?.shortCode}" is already live${where}. Starting a new service ends it. Start anyway?`
  return (
    !other ||
    confirmService.confirm({
      title: 'A service is already live',
      body,
      confirmLabel: 'Start anyway',
      confirmColor: 'warning',
    })
  )
}

const accessOfPointer = (pointer: LiveSessionPointer) => ({
  ...sessionAccess(pointer.sessionId),
  baseUrl: pointer.baseUrl,
})

/** Of a session that ended without this program. It belongs where that one ran, as do the answers to its forms. */
async function keepLateRecord({ sessionId, workspaceRoot, playlistId = '' }: LiveSessionPointer): Promise<void> {
  if (workspaceRoot !== (await getWorkspaceRoot())) return
  await Promise.all([keepFormAnswers(sessionId), saveSessionRecord(sessionId, playlistId)])
}

/** One of another workspace, or one whose end the service never confirmed. */
async function endEarlierSession(): Promise<void> {
  const earlier = getState().ovOrphanSession ?? (await readLiveSessionPointer())
  setState({ ovOrphanSession: null, ovOrphanEndedNotice: null })
  if (earlier?.baseUrl !== baseUrl()) return
  const ended = await endSession(accessOfPointer(earlier)).catch(
    logFailure(`[ov] failed to end orphaned session ${earlier.sessionId}`),
  )
  await writeLiveSessionPointer(null)
  if (!ended) return
  setState({ ovOrphanEndedNotice: `Ended your earlier session ${earlier.shortCode || earlier.sessionId}` })
  void keepLateRecord(earlier)
}

function startFailureText(error: unknown): string {
  const [status, message] = [statusOf(error), errorText(error)]
  const ofService =
    status === 401 || status === 403 ? 'auth-expired' : `${status >= 500 ? 'server-error' : 'start-failed'} ${status}`
  const reason = status ? ofService : /failed to fetch|network/i.test(message) ? 'network-failed' : 'snapshot-failed'
  return `${reason}: ${message.slice(0, 140)}`
}

/** False when the first snapshot could not be built or sent. */
async function openSession(session: AudienceSession, hold: boolean): Promise<boolean> {
  try {
    const [built, identity] = await Promise.all([buildOnAir({ isHeld: hold, goingLive: true }), machineIdentity()])
    if (built.raw.warnings) console.warn('[ov] snapshot has warnings:', built.raw.warnings)
    const initialByFormat = pointersOf(built) ?? pointersAt(built.raw, built.restingId ?? built.raw.slides[0]?.id ?? '')
    const [{ slideId } = {}] = Object.values(initialByFormat)
    const snapshot = withinServiceLimit(withoutLocalAddresses(built.raw), slideId, getState().ovcActiveOverlayIds)
    setCoOperatorIdentity(session.id, identity)
    const { publisherKey, coOperatorChannel } = await startSessionWithSnapshot(
      sessionAccess(session.id),
      snapshot,
      initialByFormat,
    )
    setCoOperatorIdentity(session.id, { ...identity, publisherKey })
    noteStartedWith(built, snapshot)
    const ovPrepare = hold ? { sessionId: session.id, phase: 'preparing' as const, decks: [] } : null
    const ovSession = { startedAt: Date.now(), ...session, status: 'live' as const }
    setAnswersAside()
    setState({
      ...initialAudienceSession(),
      ovSession,
      ovStatus: 'live',
      ovBroadcasting: !hold,
      ovPrepare,
      ovCurrentByFormat: initialByFormat,
      ovLiveElsewhere: [],
      ovFormSubmissions: [],
    })
    if (publisherKey && coOperatorChannel) beginHosting(session.id, coOperatorChannel, identity)
    if (!hold) void runBackgroundMediaUpload(built)
    return true
  } catch (error) {
    console.error('[ov] snapshot/start failed', error)
    setState({ ovStatus: 'idle', ovError: startFailureText(error) })
    return false
  }
}

const ovcArmAllEnabledDestinations = (wanted: 'ov-device' | 'broadcast') =>
  Promise.all(
    listGoLiveDestinations().flatMap(({ id, kind }) =>
      kind === wanted ? [ovcArmDestination(id, { confirmedPublic: true })] : [],
    ),
  )

function beginBroadcast(sessionId: string): void {
  ovcResetPresentationTimers()
  showJoinCard()
  void runPlaylistPrewarm(sessionId)
  void takePcoLiveControl(sessionId)
}

/**
 * After a crash "Go Live" means the session that still runs: everybody has joined that one. True when it was taken up, and
 * when the service can't be reached: then it must not be given up yet.
 */
async function takeUpOwnSession(): Promise<boolean> {
  const pointer = await readLiveSessionPointer()
  const isOwn = pointer?.baseUrl === baseUrl() && pointer.workspaceRoot === (await getWorkspaceRoot())
  if (!isOwn || pointer.state === 'ending') return false
  // The launch may take it up at the same time. Without a token no other can be started either.
  if (!(await ovEnsureToken()) || isSessionLive()) return true
  setState({ ovStatus: 'starting', ovError: null })
  const stats = await getStats(accessOfPointer(pointer)).catch((error: unknown) => {
    if (statusOf(error) !== 0) return null
    setState({ ovStatus: 'error', ovError: `Couldn't start session: ${errorText(error)}` })
    return undefined
  })
  if (stats?.session.status === 'live' && !isSessionLive())
    await resume(pointer, stats.session).catch(logFailure('[ov] the running session was not taken up:'))
  if (getState().ovStatus === 'starting') setState({ ovStatus: 'idle' })
  return isSessionLive() || stats === undefined
}

async function start(hold: boolean): Promise<void> {
  if (!isSessionLive() && (await takeUpOwnSession())) {
    if (hold || !isSessionLive() || isViewer()) return
    if (!isHeld()) return await ovSetBroadcasting(true)
  }
  const { ovPrepare, ovSessionSettings } = getState()
  if (isSessionLive() && isHeld()) {
    if (hold) return
    setState({ ovPrepare: { ...ovPrepare!, phase: 'live' }, ovBroadcasting: true })
    void Promise.all([rememberSession(), sendAllAgain()])
    return beginBroadcast(ovPrepare!.sessionId)
  }
  if (!(await mayStart()) || !(await ovEnsureToken())) return
  setState({ ovStatus: 'starting', ovError: null, ovLiveScores: {}, ovScoreNames: {} })
  try {
    await endEarlierSession()
    resetSessionCaches()
    const name = runningPlaylist(getState())?.name ?? getState().ovcActivePresentationFile?.name
    const session = await createSession(serviceAccess(), name, ovSessionSettings.chat)
    if (!(await openSession(session, hold))) return
    void rememberSession()
    startSessionServices(session.id, takeSessionEnd)
    prebuildEndCard()
    if (hold) return void ovcArmAllEnabledDestinations('ov-device').then(() => prepareSessionDecks(session.id))
    beginBroadcast(session.id)
    // The operator may have moved on while the service was asked; overlays that were on already are news to it.
    await (getState().ovcActiveOverlayIds.length > 1 ? sendAllAgain() : ovRepublishIfContentChanged())
  } catch (error) {
    setState({ ovStatus: 'error', ovError: `Couldn't start session: ${errorText(error)}` })
  }
}

let starting: Promise<void> | null = null
/** Starts a session, or takes a held one live. With `hold` its decks are sent while the audience sees nothing yet. */
export const ovStartSession = ({ hold = false } = {}): Promise<void> =>
  (starting ??= start(hold).finally(() => (starting = null)))
export const ovPrepareSession = (): Promise<void> => ovStartSession({ hold: true })

async function takeUp(pointer: LiveSessionPointer, session: AudienceSession): Promise<void> {
  const isHost = await reclaimHosting(session.id)
  // Another machine has carried the service on meanwhile.
  if (!isHost) {
    await Promise.all([writeLiveSessionPointer(null), ovJoinLiveSession(session.id)])
    return
  }
  if (pointer.settings) restoreSessionSettings(pointer.settings)
  resetSessionCaches({ leavesAlone: getState().ovcLiveSlide === null })
  setState({
    ovSession: session,
    ovStatus: 'live',
    ovError: null,
    ovBroadcasting: pointer.state === 'broadcasting',
    ovFormDefinitions: pointer.openForms ?? {},
  })
  if (pointer.state === 'held') void prepareSessionDecks(session.id)
  startSessionServices(session.id, takeSessionEnd)
  // Going live was confirmed before the crash, and the phones follow already.
  if (pointer.state === 'broadcasting') void ovcArmAllEnabledDestinations('broadcast')
  await Promise.all([ovcArmAllEnabledDestinations('ov-device'), sendAllAgain(), keepFormAnswers(session.id)])
}

let resuming: Promise<void> | null = null
/** Once, though the launch and "Go Live" may ask for it together: each would take the host's key from the other. */
const resume = (pointer: LiveSessionPointer, session: AudienceSession): Promise<void> =>
  (resuming ??= takeUp(pointer, session).finally(() => (resuming = null)))

const RESUME_RETRY_MS = 5000
/** After the start: takes up the session that this computer was running. Also ends one whose end was not confirmed. */
export async function ovReconcileLaunchSession(): Promise<void> {
  const pointer = await readLiveSessionPointer()
  const isTaken = () => getState().ovSession?.status === 'live' || starting !== null
  // "Go Live" may have failed for want of a network.
  const lookAfterStart = () => void starting?.finally(() => void ovReconcileLaunchSession())
  // A token of this service is shown to no other.
  if (pointer?.baseUrl !== baseUrl() || !getSignedInUser()) return
  if (isTaken()) return lookAfterStart()
  const forget = async () => {
    // The next session may have begun meanwhile.
    if ((await readLiveSessionPointer())?.sessionId === pointer.sessionId) await writeLiveSessionPointer(null)
  }
  try {
    if (!(await ovEnsureToken({ isQuiet: true }))) throw new Error('No token yet')
    const { session } = await getStats(accessOfPointer(pointer))
    if (isTaken()) return lookAfterStart()
    if (session.status !== 'live' || pointer.state === 'ending') {
      const isOthers = session.status === 'live' && (await isHostedElsewhere(session.id))
      if (session.status === 'live' && !isOthers) await endSession(accessOfPointer(pointer))
      if (!isOthers) void Promise.all([keepLateRecord(pointer), returnScreensToIdle()])
      if (getState().ovError?.startsWith(UNCONFIRMED_END)) ovClearError()
      return await forget()
    }
    if (pointer.workspaceRoot === (await getWorkspaceRoot())) await resume(pointer, session)
    else setState({ ovOrphanSession: { ...pointer, shortCode: session.shortCode } })
  } catch (error) {
    // After a power cut the network comes back later than this computer.
    if (statusOf(error) === 0 || statusOf(error) >= 500)
      setTimeout(() => void ovReconcileLaunchSession(), RESUME_RETRY_MS)
    // An account that ran out comes back with the next sign-in.
    else if (statusOf(error) !== 401) await forget()
  }
}
