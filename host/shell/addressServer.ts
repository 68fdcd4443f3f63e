import { randomBytes, timingSafeEqual } from 'node:crypto'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { Readable, type Duplex } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type { AddressAnswer, AddressHandler } from './shell.ts'

export const ownOrigin = 'http://hesk.localhost'
/** Own pages ask for it on other ports of the own address. */
export const outsidePrefix = '/@outside/'
const cookieName = 'hesk-launch'
const cookieSeconds = 365 * 86_400

export type SocketHandler = (request: IncomingMessage, socket: Duplex, head: Buffer, path: string) => void

/** The program's own address. It answers nobody without the secret of this launch. */
export interface AddressServer {
  readonly port: number
  /** To be set in the browser before the first page loads. */
  readonly cookie: { name: string; value: string; url: string; httpOnly: true; sameSite: 'Strict'; expires: number }
  serve(prefix: string, handler: AddressHandler): void
  acceptSockets(prefix: string, handler: SocketHandler): void
  /** Called when a page that says it is ours knocks without the secret. It stays outside. */
  onStranger(listener: () => void): void
  end(): Promise<void>
}

function longestPrefix<T>(handlers: Map<string, T>, path: string): [string, T] | undefined {
  const fitting = Array.from(handlers).filter(([prefix]) => path.startsWith(prefix))
  return fitting.sort(([a], [b]) => b.length - a.length)[0]
}

function splitAddress(url: string): { path: string; query: string } {
  const mark = url.indexOf('?')
  return mark < 0 ? { path: url, query: '' } : { path: url.slice(0, mark), query: url.slice(mark + 1) }
}

async function sendAnswer(response: ServerResponse, answer: AddressAnswer, confined: boolean): Promise<void> {
  response.writeHead(answer.status, {
    ...answer.headers,
    // Media and outside answers opened as a page would otherwise run their scripts as one of ours.
    ...(confined && { 'content-security-policy': 'sandbox' }),
  })
  const { body } = answer
  if (body === undefined || typeof body === 'string' || body instanceof Uint8Array) response.end(body)
  else await pipeline(body instanceof Readable ? body : Readable.from(body, { objectMode: false }), response)
}

/** Lets own pages, and only those, send and read everything. */
const acrossPorts = (answer: AddressAnswer, { headers }: IncomingMessage): AddressAnswer => ({
  ...answer,
  headers: {
    ...answer.headers,
    'access-control-allow-origin': ownOrigin,
    'access-control-allow-credentials': 'true',
    'access-control-allow-methods': headers['access-control-request-method'] ?? '',
    'access-control-allow-headers': headers['access-control-request-headers'] ?? '',
    'access-control-expose-headers': Object.keys(answer.headers ?? {}).join(),
  },
})

export async function startAddressServer(pages: AddressHandler): Promise<AddressServer> {
  const secret = randomBytes(32).toString('hex')
  const expected = Buffer.from(`${cookieName}=${secret}`)
  const handlers = new Map<string, AddressHandler>([['/', pages]])
  const socketHandlers = new Map<string, SocketHandler>()
  const openSockets = new Set<Duplex>()
  let tellStranger = () => {}

  const hasSecret = (request: IncomingMessage) =>
    (request.headers.cookie ?? '').split('; ').some((cookie) => {
      const given = Buffer.from(cookie)
      return given.length === expected.length && timingSafeEqual(given, expected)
    })

  const answerRequest = async (request: IncomingMessage, response: ServerResponse) => {
    const { path, query } = splitAddress(request.url ?? '/')
    const [prefix, handler] = longestPrefix(handlers, path)!
    const site = request.headers['sec-fetch-site']
    const isAcrossPorts = prefix === outsidePrefix && site === 'same-site'
    // The browser's question before a call carries no cookie, and its answer gives nothing away.
    if (isAcrossPorts && 'access-control-request-method' in request.headers)
      return sendAnswer(response, acrossPorts({ status: 204 }, request), true)
    // Only the address line and the host itself may ask from nowhere, and only for pages.
    if (!hasSecret(request) || !(site === 'same-origin' || isAcrossPorts || (site === 'none' && prefix === '/'))) {
      return sendAnswer(response, { status: 403, body: 'Forbidden' }, true)
    }
    const { method = 'GET', headers } = request
    const left = new AbortController()
    response.once('close', () => left.abort())
    const { signal } = left
    const answer = await handler({ method, path: path.slice(prefix.length), query, headers, body: request, signal })
    await sendAnswer(response, isAcrossPorts ? acrossPorts(answer, request) : answer, prefix !== '/')
  }

  const server = createServer((request, response) => {
    answerRequest(request, response).catch((error: NodeJS.ErrnoException) => {
      // The page gave up on the answer, as a video does with each seek.
      if (error.code === 'ERR_STREAM_PREMATURE_CLOSE' || response.destroyed) return
      console.error(`[shell] ${request.method} ${request.url} failed:`, error)
      if (response.headersSent) response.destroy()
      else response.writeHead(500).end()
    })
  })
  // An upload or a live stream may take as long as it likes.
  server.requestTimeout = 0
  server.on('upgrade', (request, socket, head) => {
    const { path } = splitAddress(request.url ?? '/')
    const found = longestPrefix(socketHandlers, path)
    socket.on('error', () => socket.destroy())
    openSockets.add(socket)
    socket.once('close', () => openSockets.delete(socket))
    const isOurs = request.headers.origin === ownOrigin
    if (isOurs && !hasSecret(request)) tellStranger()
    if (!found || !isOurs || !hasSecret(request)) socket.end('HTTP/1.1 403 Forbidden\r\n\r\n')
    else found[1](request, socket, head, path.slice(found[0].length))
  })
  await new Promise<void>((resolve, reject) => server.once('error', reject).listen(0, '127.0.0.1', resolve))

  return {
    port: (server.address() as AddressInfo).port,
    cookie: {
      name: cookieName,
      value: secret,
      url: ownOrigin,
      httpOnly: true,
      sameSite: 'Strict',
      // Without an end, the browser forgets it as soon as no window is open.
      expires: Math.floor(Date.now() / 1000) + cookieSeconds,
    },
    serve: (prefix, handler) => void handlers.set(prefix, handler),
    acceptSockets: (prefix, handler) => void socketHandlers.set(prefix, handler),
    onStranger: (listener) => void (tellStranger = listener),
    end: () =>
      new Promise((resolve) => {
        server.close(() => resolve())
        server.closeAllConnections()
        // The server waits for these too, but no longer counts them among its own.
        for (const socket of openSockets) socket.destroy()
      }),
  }
}
