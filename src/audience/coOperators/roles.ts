import type { CoOpNotice, CoOpState, ShowState } from '../../hooks/editorStore/audienceRecords.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { ovcRescheduleAutoAdvance } from '../../presenting/console/forAudience/index.ts'
import {
  becomeHost,
  joinLiveSession,
  publishShowState,
  setCoOperatorIdentity,
  setFollowing,
  setJoinedViewer,
  statusOf,
  type CoOperatorIdentity,
} from '../../services/orvane/client/index.ts'
import { isViewer, sessionAccess } from '../session/access.ts'
import { forgetFollowing, showMirror } from './following.ts'
import { machineIdentity } from './machineIdentity.ts'
import { buildHostMirror } from './showState.ts'

const { getState, setState, subscribe } = useEditorStore
export const coOpTiming = { tickMs: 250, heartbeatMs: 2000, watchMs: 1000, quietMs: 8000 }

export function changeCoOp(change: Partial<CoOpState>): void {
  const { ovCoOp } = getState()
  if (ovCoOp) setState({ ovCoOp: { ...ovCoOp, ...change } })
}
const show = (tone: CoOpNotice['tone']) => (text: string) => changeCoOp({ notice: { text, tone } })
export const inform: (text: string) => void = show('info')
export const refuse: (text: string) => void = show('refused')
export const hostName = (): string => getState().ovCoOp?.control.host.name || 'The host Mac'
export const driverName = (): string => getState().ovCoOp?.control.driver?.name || hostName()

let stopLoop = () => {}
let lastCommand: ShowState['lastCommand']
export const noteCommandResult = (result: ShowState['lastCommand']): void => void (lastCommand = result)

/** The host tells its show whenever it changes, and now and then to show that it is there. */
export function startMirrorLoop(sessionId: string): void {
  stopLoop()
  lastCommand = undefined
  setState({ tlMirror: null })
  let [sentText, sentAt, isSending] = ['', 0, false]
  const tick = async () => {
    if (isSending) return
    const mirror = buildHostMirror(getState(), lastCommand)
    const text = JSON.stringify(mirror)
    if (text === sentText && Date.now() - sentAt < coOpTiming.heartbeatMs) return
    ;[sentText, sentAt, isSending] = [text, Date.now(), true]
    await publishShowState(sessionAccess(sessionId), mirror).catch((error: unknown) =>
      console.warn('[co-operator] mirror not sent:', error),
    )
    isSending = false
  }
  const timer = setInterval(() => void tick(), coOpTiming.tickMs)
  // A follower's screens should change with the room's, not a tick later.
  const end = subscribe(
    (state, before) => state.ovcLiveSlide !== before.ovcLiveSlide && queueMicrotask(() => void tick()),
  )
  stopLoop = () => {
    clearInterval(timer)
    end()
  }
}

let heardAt = 0
export const noteHostHeard = (): void => void (heardAt = Date.now())

export function startWatchLoop(): void {
  stopLoop()
  noteHostHeard()
  ovcRescheduleAutoAdvance()
  const timer = setInterval(() => {
    const { control } = getState().ovCoOp ?? {}
    if (control && !control.hostAway && Date.now() - heardAt > coOpTiming.quietMs) {
      changeCoOp({ control: { ...control, hostAway: true } })
      refuse(`${hostName()} went quiet. Become host to keep the service running from here.`)
    }
    // The last word of a host that is gone must not pull the console back from where the person is looking.
    if (!control?.hostAway) void showMirror()
  }, coOpTiming.watchMs)
  stopLoop = () => clearInterval(timer)
}

export const freshCoOp = (
  known: Pick<CoOpState, 'sessionId' | 'channel' | 'control'> & Partial<CoOpState>,
): CoOpState => ({
  mirror: null,
  notice: null,
  incomingRequest: null,
  requestPending: false,
  followers: [],
  following: false,
  deckSync: [],
  ...known,
})

export function beginHosting(sessionId: string, channel: string, { controllerId, name }: CoOperatorIdentity): void {
  const host = { controllerId, name }
  setState({
    ovCoOp: freshCoOp({
      sessionId,
      channel,
      control: { coOp: true, onlyMe: true, host, driver: host, you: 'host', driving: true },
    }),
  })
  startMirrorLoop(sessionId)
}

/** After a restart. The publisher's key is kept nowhere, so it is asked for anew. False when another machine is host by now. */
export async function reclaimHosting(sessionId: string): Promise<boolean> {
  const own = await machineIdentity()
  setCoOperatorIdentity(sessionId, own)
  try {
    const { channel, control: before, followers = [] } = await joinLiveSession(sessionAccess(sessionId))
    if (before.host.controllerId !== own.controllerId) return false
    const { publisherKey, control } = await becomeHost(sessionAccess(sessionId))
    setCoOperatorIdentity(sessionId, { ...own, publisherKey })
    setState({ ovCoOp: freshCoOp({ sessionId, channel, control, followers }) })
    startMirrorLoop(sessionId)
    return true
  } catch (error) {
    // A service without co-operators has no other host.
    if (statusOf(error) === 404) return true
    throw error
  }
}

/** Another machine carries the session on: it is not this one's to end any more. */
export async function isHostedElsewhere(sessionId: string): Promise<boolean> {
  const own = await machineIdentity()
  setCoOperatorIdentity(sessionId, own)
  try {
    const { host } = (await joinLiveSession(sessionAccess(sessionId))).control
    return host.controllerId !== undefined && host.controllerId !== own.controllerId
  } catch (error) {
    // A service without co-operators has no other host.
    if (statusOf(error) === 404) return false
    throw error
  }
}

export function endCoOperating(): void {
  const { ovCoOp } = getState()
  stopLoop()
  forgetFollowing()
  if (!ovCoOp) return
  if (isViewer() && ovCoOp.following) setFollowing(sessionAccess(ovCoOp.sessionId), false, 0).catch(() => {})
  setCoOperatorIdentity(ovCoOp.sessionId, null)
  setJoinedViewer(ovCoOp.sessionId, false)
  setState({ ovCoOp: null, tlMirror: null })
}
