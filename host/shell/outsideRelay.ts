import { request as requestPlain, type IncomingHttpHeaders, type IncomingMessage } from 'node:http'
import { request as requestSecure } from 'node:https'
import type { Duplex } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { WebSocket, WebSocketServer, type RawData } from 'ws'
import { outsidePrefix as prefix, type AddressServer } from './addressServer.ts'
import type { AddressAnswer, AddressRequest } from './shell.ts'

/** The `Origin` that an outside service wants to see, for those that refuse all others. */
export type OriginFor = (address: string) => string | undefined

/** A service that neither takes nor gives a byte for so long has failed. */
const longestSilenceMs = 60_000
/** Marks a redirect to another service, which must not get the first one's key. */
const elsewhere = 'elsewhere'
/** What may become a part of a page, but never a page or a program. */
const allowedUses = new Set(['empty', 'image', 'video', 'audio', 'track', 'font'])

const browserHeaders =
  /^(host|connection|keep-alive|te|trailer|transfer-encoding|upgrade.*|proxy-.*|cookie|origin|referer|user-agent|sec-.*|dnt|expect)$/
/** These would act on the program's own address: its cookies, its storage, a password question of the browser. */
const answerHeaders =
  /^(connection|keep-alive|transfer-encoding|set-cookie.*|clear-site-data|strict-transport-security|content-security-policy.*|cross-origin-.*|access-control-.*|www-authenticate|alt-svc|link|refresh|location|service-worker-allowed|report-to|nel)$/

const without = (headers: IncomingHttpHeaders, dropped: RegExp) =>
  Object.fromEntries(Object.entries(headers).filter(([name, value]) => value !== undefined && !dropped.test(name))) as {
    [name: string]: string | string[]
  }

function outsideAddress(path: string): URL | null {
  try {
    const address = new URL(decodeURIComponent(path))
    return /^(https?|wss?):$/.test(address.protocol) ? address : null
  } catch {
    return null
  }
}

async function ask(
  request: AddressRequest,
  address: URL,
  originFor: OriginFor,
  silenceMs: number,
): Promise<IncomingMessage> {
  const headers = without(request.headers as IncomingHttpHeaders, browserHeaders)
  if (request.query === elsewhere) delete headers.authorization
  const origin = originFor(address.href)
  if (origin) headers.origin = origin
  headers['user-agent'] = 'HeskEditor'
  const { method, signal } = request
  const send = address.protocol === 'https:' ? requestSecure : requestPlain
  const outgoing = send(address, { method, headers, signal })
  outgoing.setTimeout(silenceMs, () => outgoing.destroy(new Error('The service did not answer in time.')))
  outgoing.once('response', () => outgoing.setTimeout(0))
  const answer = new Promise<IncomingMessage>((resolve, reject) =>
    outgoing.once('response', resolve).once('error', reject),
  )
  // A service may answer, or hang up, before it has read everything; the answer decides.
  pipeline(request.body, outgoing).catch((error) => outgoing.destroy(error as Error))
  return answer
}

/** Streams of events may rest for as long as they like. */
const isEndless = (answer: IncomingMessage, address: URL) =>
  /event-stream/.test(answer.headers['content-type'] ?? '') || address.searchParams.has('chunked')

/** Only the wait for the service counts: a paused clip reads nothing for hours. */
async function* untilSilent(answer: IncomingMessage, silenceMs: number): AsyncGenerator<Uint8Array> {
  const watch = () => setTimeout(() => answer.destroy(new Error('The service fell silent.')), silenceMs)
  let limit = watch()
  try {
    for await (const part of answer) {
      clearTimeout(limit)
      yield part as Uint8Array
      limit = watch()
    }
  } finally {
    clearTimeout(limit)
  }
}

/** Redirects go back to the page's browser, which knows what to repeat and when to stop. */
function redirected(answer: IncomingMessage, from: URL): string | undefined {
  const { location } = answer.headers
  if (!location || !URL.canParse(location, from)) return undefined
  const target = new URL(location, from)
  return prefix + encodeURIComponent(target.href) + (target.origin === from.origin ? '' : `?${elsewhere}`)
}

const unreachable = (reason: string): AddressAnswer => ({
  status: 502,
  headers: { 'x-hesk-unreachable': encodeURIComponent(reason) },
})

export function relayRequests(originFor: OriginFor, silenceMs = longestSilenceMs) {
  return async (request: AddressRequest): Promise<AddressAnswer> => {
    const address = outsideAddress(request.path)
    if (!address || !allowedUses.has(String(request.headers['sec-fetch-dest'])))
      return { status: 403, body: 'Forbidden' }
    try {
      const answer = await ask(request, address, originFor, silenceMs)
      const headers = without(answer.headers, answerHeaders)
      const location = redirected(answer, address)
      const body = isEndless(answer, address) ? answer : untilSilent(answer, silenceMs)
      return { status: answer.statusCode ?? 502, headers: { ...headers, ...(location && { location }) }, body }
    } catch (error) {
      return unreachable(error instanceof Error ? error.message : String(error))
    }
  }
}

const byteLength = (data: RawData) =>
  Array.isArray(data) ? data.reduce((sum, part) => sum + part.length, 0) : data.byteLength

function join(page: WebSocket, outside: WebSocket): void {
  const pass = (from: WebSocket, to: WebSocket) => {
    from.on('message', (data, isBinary) => {
      if (to.readyState !== WebSocket.OPEN) return
      // A slow reader holds the writer back instead of filling the host's memory.
      if (to.bufferedAmount + byteLength(data) > 16 * 1024 ** 2) from.pause()
      to.send(data, { binary: isBinary }, () => from.resume())
    })
    from.on('close', (code, reason) => {
      // The codes that say "none" and "broken" can't be sent on.
      if (code === 1005) to.close()
      else if (code === 1006 || code === 1015) to.terminate()
      else to.close(code, reason)
    })
    from.on('error', () => to.terminate())
  }
  pass(page, outside)
  pass(outside, page)
}

export function relaySockets(server: AddressServer, originFor: OriginFor): () => void {
  const pages = new WebSocketServer({ noServer: true, maxPayload: 0 })
  const open = new Set<WebSocket>()
  const refuse = (socket: Duplex) => socket.end('HTTP/1.1 502 Bad Gateway\r\n\r\n')

  server.acceptSockets(prefix, (request, socket, head, path) => {
    const address = outsideAddress(path)
    if (!address) return refuse(socket)
    const wanted = request.headers['sec-websocket-protocol']?.split(',').map((name) => name.trim())
    const outside = new WebSocket(address, wanted, {
      origin: originFor(address.href),
      maxPayload: 0,
      handshakeTimeout: longestSilenceMs,
    })
    open.add(outside)
    outside.once('close', () => open.delete(outside))
    const giveUp = () => outside.terminate()
    socket.once('close', giveUp)
    outside.once('error', () => refuse(socket))
    // The page's side opens only now, so that it learns the protocol that the service chose.
    outside.once('open', () => {
      outside.pause()
      request.headers['sec-websocket-protocol'] = outside.protocol || undefined
      pages.handleUpgrade(request, socket, head, (page) => {
        join(page, outside)
        outside.resume()
      })
    })
  })
  return () => {
    for (const socket of open) socket.terminate()
    pages.close()
  }
}
