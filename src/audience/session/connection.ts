import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { jsonValuesEqual } from '../../model/equality.ts'
import { holdBusy } from '../../services/app/busyGate.ts'
import { toastService } from '../../services/app/toastService.ts'
import { getStats, ServerClock, statusOf, type AudienceSession } from '../../services/orvane/client/index.ts'
import type { ChannelMessage } from '../../services/orvane/client/realtime.ts'
import { ovHandleCoOperatorMessage } from '../coOperators/messages.ts'
import { ovRefreshFormSubmissions } from '../interaction/forms.ts'
import { ovRefreshChatQueue, ovRefreshQuestionQueue } from '../interaction/moderation.ts'
import { retryScreenSets } from '../screens/screenSet.ts'
import { baseUrl, isStillLive, isViewer, sessionAccess, sessionClock } from './access.ts'
import { catchUp } from './broadcast.ts'
import { ovRetryMediaUpload } from './liveMedia.ts'
import { handleSessionMessage, ovHandleStateEvent, takeReceivers } from './stateEvents.ts'

const { getState, setState } = useEditorStore
const POLL_EVERY_MS = 3000

/** For crowd games, which hear of their players on the host's channel and must ask again after a reconnect. */
export const connectionListeners = {
  onHostMessage: new Set<(message: ChannelMessage) => void>(),
  onConnected: new Set<() => void>(),
}

/** After a restart the answers tell of forms that are still open on the phones. */
const hasForms = ({ ovFormDefinitions, ovFormSubmissions }: ReturnType<typeof getState>) =>
  !isViewer() && (Object.keys(ovFormDefinitions).length > 0 || ovFormSubmissions.length > 0)

/** An upload gives up after seconds, and nothing but a new deck would send its pictures again. */
let hasLostConnection = false
function resendLostMedia(): void {
  const { ovMediaUpload, ovRuntimeVideo } = getState()
  if (!hasLostConnection || ovMediaUpload.state === 'uploading') return
  hasLostConnection = false
  if (ovMediaUpload.state === 'error' || ovRuntimeVideo?.notSent.length) void ovRetryMediaUpload()
}

async function poll(sessionId: string, onEnded: (session: AudienceSession) => void): Promise<void> {
  const end = (session: AudienceSession) => {
    // Nobody has pressed "End" here: without a word they would go on for phones that no longer follow.
    if (!isViewer())
      toastService.warning('The session was ended elsewhere. Phones and paired screens no longer follow.', 10_000)
    onEnded(session)
  }
  try {
    const { session, connected, receivers } = await getStats(sessionAccess(sessionId))
    if (!isStillLive(sessionId)) return
    if (session.status === 'ended') return end(session)
    const { currentQuestion, ...ovSession } = session
    const state = getState()
    if (!jsonValuesEqual(ovSession, state.ovSession)) setState({ ovSession })
    if (connected !== state.ovConnectedCount) setState({ ovConnectedCount: connected })
    if (currentQuestion !== undefined && !jsonValuesEqual(currentQuestion, state.ovCurrentQuestion))
      setState({ ovCurrentQuestion: currentQuestion })
    takeReceivers(receivers)
    // The service answers: what it missed goes now.
    void catchUp()
    resendLostMedia()
    retryScreenSets()
    await Promise.all([ovRefreshQuestionQueue(), ovRefreshChatQueue(), hasForms(state) && ovRefreshFormSubmissions()])
  } catch (error) {
    console.warn('[orvane] stats poll failed:', error)
    hasLostConnection ||= statusOf(error) === 0 || statusOf(error) >= 500
    if (statusOf(error) === 404 && isStillLive(sessionId)) end({ ...getState().ovSession!, status: 'ended' })
  }
}

let stop = () => {}
export const stopSessionServices = (): void => stop()

/** The channels, the clock and the statistics of a session. `onEnded`: the service says that it is over. */
export function startSessionServices(sessionId: string, onEnded: (session: AudienceSession) => void): void {
  stop()
  hasLostConnection = false
  const clock = (sessionClock.current = new ServerClock({ baseUrl: baseUrl() }))
  const ends = [holdBusy('live-session'), () => clock.stop()]
  let [isStopped, timer]: [boolean, ReturnType<typeof setTimeout> | undefined] = [false, undefined]
  stop = () => {
    isStopped = true
    clearTimeout(timer)
    for (const end of ends.splice(0)) end()
  }
  const pollAgainAndAgain = async () => {
    await poll(sessionId, onEnded)
    if (!isStopped) timer = setTimeout(() => void pollAgainAndAgain(), POLL_EVERY_MS)
  }
  const connect = async () => {
    const { startPresenterWs } = await import('../../services/orvane/client/realtime.ts')
    const channel = getState().ovCoOp?.channel
    if (isStopped) return
    const handlers = {
      onSessionMessage: handleSessionMessage,
      onStateMessage: ovHandleStateEvent,
      onHostMessage: (message: ChannelMessage) =>
        connectionListeners.onHostMessage.forEach((listener) => listener(message)),
      onConnected: () => connectionListeners.onConnected.forEach((listener) => listener()),
      ...(channel && { coOperator: { channel, onMessage: ovHandleCoOperatorMessage } }),
    }
    ends.push(startPresenterWs(() => sessionAccess(sessionId), handlers))
  }
  void Promise.all([clock.start(), connect(), pollAgainAndAgain()])
}
