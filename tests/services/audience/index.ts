import { createHash } from 'node:crypto'
import type * as Service from '../../../src/services/orvane/client/records.ts'
import { Refusal, startMakerService, type Call } from '../makerService.ts'
import { startChannels } from './channels.ts'
import { createScreen, joinWithPhone, type Device } from './receivers.ts'
import { Session } from './Session.ts'
import { sessionRoutes, type SessionRoutes } from './sessionRoutes.ts'

export const account = { email: 'media@church.example', password: 'sunday morning', token: 'token-of-the-account' }
type Routes = Record<string, (call: Call & { body: never; ids: string[] }) => unknown>

function findRoute<Route>(routes: Record<string, Route>, method: string, path: string): [Route, string[]] | null {
  for (const [name, route] of Object.entries(routes)) {
    const found = new RegExp(`^${name.replace(/:\w+/g, '([^/]+)')}$`).exec(`${method} ${path}`)
    if (found) return [route, found.slice(1)]
  }
  return null
}

/** The audience service on this machine, with its storage. It keeps all in memory and has no pages. */
export async function startAudienceService(moreSessionRoutes: SessionRoutes = {}) {
  const tokens = new Set<string>()
  const sessions = new Map<string, Session>()
  const devices = new Map<string, Device>()
  const stored = new Map<string, Buffer>()
  const presentations = new Map<string, { name: string; manifest: object }>()
  const trouble = { clockAheadMs: 0, hang: null as Promise<void> | null, failing: new Map<RegExp, number>() }
  const church = { identity: null as { name: string; logoUrl?: string; color?: string } | null }
  const now = () => Date.now() + trouble.clockAheadMs
  const maker = await startMakerService({ '/*': (call: Call) => answer(call) })
  const site = await startMakerService({
    '/wp-json/vty/v1/token': { token: account.token, user: { id: 1, email: account.email, displayName: 'Ann' } },
  })
  const channels = startChannels(maker.server, (token) => tokens.has(token))
  const tokenOf = ({ headers }: Call) => headers.authorization?.replace('Bearer ', '') ?? ''

  const signIn = ({ body }: { body: { token: string } }) => {
    if (body.token !== account.token) return new Refusal(401, { error: 'unknown-account' })
    const token = crypto.randomUUID()
    tokens.add(token)
    return { token, user: { id: 'church' } }
  }
  const ticketFor = (name: string) => {
    const publicUrl = `${maker.address}/store/${name}`
    return stored.has(name)
      ? { publicUrl, status: 'present', alreadyExists: true }
      : { publicUrl, uploadUrl: publicUrl, alreadyExists: false }
  }
  const ticket = ({ body }: { body: Service.UploadRequest }) => ticketFor(`${body.contentHash}.${body.ext}`)
  const read = ({ ids: [name = ''] }: { ids: string[] }) => stored.get(name) ?? new Refusal(404)
  const openRoutes: Routes = {
    'POST /auth/hesk': signIn,
    'POST /auth/wordpress': signIn,
    'GET /v1/time': () => ({ recvTs: now(), sendTs: now() }),
    'GET /store/:name': read,
    'HEAD /store/:name': read,
    'PUT /store/:name': ({ ids: [name = ''], bytes }) =>
      name.startsWith(`${createHash('sha256').update(bytes).digest('hex')}.`)
        ? void stored.set(name, bytes)
        : new Refusal(400, { error: 'wrong-hash' }),
  }
  const ofDevice =
    <Body>(act: (device: Device, body: Body) => unknown) =>
    ({ ids: [id = ''], body }: { ids: string[]; body: Body }) =>
      devices.has(id) ? act(devices.get(id)!, body) : new Refusal(404, { error: 'device-not-found' })
  const accountRoutes: Routes = {
    'POST /sessions': ({ body }: { body: { name?: string; settings: { chat: Service.ChatSettings } } }) => {
      const session = new Session(channels, now, body.name, body.settings.chat)
      return sessions.set(session.id, session) && session.record
    },
    'GET /sessions': ({ query }) => ({
      sessions: [...sessions.values()]
        .filter(({ record }) => record.startedAt && record.status === (query.get('status') ?? record.status))
        .map(({ record, control }) => ({ ...record, coOp: true, drivingName: control.driver?.name })),
    }),
    'POST /assets/resolve': ({ body }: { body: { items: Service.VerifiedItem[] } }) => ({
      results: body.items.map(({ sha256, ext }) => ticketFor(`${sha256}.${ext}`)),
    }),
    'POST /assets/upload-url': ticket,
    'POST /sessions/:id/upload-url': ticket,
    'POST /sessions/:id/presenter/subscribe': (call) => channels.subscribeFor(tokenOf(call), `host:${call.ids[0]}`),
    'GET /org/join-alias': () => {},
    'PUT /org/identity': ({ body }) => void (church.identity = body),
    'POST /org/logo-upload-url': ({ body: { hash } }: { body: { hash: string } }) => ticketFor(`${hash}.png`),
    'GET /devices': () => ({
      devices: [...devices.values()].map(({ deviceId, screenName }) => ({ deviceId, screenName })),
    }),
    'PUT /devices/:id/session': ofDevice((device, { sessionId }: { sessionId: string }) => {
      const session = sessions.get((device.sessionId = sessionId))!
      session.televisions.add(device.deviceId)
      session.tell('state', { type: 'receivers', receivers: session.receivers() })
    }),
    'PUT /devices/:id/content': ofDevice((device, body: object) => Object.assign(device, body) && { notified: true }),
    'PUT /devices/:id/screen-set': ofDevice((device, set: Device['screenSet']) => void (device.screenSet = set)),
    'GET /devices/:id/screen-set': ofDevice((device) => device.screenSet),
    'DELETE /devices/:id/screen-set': ofDevice((device) => void (device.screenSet = undefined)),
    'POST /presentations': ({
      body: { id, ...presentation },
    }: {
      body: { id?: string; name: string; manifest: object }
    }) => {
      if (id && !presentations.has(id)) return new Refusal(404)
      const own = id ?? crypto.randomUUID()
      return presentations.set(own, presentation) && { presentation: { id: own } }
    },
  }

  function route(call: Call): unknown {
    const { method, path, json } = call
    const open = findRoute(openRoutes, method, path)
    if (!open && !tokens.has(tokenOf(call))) return new Refusal(401, { error: 'token-expired' })
    const own = open ?? findRoute(accountRoutes, method, path)
    if (own) return own[0]({ ...call, body: json as never, ids: own[1] })
    const [, sessionId = '', below = ''] = /^\/sessions\/([^/]+)(.*)$/.exec(path) ?? []
    const [session, found] = [
      sessions.get(sessionId),
      findRoute({ ...sessionRoutes, ...moreSessionRoutes }, method, below),
    ]
    if (!session || !found) return new Refusal(404, session ? {} : { error: 'session-not-found' })
    return found[0]({ ...call, session, body: json as never, ids: found[1] })
  }
  async function answer(call: Call): Promise<unknown> {
    // What came while it hung is lost, as on a network that is down.
    if (trouble.hang) return trouble.hang.then(() => new Refusal(503))
    const status = [...trouble.failing].find(([pattern]) => pattern.test(`${call.method} ${call.path}`))?.[1]
    return status ? new Refusal(status) : (route(call) ?? new Refusal(204))
  }

  const newest = () => [...sessions.values()].at(-1)!
  return {
    ...maker,
    settings: {
      ...site.settings,
      HESK_AUDIENCE_ADDRESS: maker.address,
      HESK_AUDIENCE_JOIN_ADDRESS: 'https://join.example',
    },
    channels,
    sessions,
    presentations,
    church,
    stored,
    trouble,
    /** The newest. */
    session: newest,
    isLive: () =>
      Boolean(newest()?.record.startedAt) &&
      newest().record.status === 'live' &&
      channels.listenerCount(`chat-v2:${newest().id}`) > 0,
    uploadCount: () => maker.calls.filter(({ method, path }) => method === 'PUT' && path.startsWith('/store/')).length,
    phone: (name: string) => joinWithPhone(newest(), name),
    pairScreen(screenName: string) {
      const device: Device = { deviceId: crypto.randomUUID(), screenName, presentationIds: [] }
      devices.set(device.deviceId, device)
      return createScreen(device, sessions)
    },
    expireTokens(): void {
      tokens.clear()
      channels.dropAll()
    },
    /** No call is answered until the answer is called. */
    hang(): () => void {
      let release = () => {}
      trouble.hang = new Promise((resolve) => (release = resolve))
      return () => {
        trouble.hang = null
        release()
      }
    },
  }
}
export type AudienceService = Awaited<ReturnType<typeof startAudienceService>>
