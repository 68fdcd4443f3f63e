import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { isRecord } from '../../model/equality.ts'
import { toastService } from '../../services/app/toastService.ts'
import {
  setCoOperatorIdentity,
  setJoinedViewer,
  type CoOpControl,
  type Follower,
  type Machine,
} from '../../services/orvane/client/index.ts'
import type { ChannelMessage } from '../../services/orvane/client/realtime.ts'
import { writeLiveSessionPointer } from '../../services/orvane/livePointer.ts'
import { forgetTriviaGame } from '../interaction/trivia.ts'
import { isViewer } from '../session/access.ts'
import { stopPublishing } from '../session/broadcast.ts'
import { showMirror } from './following.ts'
import { machineIdentity, ownControllerId } from './machineIdentity.ts'
import { handleControlCommand, takeCommandResult } from './relay.ts'
import { changeCoOp, driverName, hostName, inform, noteHostHeard, refuse, startWatchLoop } from './roles.ts'
import { parseShowState } from './showState.ts'

const { getState } = useEditorStore
const machineIn = (value: unknown): Machine | undefined => (isRecord(value) ? value : undefined)

function takeShowState({ state }: ChannelMessage): void {
  const mirror = isViewer() && parseShowState(state)
  if (!mirror) return
  const { control, notice } = getState().ovCoOp!
  noteHostHeard()
  changeCoOp({
    mirror,
    ...(control.hostAway && {
      control: { ...control, hostAway: false },
      notice: notice?.tone === 'refused' ? null : notice,
    }),
  })
  takeCommandResult(mirror.lastCommand)
  void showMirror()
}

function yieldHostRole(control: CoOpControl): void {
  const { sessionId } = getState().ovCoOp!
  setJoinedViewer(sessionId, true)
  void machineIdentity().then((identity) => setCoOperatorIdentity(sessionId, identity))
  void writeLiveSessionPointer(null)
  changeCoOp({ control: { ...control, you: 'viewer' }, incomingRequest: null })
  inform(`${control.host.name || 'Another Mac'} became host. This Mac now watches.`)
  forgetTriviaGame()
  stopPublishing()
  startWatchLoop()
}

/** Every machine gets the same message, and works out for itself whether it drives. */
function takeControlMessage(message: ChannelMessage): void {
  const before = getState().ovCoOp!.control
  const [host = before.host, driver] = [machineIn(message['host']), machineIn(message['driver'])]
  const flag = (name: 'coOp' | 'onlyMe') => (typeof message[name] === 'boolean' ? message[name] : before[name])
  const driving = driver?.controllerId === ownControllerId()
  const control = {
    coOp: flag('coOp'),
    onlyMe: flag('onlyMe'),
    host,
    driver,
    you: before.you,
    driving,
    hostAway: message['hostAway'] === true,
  }
  if (before.you === 'host' && host.controllerId && host.controllerId !== ownControllerId())
    return yieldHostRole(control)
  changeCoOp({ control })
  if (before.you === 'host' || host.controllerId === ownControllerId()) return
  if (message['reason'] === 'host-left')
    inform(`${hostName()} left. The service is still running — Become host to carry on from here.`)
  if (message['reason'] !== 'host-changed') return
  noteHostHeard()
  inform(`${host.name || 'Another Mac'} is now the host.`)
}

export function ovHandleCoOperatorMessage(message: ChannelMessage): void {
  const { ovCoOp } = getState()
  const { type, sessionId = ovCoOp?.sessionId, requestId, followers } = message
  if (!ovCoOp || sessionId !== ovCoOp.sessionId) return
  if (type === 'show-state') takeShowState(message)
  if (type === 'control') takeControlMessage(message)
  if (type === 'followers' && Array.isArray(followers))
    changeCoOp({ followers: followers.filter(isRecord) as unknown as Follower[] })
  if (type === 'control-command' && !isViewer()) void handleControlCommand(message)
  if (type === 'control-request' && !isViewer() && typeof requestId === 'string') {
    const from = machineIn(message['from']) ?? {}
    changeCoOp({ incomingRequest: { requestId, from } })
    // The question itself may be scrolled away, or the editor on another screen.
    toastService.info(`${from.name || 'Another Mac'} asks for control`)
  }
  if (type !== 'control-request-answer' || machineIn(message['to'])?.controllerId !== ownControllerId()) return
  changeCoOp({ requestPending: false, notice: null })
  if (message['allow'] !== true) inform(`${hostName()} kept control.`)
}

/** The service refused a call, and says who has control: a message about that was missed. */
export function takeControlRefusal({ control }: { control: CoOpControl | null }): void {
  if (!getState().ovCoOp) return
  const wasHost = !isViewer()
  if (control) takeControlMessage({ ...control })
  if (!wasHost) refuse(`${driverName()} is driving.`)
}
