import type * as Records from './records.ts'
import { at, inSession, type SessionAccess } from './request.ts'

export const sendChatMessage = (access: SessionAccess, text: string) => inSession(access, 'POST', '/chat', { text })
export const deleteChatMessage = (access: SessionAccess, eventId: string) =>
  inSession(access, 'DELETE', at`/chat/${eventId}`)

const toPlayer = (action: string) => (access: SessionAccess, playerId: string, seconds?: number) =>
  inSession(access, 'POST', at`/players/${playerId}/${action}`, { seconds })
export const mutePlayer = toPlayer('mute')
export const unmutePlayer = toPlayer('unmute')
export const banPlayer = toPlayer('ban')
export const unbanPlayer = toPlayer('unban')

export const listModerationChat = (access: SessionAccess) =>
  inSession<{ items: Records.HeldChatMessage[] }>(access, 'GET', '/moderation/chat')
export const decideModerationChat = (access: SessionAccess, eventId: string, action: 'approve' | 'reject') =>
  inSession(access, 'POST', at`/moderation/chat/${eventId}`, { action })
export const listModerationQuestions = (access: SessionAccess) =>
  inSession<{ items: Records.QuestionItem[] }>(access, 'GET', '/moderation/questions')
export const decideModerationQuestion = (
  access: SessionAccess,
  eventId: string,
  action: 'approve' | 'dismiss' | 'clear',
  showName?: boolean,
) =>
  inSession<{ item?: Records.QuestionItem }>(access, 'POST', at`/moderation/questions/${eventId}`, { action, showName })

export const pushPoll = (access: SessionAccess, poll: Records.TriviaQuestion) =>
  inSession(access, 'POST', '/polls', poll, { publishes: true })
export const endPoll = (access: SessionAccess, pollId: string) => inSession(access, 'POST', at`/polls/${pollId}/end`)
export const showStandings = (access: SessionAccess, final: boolean) =>
  inSession(access, 'POST', '/standings', { final })
export const hideStandings = (access: SessionAccess) => inSession(access, 'DELETE', '/standings')
export const resetTriviaScores = (access: SessionAccess) => inSession(access, 'POST', '/scores/reset', {})
export const randomizerStart = (access: SessionAccess, durationMs?: number) =>
  inSession(access, 'POST', '/randomizer', { durationMs })
export const randomizerClear = (access: SessionAccess) => inSession(access, 'DELETE', '/randomizer')

const toGame =
  <Body extends object, Answer = void>(path: string) =>
  (access: SessionAccess, body: Body) =>
    inSession<Answer>(access, 'POST', `/game${path}`, body)
/** The epoch tells this opening's news from those of an earlier one. */
export const crowdGameOpen = toGame<
  { gameId: string; version?: string | undefined },
  { game: { epoch: unknown; path?: string }; roster?: unknown }
>('')
export const crowdGameState = toGame('/state')
export const crowdGameOutcome = toGame('/outcome')
export const crowdGameClose = toGame<{ epoch: unknown }>('/close')
export const crowdGameHostSubscribe = (access: SessionAccess) => inSession(access, 'POST', '/game/host-subscribe', {})

export const openForm = (access: SessionAccess, formId: string, form: Records.OpenForm) =>
  inSession(access, 'POST', at`/forms/${formId}`, form)
export const closeForm = (access: SessionAccess, formId: string) => inSession(access, 'DELETE', at`/forms/${formId}`)
export const listFormSubmissions = (access: SessionAccess) =>
  inSession<{ submissions: Records.FormSubmission[] }>(access, 'GET', '/form-submissions')

export const refreshDevices = (access: SessionAccess) => inSession(access, 'POST', '/refresh-devices')
export const mintOperatorToken = (access: SessionAccess, grant: { fileId?: string; label?: string }) =>
  inSession<{ token: string; grant: Records.OperatorGrant }>(access, 'POST', '/operator-tokens', grant)
export const listOperatorTokens = (access: SessionAccess) =>
  inSession<{ tokens: Records.OperatorGrant[]; scopes: string[] }>(access, 'GET', '/operator-tokens')
export const revokeOperatorToken = (access: SessionAccess, grantId: string) =>
  inSession(access, 'DELETE', at`/operator-tokens/${grantId}`)

const payloadsUnderWay = new Map<string, Promise<void>>()
/** The same notes, while they are on their way, are sent once. */
export function putPresenterPayload(
  access: SessionAccess,
  fileId: string,
  payload: Records.PresenterPayload,
): Promise<void> {
  const key = `${access.sessionId}:${fileId}:${JSON.stringify(payload)}`
  const sent =
    payloadsUnderWay.get(key) ??
    inSession(access, 'PUT', at`/presenter/${fileId}`, payload).finally(() => payloadsUnderWay.delete(key))
  payloadsUnderWay.set(key, sent)
  return sent
}

export const CHAT_HISTORY_CAP = 200
const REACTION_HISTORY_CAP = 50
export const REACTION_OVERLAY_HOLD_MS = 3000

export const sortChatMessages = (messages: readonly Records.ChatMessage[]): Records.ChatMessage[] =>
  messages.toSorted((a, b) => a.at - b.at || (a.seq ?? 0) - (b.seq ?? 0))
/** History comes again at every reconnect: a message is kept once. */
export const appendChatMessage = (messages: Records.ChatMessage[], message: Records.ChatMessage) =>
  messages.some(({ id }) => id === message.id)
    ? messages
    : sortChatMessages([...messages, message]).slice(-CHAT_HISTORY_CAP)
export const appendReactionEvent = (events: Records.ReactionEvent[], event: Records.ReactionEvent) =>
  events.some(({ id }) => id === event.id) ? events : [...events, event].slice(-REACTION_HISTORY_CAP)
