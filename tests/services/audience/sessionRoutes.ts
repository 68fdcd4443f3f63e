import type * as Service from '../../../src/services/orvane/client/records.ts'
import type { LiveSnapshot } from '../../../src/services/orvane/snapshot/records.ts'
import { Refusal, type Call } from '../makerService.ts'
import type { Session } from './Session.ts'

/** A call below `/sessions/:id`. `ids` are the path's other parameters, in their order. */
export interface SessionCall<Body> extends Call {
  session: Session
  body: Body
  ids: string[]
}
export type SessionRoutes = Record<string, (call: SessionCall<never>) => unknown>
type Pushed = { presentationSnapshot: LiveSnapshot; currentByFormat?: Service.Pointers }

const SNAPSHOT_LIMIT_BYTES = 400 * 1024
const HOST_IS_GONE_AFTER_MS = 5000

const machineOf = ({ headers }: Call): Service.Machine => ({
  controllerId: headers['x-controller-id'] as string,
  name: decodeURIComponent((headers['x-controller-name'] as string | undefined) ?? ''),
})
function controlFor(call: SessionCall<unknown>): Service.CoOpControl {
  const [{ control }, { controllerId }] = [call.session, machineOf(call)]
  return {
    ...control,
    coOp: true,
    you: control.host.controllerId === controllerId ? 'host' : 'viewer',
    driving: control.driver?.controllerId === controllerId,
  }
}
function changeControl(call: SessionCall<unknown>, change: Partial<Session['control']>, reason?: string) {
  call.session.control = { ...call.session.control, ...change }
  call.session.tell('co-op', { type: 'control', coOp: true, ...call.session.control, reason })
  return { control: controlFor(call) }
}
const refusal = (call: SessionCall<unknown>, error: string) => new Refusal(409, { error, control: controlFor(call) })

/** Only the machine with the publisher's key changes what is shown. */
const asHost =
  <Body>(route: (call: SessionCall<Body>) => unknown) =>
  (call: SessionCall<Body>) => {
    if (call.session.record.status !== 'live') return new Refusal(409, { error: 'session-not-live' })
    if (call.bytes.length > SNAPSHOT_LIMIT_BYTES) return new Refusal(413, { error: 'snapshot-too-large' })
    return call.headers['x-publisher-key'] === call.session.publisherKey ? route(call) : refusal(call, 'not-host')
  }

const showRoutes: SessionRoutes = {
  'POST /start': (call: SessionCall<Pushed>) => {
    const { session, body, bytes } = call
    if (bytes.length > SNAPSHOT_LIMIT_BYTES) return new Refusal(413, { error: 'snapshot-too-large' })
    session.record.startedAt = session.now()
    session.control = { host: machineOf(call), driver: machineOf(call), onlyMe: true }
    session.publishSnapshot(body.presentationSnapshot, body.currentByFormat)
    return { publisherKey: session.publisherKey, coOperatorChannel: `co-op:${session.id}` }
  },
  'POST /snapshot': asHost<Pushed>(({ session, body }) =>
    session.publishSnapshot(body.presentationSnapshot, body.currentByFormat),
  ),
  'GET /snapshot': ({ session }) => ({ presentationSnapshot: session.snapshot }),
  'POST /advance': asHost<Extract<Service.AdvanceRequest, { mode: 'linked' }>>(
    ({ session, body: { advance, originId, showAt } }) => {
      const isKnown = Object.values(advance).every(
        ({ slideId, variantId }) => session.snapshot.slides.find(({ id }) => id === slideId)?.variants[variantId],
      )
      return isKnown ? session.point(advance, { originId, showAt }) : new Refusal(400, { error: 'unknown-slide' })
    },
  ),
  'POST /overlay': asHost<{ action: string; slideId: string }>(({ session, body }) => {
    const others = body.action === 'clear' ? [] : session.overlays.filter((id) => id !== body.slideId)
    session.overlays = body.action === 'show' ? [...others, body.slideId] : others
    session.log('overlay', body)
    session.tell('state', { ...body, type: `overlay-${body.action}` })
  }),
  'POST /background-playback': asHost(() => {}),
  'POST /end': ({ session, body }: SessionCall<Session['ending'] | undefined>) => {
    session.closePoll()
    session.ending = body ?? {}
    return Object.assign(session.record, { status: 'ended', endedAt: session.now() })
  },
  'GET /stats': ({ session }) => ({
    session: session.record,
    connected: session.players.size,
    receivers: session.receivers(),
  }),
  'PUT /manifest': asHost<Service.PreloadManifest>(({ session, body }) => {
    session.manifest = body
    return { manifestVersion: ++session.manifestVersion }
  }),
  'GET /readiness': ({ session }) => ({
    screens: [...session.reports.values()],
    attendees: { phone: { count: session.players.size } },
  }),
  'GET /record': ({ session }) => session.summarize(),
  'GET /replay': ({ session }) => {
    const { meta, runOfShow } = session.summarize()
    return {
      meta,
      runOfShow,
      events: session.events,
      presentationSnapshot: { ...session.snapshot, slides: [...session.shown.values()] },
    }
  },
  'POST /record/shares': ({ session }) => ({
    token: 'shared-totals',
    share: { id: 'share', createdAt: session.now(), expiresAt: session.now() + 86_400_000 },
  }),
  'DELETE /record/shares/:grant': () => {},
}

const interactionRoutes: SessionRoutes = {
  'PUT /settings': ({ session, body }: SessionCall<{ chat: Service.ChatSettings }>) => void (session.chat = body.chat),
  'POST /chat': ({ session, body }: SessionCall<{ text: string }>) =>
    session.say({ id: 'host', name: 'host' }, body.text),
  'DELETE /chat/:event': ({ session, ids: [eventId] }) =>
    session.tell('chat-v2', { type: 'chat', eventId, payload: { deleted: true } }),
  'POST /players/:player/:action': ({ session, ids: [id = '', action = ''] }) =>
    void session.silenced[action.startsWith('un') ? 'delete' : 'add'](id),
  'GET /moderation/chat': ({ session }) => ({ items: session.heldChat }),
  'POST /moderation/chat/:event': ({ session, ids: [eventId], body }: SessionCall<{ action: string }>) => {
    const item = session.heldChat.find((one) => one.eventId === eventId)!
    item.status = body.action === 'approve' ? 'approved' : 'rejected'
    if (item.status === 'approved') session.say(session.players.get(item.playerId)!, item.text!, eventId)
  },
  'GET /moderation/questions': ({ session }) => ({ items: session.questions }),
  'POST /moderation/questions/:event': ({
    session,
    ids: [eventId = ''],
    body: { action, showName },
  }: SessionCall<{ action: string; showName?: boolean }>) => {
    const item = session.questions.find((one) => one.eventId === eventId)!
    Object.assign(item, { status: action === 'approve' ? 'approved' : 'dismissed', showName, decidedAt: session.now() })
    const approved = {
      eventId,
      text: item.text!,
      authorName: (showName && item.displayName) || null,
      approvedAt: session.now(),
    }
    if (action === 'dismiss') return { item }
    session.record.currentQuestion = action === 'approve' ? approved : null
    session.tell(
      'state',
      action === 'approve' ? { type: 'question-approved', ...approved } : { type: 'question-cleared' },
    )
    return { item }
  },
  'POST /polls': asHost<Service.TriviaQuestion>(({ session, body }) => session.startPoll(body)),
  'POST /polls/:poll/end': ({ session, ids: [id] }) => (session.openPoll?.id === id ? session.closePoll() : undefined),
  'POST /scores/reset': ({ session }) => session.scores.clear(),
  'POST /standings': ({ session, body }: SessionCall<{ final: boolean }>) => void (session.standings = body),
  'DELETE /standings': ({ session }) => void (session.standings = null),
  'POST /randomizer': ({ session }) =>
    session.tell('state', { type: 'randomizer', phase: 'picked', winnerDeviceId: [...session.players.keys()][0] }),
  'DELETE /randomizer': ({ session }) => session.tell('state', { type: 'randomizer', phase: 'idle' }),
  'POST /forms/:form': ({ session, ids: [id = ''], body }: SessionCall<Service.OpenForm>) =>
    void session.forms.set(id, body),
  'DELETE /forms/:form': ({ session, ids: [id = ''] }) => void session.forms.delete(id),
  'GET /form-submissions': ({ session }) => ({ submissions: session.submissions }),
  'PUT /presenter/:file': () => {},
  'POST /refresh-devices': () => {},
  'GET /operator-tokens': ({ session }) => ({ tokens: session.grants, scopes: ['advance', 'notes'] }),
  'POST /operator-tokens': ({ session, body }: SessionCall<object>) => {
    session.grants.push({ ...body, id: crypto.randomUUID(), createdAt: session.now() })
    return { token: crypto.randomUUID(), grant: session.grants.at(-1) }
  },
  'DELETE /operator-tokens/:grant': ({ session, ids: [id] }) =>
    void (session.grants = session.grants.filter((grant) => grant.id !== id)),
}

const coOperatorRoutes: SessionRoutes = {
  'POST /co-op/join': (call) => {
    const { id, record, mirror, pointers, followers } = call.session
    return {
      ...record,
      control: controlFor(call),
      channel: `co-op:${id}`,
      mirror,
      currentByFormat: pointers,
      followers,
    }
  },
  'POST /co-op/state': asHost<{ state: unknown }>(({ session, body: { state } }) => {
    session.mirror = { state, at: Date.now() }
    session.tell('co-op', { type: 'show-state', sessionId: session.id, state })
  }),
  'POST /co-op/request': (call) => {
    const requestId = crypto.randomUUID()
    call.session.requests.set(requestId, machineOf(call))
    call.session.tell('co-op', { type: 'control-request', requestId, from: machineOf(call) })
  },
  'POST /co-op/answer': asHost<{ requestId: string; allow: boolean }>((call) => {
    const [to, { allow }] = [call.session.requests.get(call.body.requestId), call.body]
    if (!to) return new Refusal(404, { error: 'request-expired' })
    call.session.tell('co-op', { type: 'control-request-answer', to, allow })
    return changeControl(call, allow ? { driver: to } : {})
  }),
  'POST /co-op/take': (call) =>
    call.session.control.onlyMe && controlFor(call).you !== 'host'
      ? refusal(call, 'control-locked')
      : changeControl(call, { driver: machineOf(call) }),
  'POST /co-op/only-me': asHost<{ onlyMe: boolean }>((call) => changeControl(call, call.body)),
  'POST /co-op/leave': asHost((call) => changeControl(call, { driver: undefined, hostAway: true }, 'host-left')),
  'POST /co-op/become-host': (call) => {
    const { session } = call
    const isHostHere = !session.control.hostAway && Date.now() - (session.mirror?.at ?? 0) < HOST_IS_GONE_AFTER_MS
    if (isHostHere && controlFor(call).you !== 'host') return new Refusal(409, { error: 'host-present' })
    session.publisherKey = crypto.randomUUID()
    return {
      publisherKey: session.publisherKey,
      ...changeControl(call, { host: machineOf(call), driver: machineOf(call), hostAway: false }, 'host-changed'),
    }
  },
  'POST /co-op/following': (call: SessionCall<{ following: boolean; waiting: number }>) => {
    const [{ session, body }, machine] = [call, machineOf(call)]
    const others = session.followers.filter(({ controllerId }) => controllerId !== machine.controllerId)
    session.followers = body.following ? [...others, { ...machine, waiting: body.waiting }] : others
    session.tell('co-op', { type: 'followers', followers: session.followers })
    return { followers: session.followers }
  },
  'POST /co-op/command': (call: SessionCall<{ command: unknown }>) => {
    if (!controlFor(call).driving) return refusal(call, 'not-driver')
    const commandId = crypto.randomUUID()
    call.session.tell('co-op', {
      type: 'control-command',
      ...call.body,
      commandId,
      issuedAt: call.session.now(),
      from: machineOf(call),
    })
    return { commandId }
  },
}

/** By method and by path below the session's address. One that answers nothing answers 204. */
export const sessionRoutes: SessionRoutes = { ...showRoutes, ...interactionRoutes, ...coOperatorRoutes }
