import type { ShowState } from '../../hooks/editorStore/audienceRecords.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { isRecord } from '../../model/equality.ts'
import { errorText } from '../../services/app/errorText.ts'
import { sendControlCommand, statusOf, type CoOpCommand, type Machine } from '../../services/orvane/client/index.ts'
import type { ChannelMessage } from '../../services/orvane/client/realtime.ts'
import { isViewer, sessionAccess, sessionClock } from '../session/access.ts'
import { findRemoteCommand } from './remoteCommands.ts'
import { driverName, noteCommandResult, refuse } from './roles.ts'

const { getState } = useEditorStore
/** A press that took longer to arrive would surprise the room. */
const STALE_AFTER_MS = 5000
const REMEMBERED_COMMANDS = 200

let isLocal = false
/** For an action that this machine is to play itself. Only that one call is marked: the person's own presses still travel. */
export function runLocally<Result>(action: () => Result): Result {
  isLocal = true
  try {
    return action()
  } finally {
    isLocal = false
  }
}

function withCueAt(command: CoOpCommand, convert: (ms: number) => number): CoOpCommand {
  const opts = command.args?.['opts']
  if (!isRecord(opts) || typeof opts['cueAt'] !== 'number') return command
  return { ...command, args: { ...command.args, opts: { ...opts, cueAt: convert(opts['cueAt']) } } }
}

let turn: Promise<unknown> = Promise.resolve()
function sendPressToHost(sessionId: string, command: CoOpCommand): void {
  const pressedAt = Date.now()
  const send = async () => {
    if (Date.now() - pressedAt > STALE_AFTER_MS) throw new Error('it is too late for that press')
    await sendControlCommand(sessionAccess(sessionId), withCueAt(command, sessionClock.fromLocal))
  }
  turn = turn
    .then(send)
    .catch((error: unknown) => statusOf(error) !== 409 && refuse(`Couldn't reach the host Mac: ${errorText(error)}`))
}

/** True when this machine must not play the press itself. The host always may: the room is never locked out of its own show. */
export function ovCoOpIntercept(command: CoOpCommand): boolean {
  const { ovCoOp } = getState()
  if (isLocal || !ovCoOp || !isViewer()) return false
  if (ovCoOp.control.driving) sendPressToHost(ovCoOp.sessionId, command)
  else refuse(`${driverName()} is driving. ${ovCoOp.control.onlyMe ? 'Request' : 'Take'} control to play from here.`)
  return true
}

let toldCommandId = ''
export function takeCommandResult(result: ShowState['lastCommand']): void {
  if (!result || result.commandId === toldCommandId) return
  toldCommandId = result.commandId
  if (!result.ok && result.reason && getState().ovCoOp?.control.driving)
    refuse(`The host couldn't play that: ${result.reason}`)
}

type CoOpCommandResult = { ok: true } | { ok: false; reason: string }
const refused = (reason: string): CoOpCommandResult => ({ ok: false, reason })
export async function runCoOperatorCommand(command: unknown): Promise<CoOpCommandResult> {
  const { id = '', args = {} } = isRecord(command)
    ? withCueAt(command as unknown as CoOpCommand, sessionClock.toLocal)
    : {}
  const spec = findRemoteCommand(id)
  if (!spec) return refused('This Mac does not know that command. Update Hesk Editor.')
  if (!spec.coOp) return refused(`This Mac doesn't take "${spec.label}" from another Mac.`)
  if (!isRecord(args) || !spec.validateArgs(args)) return refused(`"${spec.label}" arrived incomplete.`)
  try {
    await spec.run(args, { mayOpenDecks: true })
    return { ok: true }
  } catch (error) {
    return refused(errorText(error))
  }
}

let played: string[] = []
export async function handleControlCommand({ command, commandId, issuedAt, from }: ChannelMessage): Promise<void> {
  const sender: Machine = isRecord(from) ? from : {}
  const isOfDriver =
    sender.controllerId !== undefined && sender.controllerId === getState().ovCoOp?.control.driver?.controllerId
  const isStale = typeof issuedAt === 'number' && sessionClock.now() - issuedAt > STALE_AFTER_MS
  if (typeof commandId !== 'string' || !isOfDriver || isStale || played.includes(commandId)) return
  played = [...played.slice(-REMEMBERED_COMMANDS), commandId]
  const result = await runCoOperatorCommand(command)
  noteCommandResult({ commandId, ...result })
  if (!result.ok) refuse(`${sender.name || 'The driver'}'s press didn't play: ${result.reason}`)
}
