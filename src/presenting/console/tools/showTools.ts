import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { presentationSystemApi as api } from '../../../services/presentationSystems/presentationSystemApi.ts'
import type {
  Named,
  RemoteMacro,
  RemoteMessage,
  RemoteProp,
  RemoteTimer,
  TimerOperation,
} from '../../../services/presentationSystems/records.ts'
import { consolePorts } from '../ports.ts'

/** What the other presentation program offers beside its slides. */
export interface ShowTools {
  timers: RemoteTimer[]
  messages: RemoteMessage[]
  looks: Named[]
  props: RemoteProp[]
  macros: RemoteMacro[]
}

export const isBackendConnected = (state: EditorState): boolean =>
  (state.ctrlBackendType === 'freeshow' ? state.fsStatus : state.ppStatus) === 'connected'

type Backend = [type: string, host: string, port: number]
function backend(): Backend {
  const { ctrlBackendType: type, fsHost, fsPort, ppHost, ppPort } = useEditorStore.getState()
  return type === 'freeshow' ? [type, fsHost, fsPort] : [type, ppHost, ppPort]
}

const readers = {
  timers: api.getTimers,
  messages: api.getMessages,
  looks: api.getLooks,
  props: api.getProps,
  macros: api.getMacros,
}
/** A list that can't be read is left out: older versions lack some. */
export async function readShowTools(names = Object.keys(readers) as (keyof ShowTools)[]): Promise<Partial<ShowTools>> {
  const read = await Promise.allSettled(names.map(async (name) => [name, await readers[name](...backend())] as const))
  return Object.fromEntries(read.flatMap((one) => (one.status === 'fulfilled' ? [one.value] : [])))
}

async function press(type: string, payload: object, run: (...at: Backend) => Promise<unknown>): Promise<void> {
  if (consolePorts.showControl.submitToHost(type, payload)) return
  const at = backend()
  await run(...at).catch((error: unknown) => {
    console.error(`[ctrl] ${type} failed:`, error)
    toastService.error(`${at[0] === 'freeshow' ? 'FreeShow' : 'ProPresenter'} did not take that.`)
  })
}

export const ctrlTimerOperation = (timerId: string, op: TimerOperation) =>
  press('timer_operation', { timerId, op }, (...at) => api.timerOperation(...at, timerId, op))
/** Tokens that are not given keep their text. */
export const ctrlTriggerMessage = (messageId: string, tokens: Record<string, string>) =>
  press('trigger_message', { messageId, tokens }, (...at) => api.triggerMessage(...at, messageId, tokens))
export const ctrlClearMessage = (messageId: string) =>
  press('clear_message', { messageId }, (...at) => api.clearMessage(...at, messageId))
export const ctrlClearLayer = (layer: string) =>
  press('clear_layer', { layer }, (...at) => api.clearLayer(...at, layer))
export const ctrlTriggerLook = (lookId: string) =>
  press('trigger_look', { lookId }, (...at) => api.triggerLook(...at, lookId))
export const ctrlTriggerProp = (propId: string) =>
  press('trigger_prop', { propId }, (...at) => api.triggerProp(...at, propId))
export const ctrlClearProp = (propId: string) =>
  press('clear_prop', { propId }, (...at) => api.clearProp(...at, propId))
export const ctrlTriggerMacro = (macroId: string) =>
  press('trigger_macro', { macroId }, (...at) => api.triggerMacro(...at, macroId))
