import type { CoOpState, ShowState } from '../../hooks/editorStore/audienceRecords.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { jsonValuesEqual } from '../../model/equality.ts'
import { listDestinations, ovcRescheduleAutoAdvance } from '../../presenting/console/forAudience/index.ts'
import { ovcArmDestination } from '../../presenting/console/index.ts'
import { tlAdoptMirroredTransport } from '../../presenting/timeline/index.ts'
import { getSignedInUser } from '../../services/account/index.ts'
import { errorText } from '../../services/app/errorText.ts'
import * as service from '../../services/orvane/client/index.ts'
import { writeLiveSessionPointer } from '../../services/orvane/livePointer.ts'
import { keepFormAnswers, setAnswersAside } from '../interaction/forms.ts'
import { isSessionLive, isViewer, ovEnsureToken, serviceAccess, sessionAccess } from '../session/access.ts'
import { sendAllAgain } from '../session/broadcast.ts'
import { startSessionServices } from '../session/connection.ts'
import { ovLeaveLiveSession, rememberSession, resetSessionCaches, takeSessionEnd } from '../session/lifecycle.ts'
import { followPass, forgetFollowing, showMirror } from './following.ts'
import { machineIdentity } from './machineIdentity.ts'
import {
  changeCoOp,
  driverName,
  freshCoOp,
  hostName,
  inform,
  refuse,
  startMirrorLoop,
  startWatchLoop,
} from './roles.ts'
import { parseShowState } from './showState.ts'

const { getState, setState } = useEditorStore

/** The account's services that run on other machines. Nobody has asked for it, so it never shows an error. */
export async function ovRefreshLiveElsewhere(): Promise<void> {
  if (!getSignedInUser() || getState().ovStatus !== 'idle' || !(await ovEnsureToken({ isQuiet: true }))) return
  const { sessions } = await service.listLiveSessions(serviceAccess()).catch(() => ({ sessions: [] }))
  if (getState().ovStatus === 'idle' && !jsonValuesEqual(sessions, getState().ovLiveElsewhere))
    setState({ ovLiveElsewhere: sessions })
}

export async function ovJoinLiveSession(sessionId: string): Promise<void> {
  if (isSessionLive() || !(await ovEnsureToken())) return
  service.setCoOperatorIdentity(sessionId, await machineIdentity())
  try {
    const {
      control,
      channel,
      mirror,
      shortCode,
      name,
      startedAt,
      currentByFormat = {},
      followers = [],
    } = await service.joinLiveSession(sessionAccess(sessionId))
    if (!control.coOp) {
      service.setCoOperatorIdentity(sessionId, null)
      return setState({
        ovError: 'That service is running on an older Hesk Editor. Update it on the host Mac to share control.',
      })
    }
    service.setJoinedViewer(sessionId, true)
    resetSessionCaches()
    setAnswersAside()
    setState({
      ovSession: {
        id: sessionId,
        shortCode,
        status: 'live',
        ownerId: getState().ovTokenUser?.id ?? '',
        createdAt: startedAt ?? Date.now(),
        name,
        startedAt,
      },
      ovStatus: 'live',
      ovBroadcasting: true,
      ovError: null,
      ovCurrentByFormat: currentByFormat,
      ovLiveElsewhere: [],
      ovFormSubmissions: [],
      ovCoOp: freshCoOp({
        sessionId,
        channel,
        control: { ...control, you: 'viewer' },
        mirror: parseShowState(mirror?.state),
        followers,
      }),
    })
    startSessionServices(sessionId, takeSessionEnd)
    startWatchLoop()
    await showMirror()
  } catch (error) {
    service.setCoOperatorIdentity(sessionId, null)
    if (service.statusOf(error) !== 409) setState({ ovError: `Couldn't join that service: ${errorText(error)}` })
  }
}

/** Runs only in that role. A refusal of control is told by the handler that every call shares. False when it failed. */
async function ask(
  role: 'host' | 'viewer',
  failure: string,
  call: (access: service.SessionAccess, coOp: CoOpState) => Promise<unknown>,
) {
  const { ovCoOp } = getState()
  if (ovCoOp?.control.you !== role) return false
  try {
    await call(sessionAccess(ovCoOp.sessionId), ovCoOp)
    return true
  } catch (error) {
    if (errorText(error) === 'host-present') refuse(`${hostName()} is still here. Take control instead.`)
    else if (service.statusOf(error) !== 409) refuse(`${failure} ${errorText(error)}`)
    return false
  }
}

const ASK_AGAIN_AFTER_MS = 30_000
let overdue: ReturnType<typeof setTimeout> | undefined
/** Nobody may be at the host's desk, and an answer can get lost. */
function expectAnswer(): void {
  clearTimeout(overdue)
  overdue = setTimeout(() => {
    if (!getState().ovCoOp?.requestPending) return
    changeCoOp({ requestPending: false })
    inform(`${hostName()} has not answered. You can ask again.`)
  }, ASK_AGAIN_AFTER_MS)
}

export const ovRequestControl = () =>
  ask('viewer', "Couldn't ask for control:", async (access, { control }) => {
    // First: the answer can come before this call's own.
    changeCoOp({ requestPending: true })
    inform(`Asked ${control.host.name || 'the host Mac'} for control…`)
    await service.requestControl(access).catch((error: unknown) => {
      changeCoOp({ requestPending: false, notice: null })
      throw error
    })
    expectAnswer()
  })

export const ovAnswerControlRequest = (allow: boolean) =>
  ask('host', "Couldn't answer:", async (access, { incomingRequest: request }) => {
    if (!request) return
    changeCoOp({ incomingRequest: null })
    try {
      changeCoOp({ control: (await service.answerControlRequest(access, request.requestId, allow)).control })
    } catch (error) {
      if (service.statusOf(error) !== 404) throw error
      inform(`${request.from.name || 'That Mac'}'s request expired.`)
    }
  })

export async function ovTakeControl(): Promise<void> {
  const take = async (access: service.SessionAccess) =>
    changeCoOp({ control: (await service.takeControl(access)).control })
  const [before, driver] = [getState().ovCoOp?.control, driverName()]
  if (!before || before.driving) return
  if (before.you === 'viewer') {
    await ask('viewer', "Couldn't take control:", take)
    return
  }
  const control = { ...before, driver: before.host, driving: true }
  changeCoOp({ control })
  inform(`You took control back from ${driver}.`)
  const isTaken = await ask('host', `Couldn't take control back from ${driver}:`, take)
  if (!isTaken && getState().ovCoOp?.control === control) changeCoOp({ control: before })
}

export const ovSetOnlyMe = (onlyMe: boolean) =>
  ask('host', "Couldn't change who may drive:", async (access) =>
    changeCoOp({ control: (await service.setOnlyMe(access, onlyMe)).control }),
  )

export const ovLeaveKeepRunning = () =>
  ask('host', "Couldn't hand over:", async (access) => {
    await service.leaveKeepRunning(access)
    ovLeaveLiveSession({})
    await writeLiveSessionPointer(null)
  })

/** A paired screen with a look of its own gets its pictures from the host alone. Machines that share a workspace share its outputs. */
function takeOverReceivers(mirror: ShowState | null): void {
  const isOnThere = (id: string) => mirror?.outputs.some((output) => output.id === id && output.status === 'armed')
  for (const { id, kind } of listDestinations())
    if ((kind === 'broadcast' || kind === 'ov-device') && isOnThere(id))
      void ovcArmDestination(id, { confirmedPublic: true })
}

export const ovBecomeHost = () =>
  ask('viewer', "Couldn't become host:", async (access, { sessionId }) => {
    const { publisherKey, control } = await service.becomeHost(access)
    service.setCoOperatorIdentity(sessionId, { ...(await machineIdentity()), publisherKey })
    await followPass({ isForced: true })
    const { ovCoOp } = getState()
    if (ovCoOp?.sessionId !== sessionId) return
    service.setJoinedViewer(sessionId, false)
    forgetFollowing()
    const asHost = { ...control, you: 'host' as const, driving: true, hostAway: false }
    changeCoOp({
      control: asHost,
      mirror: null,
      following: false,
      deckSync: [],
      requestPending: false,
      incomingRequest: null,
    })
    inform('This Mac is now the host. The service carries on from here.')
    startMirrorLoop(sessionId)
    ovcRescheduleAutoAdvance()
    tlAdoptMirroredTransport(ovCoOp.mirror?.transport)
    // Where the slide on air could not be found here, the phones keep it.
    resetSessionCaches({ leavesAlone: Boolean(ovCoOp.mirror?.live) && !getState().ovcLiveSlide })
    takeOverReceivers(ovCoOp.mirror)
    await Promise.all([rememberSession(), sendAllAgain(), keepFormAnswers(sessionId)])
  })

/** Plays the host's show on this machine's own outputs. When it stops they keep their last picture. */
export async function ovSetFollowing(following: boolean): Promise<void> {
  const { ovCoOp } = getState()
  if (!isViewer() || ovCoOp!.following === following) return
  forgetFollowing()
  changeCoOp({ following, deckSync: [], notice: null })
  if (!following)
    service.setFollowing(sessionAccess(ovCoOp!.sessionId), false, 0).then(
      ({ followers }) => changeCoOp({ followers }),
      () => {},
    )
  await showMirror()
}

export const ovDismissCoOpNotice = (): void => changeCoOp({ notice: null })
