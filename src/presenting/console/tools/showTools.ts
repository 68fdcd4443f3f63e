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
/** Of the program that is chosen, unless one is named. */
export function backendAt(type: string = useEditorStore.getState().ctrlBackendType): Backend {
  const { fsHost, fsPort, ppHost, ppPort } = useEditorStore.getState()
  return type === 'freeshow' ? [type, fsHost, fsPort] : [type, ppHost, ppPort]
}
export const programNameOf = (type: string): string => (type === 'freeshow' ? 'FreeShow' : 'ProPresenter')

const readers = {
  timers: api.getTimers,
  messages: api.getMessages,
  looks: api.getLooks,
  props: api.getProps,
  macros: api.getMacros,
}
/** A list that can't be read is left out: older versions lack some. */
export async function readShowTools(names = Object.keys(readers) as (keyof ShowTools)[]): Promise<Partial<ShowTools>> {
  const read = await Promise.allSettled(names.map(async (name) => [name, await readers[name](...backendAt())] as const))
  return Object.fromEntries(read.flatMap((one) => (one.status === 'fulfilled' ? [one.value] : [])))
}

let turn: Promise<unknown> = Promise.resolve()
/** In the order of the presses: two quick ones must not arrive the other way round. */
async function press(name: string, payload: object, run: (...at: Backend) => Promise<unknown>, type?: string) {
  if (consolePorts.showControl.submitToHost(name, payload)) return
  const at = backendAt(type)
  turn = turn
    .then(() => run(...at))
    .catch((error: unknown) => {
      console.error(`[ctrl] ${name} failed:`, error)
      toastService.error(`${programNameOf(at[0])} did not take that.`)
    })
  await turn
}

/** An index that is still being looked up keeps the press's place among the others. */
export const ctrlTriggerSlide = (presentationUuid: string, slideIndex: number | Promise<number>, type?: string) =>
  press(
    'trigger_slide',
    { presentationUuid, slideIndex },
    async (...at) => api.triggerSlide(...at, presentationUuid, await slideIndex),
    type,
  )
export const ctrlStep = (direction: 1 | -1, type?: string) =>
  direction === 1 ? press('ov_next', {}, api.triggerNext, type) : press('ov_prev', {}, api.triggerPrevious, type)
export const ctrlTimerOperation = (timerId: string, op: TimerOperation) =>
  press('timer_operation', { timerId, op }, (...at) => api.timerOperation(...at, timerId, op))
/** Tokens that are not given keep their text. */
export const ctrlTriggerMessage = (messageId: string, tokens: Record<string, string>) =>
  press('trigger_message', { messageId, tokens }, (...at) => api.triggerMessage(...at, messageId, tokens))
export const ctrlClearMessage = (messageId: string) =>
  press('clear_message', { messageId }, (...at) => api.clearMessage(...at, messageId))
export const ctrlClearLayer = (layer: string, type?: string) =>
  press('clear_layer', { layer }, (...at) => api.clearLayer(...at, layer), type)
export const ctrlTriggerLook = (lookId: string) =>
  press('trigger_look', { lookId }, (...at) => api.triggerLook(...at, lookId))
export const ctrlTriggerProp = (propId: string) =>
  press('trigger_prop', { propId }, (...at) => api.triggerProp(...at, propId))
export const ctrlClearProp = (propId: string) =>
  press('clear_prop', { propId }, (...at) => api.clearProp(...at, propId))
export const ctrlTriggerMacro = (macroId: string) =>
  press('trigger_macro', { macroId }, (...at) => api.triggerMacro(...at, macroId))
