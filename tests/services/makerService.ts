import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { createServer, type IncomingHttpHeaders, type RequestListener } from 'node:http'
import { createServer as createSecureServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { buffer } from 'node:stream/consumers'
import { onTestFinished } from 'vitest'

export interface Call {
  method: string
  path: string
  query: URLSearchParams
  headers: IncomingHttpHeaders
  bytes: Buffer
  json: Record<string, unknown>
}
export class Refusal {
  readonly status: number
  readonly body: unknown
  constructor(status: number, body: unknown = {}) {
    this.status = status
    this.body = body
  }
}
/** A file as storage serves it. */
export class Stored {
  constructor(
    readonly bytes: Uint8Array,
    readonly headers: Record<string, string | undefined>,
  ) {}
}
/** Bytes, data that go out as JSON, a refusal, or a function that answers one of these. */
type Answer = object | ((call: Call) => unknown)

function parse(bytes: Buffer): Record<string, unknown> {
  try {
    return JSON.parse(bytes.toString()) as Record<string, unknown>
  } catch {
    return {}
  }
}

/** For the host, which uploads over safe connections alone. It trusts `certificate` through NODE_EXTRA_CA_CERTS. */
export function createCertificate(folder: string) {
  const [key, certificate] = [`${folder}/key.pem`, `${folder}/certificate.pem`]
  const request =
    'req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -subj /CN=loopback -addext subjectAltName=IP:127.0.0.1'
  execFileSync('openssl', [...request.split(' '), '-keyout', key, '-out', certificate], { stdio: 'ignore' })
  return { certificate, tls: { key: readFileSync(key), cert: readFileSync(certificate) } }
}

/** The maker's site, backend and content on this machine. A path that ends in "*" answers for all below it. */
export async function startMakerService(answers: Record<string, Answer> = {}, tls?: { key: Buffer; cert: Buffer }) {
  const calls: Call[] = []
  const listener: RequestListener = async (request, response) => {
    const { pathname, searchParams: query } = new URL(request.url!, 'http://x')
    const [path, bytes] = [decodeURIComponent(pathname), await buffer(request)]
    const call = { method: request.method!, path, query, headers: request.headers, bytes, json: parse(bytes) }
    calls.push(call)
    const below = Object.keys(answers).find((key) => key.endsWith('*') && path.startsWith(key.slice(0, -1)))
    const answer = answers[path] ?? answers[below ?? ''] ?? new Refusal(404)
    const result: unknown = typeof answer === 'function' ? await answer(call) : answer
    if (result instanceof Stored) return void response.writeHead(200, result.headers).end(result.bytes)
    const { status, body } = result instanceof Refusal ? result : { status: 200, body: result }
    if (status === 204) return void response.writeHead(status).end()
    const sent = body instanceof Uint8Array ? body : Buffer.from(JSON.stringify(body ?? {}))
    response.writeHead(status, { 'content-length': sent.length }).end(sent)
  }
  const server = tls ? createSecureServer(tls, listener) : createServer(listener)
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => {
    server.closeAllConnections()
    server.close()
  })
  const address = `http${tls ? 's' : ''}://127.0.0.1:${(server.address() as AddressInfo).port}`
  const settings = { HESK_SITE_ADDRESS: address, HESK_BACKEND_ADDRESS: address, HESK_CONTENT_ADDRESS: address }
  return {
    server,
    address,
    settings,
    answers,
    calls,
    callsTo: (path: string) => calls.filter((call) => call.path === path),
  }
}
