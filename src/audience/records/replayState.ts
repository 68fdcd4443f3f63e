import { isRecord } from '../../model/equality.ts'
import type { ReplayEvent, SlidePointer } from '../../services/orvane/client/index.ts'
import { fieldValueText } from '../interaction/forms.ts'

export interface ReplayState {
  slidePointers: Map<string, SlidePointer>
  playerScores: Map<string, number>
  submissions: { slideId: string; playerId: string; fieldName: string; value: string }[]
  chatHistory: { eventId: string; playerId: string; text: string }[]
}
const fieldsOf = (value: unknown) => (isRecord(value) ? value : {})

function applyAction(
  state: ReplayState,
  playerId: string,
  { actionId, slideId, params, result }: ReplayEvent['payload'],
): void {
  const { fieldName, value } = fieldsOf(params)
  const { newScore } = fieldsOf(result)
  if ((actionId === 'pointsUp' || actionId === 'pointsDown') && typeof newScore === 'number')
    state.playerScores.set(playerId, newScore)
  if (actionId === 'submitInput' && typeof slideId === 'string' && typeof fieldName === 'string' && value !== undefined)
    state.submissions.push({ slideId, playerId, fieldName, value: fieldValueText(value) })
}

function applyReplayEvent(state: ReplayState, { type, payload, playerId, eventId }: ReplayEvent): void {
  const { formatId, slideId, variantId, text } = payload
  if (
    type === 'slide-change' &&
    typeof formatId === 'string' &&
    typeof slideId === 'string' &&
    typeof variantId === 'string'
  )
    state.slidePointers.set(formatId, { slideId, variantId })
  if (typeof playerId !== 'string') return
  if (type === 'chat' && typeof text === 'string' && text) state.chatHistory.push({ eventId, playerId, text })
  if (type === 'action' && playerId !== 'host' && playerId !== 'system') applyAction(state, playerId, payload)
}

/** What the session's events up to that moment had made. */
export function replayStateAt(events: readonly ReplayEvent[], serviceMs: number): ReplayState {
  const state: ReplayState = { slidePointers: new Map(), playerScores: new Map(), submissions: [], chatHistory: [] }
  for (const event of events) if (event.serverTs <= serviceMs) applyReplayEvent(state, event)
  return state
}
