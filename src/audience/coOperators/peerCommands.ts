import { create } from 'zustand'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { isRecord } from '../../model/equality.ts'
import { isBackendConnected } from '../../presenting/console/forAudience/index.ts'
import { errorText } from '../../services/app/errorText.ts'
import { toastService } from '../../services/app/toastService.ts'
import { controlAudit } from '../../services/collab/controlAudit.ts'
import { controlCollab, type ControlCollabController } from '../../services/collab/controlCollab.ts'
import type { ControlCommandEntry } from '../../services/collab/controlRecords.ts'
import { findRemoteCommand, type RemoteCommandSpec } from './remoteCommands.ts'

const timing = { maxAgeMs: 10_000, pruneAfterMs: 60_000, answerWithinMs: 8000 }

interface Settlement {
  status: 'ok' | 'error' | 'denied' | 'expired'
  error?: string
}
interface RemoteCommandAttribution {
  peerId: number
  peerName: string
  label: string
  outcome: 'ok' | 'error'
  /** Milliseconds. */
  ts: number
}
/** The newest press that came from another window. */
export const useRemoteAttribution = create<{ last: RemoteCommandAttribution | null }>(() => ({ last: null }))

export function decideRemoteCommand(
  { command, args, ts }: ControlCommandEntry,
  now: number,
  hasGrant: boolean,
): Settlement | RemoteCommandSpec {
  const spec = findRemoteCommand(command)
  if (!hasGrant) return { status: 'denied', error: 'Control access is not granted.' }
  if (now - ts > timing.maxAgeMs) return { status: 'expired' }
  if (!spec) return { status: 'denied', error: `Unknown command: ${command}` }
  const given = args ?? {}
  return isRecord(given) && spec.validateArgs(given)
    ? spec
    : { status: 'denied', error: 'Invalid arguments for this command.' }
}

async function dispatch(
  spec: RemoteCommandSpec,
  args: unknown,
  peer: Pick<RemoteCommandAttribution, 'peerId' | 'peerName'>,
): Promise<Settlement> {
  const state = useEditorStore.getState()
  const tell = (outcome: RemoteCommandAttribution['outcome']) =>
    useRemoteAttribution.setState({ last: { ...peer, label: spec.label, outcome, ts: Date.now() } })
  try {
    if (spec.requiresBackend && !isBackendConnected(state))
      throw new Error(`${state.ctrlBackendType === 'freeshow' ? 'FreeShow' : 'ProPresenter'} is not connected.`)
    await spec.run(isRecord(args) ? args : {}, {})
    tell('ok')
    return { status: 'ok' }
  } catch (failure) {
    const error = errorText(failure, 'unknown error')
    tell('error')
    toastService.warning(`${peer.peerName}'s "${spec.label}" failed: ${error}`)
    return { status: 'error', error }
  }
}

/** Plays the presses of the window that was granted control, each once. Answers how to stop. */
export function startRemoteCommandProcessor(
  isHost: () => boolean,
  controller: ControlCollabController = controlCollab,
): () => void {
  const taken = new Map<string, Settlement | null>()
  const play = async (entry: ControlCommandEntry) => {
    const { cmdId, peerId, command, args } = entry
    taken.set(cmdId, null)
    const actor =
      controller.getControlGrantSnapshot().grantedPeers.find((peer) => peer.peerId === peerId)?.displayName ||
      `Peer ${peerId}`
    const decided = decideRemoteCommand(entry, Date.now(), controller.hasControlGrant(peerId))
    const settlement = 'run' in decided ? await dispatch(decided, args, { peerId, peerName: actor }) : decided
    taken.set(cmdId, settlement)
    controller.writeCommandResult(cmdId, { ...settlement, processedAt: Date.now() })
    controlAudit.record({ actor, actorPeerId: peerId, event: 'command', peerId, command, result: settlement.status })
  }
  return controller.onCommandsChanged(() => {
    if (!isHost()) return
    for (const entry of controller.getControlCommandsSnapshot().filter(({ status }) => status === 'pending')) {
      const before = taken.get(entry.cmdId)
      if (before) controller.writeCommandResult(entry.cmdId, { ...before, processedAt: Date.now() })
      else if (before === undefined) void play(entry)
    }
    controller.pruneSettledCommands(timing.pruneAfterMs)
  })
}

/** From a window that joined. It never fails: the answer says what became of the press. */
export function submitRemoteCommand(
  command: string,
  args: unknown,
  controller: ControlCollabController = controlCollab,
) {
  const cmdId = controller.submitCommand(command, args)
  return new Promise<{ status: string; error?: string | undefined }>((resolve) => {
    const finish = (answer: { status: string; error?: string | undefined }) => {
      clearTimeout(timer)
      end()
      resolve(answer)
    }
    const look = () => {
      const entry = controller.getControlCommandsSnapshot().find((one) => one.cmdId === cmdId)
      if (entry && entry.status !== 'pending') finish(entry)
    }
    const giveUp = () =>
      finish({ status: 'timeout', error: controller.isHostPresent() ? 'No response from host.' : 'Host disconnected.' })
    const timer = setTimeout(giveUp, timing.answerWithinMs)
    const end = controller.onCommandsChanged(look)
    look()
  })
}

export function submitToHost(command: string, args: unknown): void {
  void submitRemoteCommand(command, args).then(
    ({ status, error }) => status !== 'ok' && toastService.warning(error ?? 'That press came too late.'),
  )
}
