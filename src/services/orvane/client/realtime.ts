import { Centrifuge } from 'centrifuge'
import { CHAT_HISTORY_CAP } from './interactionCalls.ts'
import type { ChatMessage } from './records.ts'
import type { SessionAccess } from './request.ts'
import { subscribePresenter } from './sessionCalls.ts'

export type ChannelMessage = Record<string, unknown>
type Handler = (message: ChannelMessage) => void
export interface PresenterHandlers {
  onSessionMessage: Handler
  onStateMessage?: Handler
  onHostMessage?: Handler
  /** At the first connection and at every later one. */
  onConnected?: () => void
  coOperator?: { channel: string; onMessage: Handler }
}

export const wsUrlFromBaseUrl = (baseUrl: string): string => `${baseUrl.replace(/^http/, 'ws')}/connection/websocket`

interface ChatPublication {
  type?: string
  eventId?: string
  playerId?: string
  serverTs?: number
  payload?: { text?: string; displayName?: string; pending?: boolean; deleted?: boolean; seq?: number; flag?: string }
}
/** A held message is only announced: its words are in the queue that the operator reads. */
export function chatSessionMessage(publication: ChatPublication): ChannelMessage | null {
  const {
    type,
    eventId,
    playerId,
    serverTs,
    payload: { text, displayName, pending, deleted, seq, flag } = {},
  } = publication
  if (type !== 'chat') return null
  if (deleted) return eventId ? { type: 'chat.delete', eventId } : null
  if (pending) return { type: 'chat.pending' }
  if (typeof text !== 'string' || !text) return null
  const message: ChatMessage = {
    id: eventId ?? `${playerId}-${serverTs}`,
    // Only the service says who the host is: anybody can choose that name.
    from: playerId === 'host' ? 'host' : (displayName === 'host' ? undefined : displayName) || playerId || 'Guest',
    text,
    at: serverTs ?? Date.now(),
    ...(seq !== undefined && { seq }),
    ...(flag && { flag }),
    ...(playerId && { playerId }),
  }
  return { type: 'chat.message', message }
}

/** Follows a session's channels until the answer is called. `access` is asked anew whenever a token is needed. */
export function startPresenterWs(access: () => SessionAccess, handlers: PresenterHandlers): () => void {
  const { baseUrl, sessionId, token } = access()
  let [isStopped, usedToken] = [false, token ?? '']
  const getToken = async () => {
    const now = access()
    const fresh = now.token === usedToken ? await now.refresh?.() : now.token
    // An empty token would end the connection for good; a failure is tried again.
    if (!fresh) throw new Error('No token')
    return (usedToken = fresh)
  }
  const client = new Centrifuge(wsUrlFromBaseUrl(baseUrl), { token: usedToken, getToken, maxReconnectDelay: 5000 })
  const guarded = (name: string, handler: Handler) => (data: unknown) => {
    try {
      if (!isStopped && typeof data === 'object' && data !== null) handler(data as ChannelMessage)
    } catch (error) {
      console.error(`[ov] ${name} handler error`, error)
    }
  }
  const follow = (name: string, channel: string, handler: Handler, hint = '') => {
    const take = guarded(name, handler)
    const subscription = client.newSubscription(channel)
    subscription.on('publication', ({ data }) => take(data))
    subscription.on('unsubscribed', ({ reason }) => {
      if (!isStopped) console.warn(`[ov] ${name} channel subscribe failed${hint}`, reason)
    })
    subscription.subscribe()
    return { subscription, take }
  }
  const { onSessionMessage, onStateMessage, onHostMessage, onConnected, coOperator } = handlers
  const newerHint = ' (server may not yet support it)'
  follow('session', `session:${encodeURIComponent(sessionId)}`, onSessionMessage)
  if (onStateMessage) follow('state', `state:${encodeURIComponent(sessionId)}`, onStateMessage, newerHint)
  if (coOperator) follow('co-operator', coOperator.channel, coOperator.onMessage)
  const takeChat = (publication: ChannelMessage) => {
    const message = chatSessionMessage(publication)
    if (message) onSessionMessage(message)
  }
  const chat = follow('chat-v2', `chat-v2:${sessionId}`, takeChat, newerHint)
  chat.subscription.on('subscribed', () => {
    chat.subscription
      .history({ limit: CHAT_HISTORY_CAP, reverse: true })
      // Oldest first, or a deleted message would come back.
      .then(({ publications }) => publications.toReversed().forEach(({ data }) => chat.take(data)))
      .catch(() => {})
  })
  client.on('publication', ({ channel, data }) => {
    if (onHostMessage && channel === `host:${sessionId}`) guarded('host', onHostMessage)(data)
  })
  client.on('connected', () => {
    if (isStopped) return
    onConnected?.()
    subscribePresenter(access()).catch((error: unknown) => console.warn('[orvane] presenter/subscribe failed:', error))
  })
  client.connect()
  return () => {
    isStopped = true
    client.disconnect()
  }
}
