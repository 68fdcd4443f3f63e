import { randomBytes, timingSafeEqual } from 'node:crypto'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { listenFrom, stopListening } from './listenFrom.ts'

const maxBodyBytes = 1 << 20

/** Ends a request with a status and a sentence for whoever sent it. */
export class ApiError extends Error {
  readonly status: number
  constructor(status: number, message: string) {
    super(message)
    this.status = status
  }
}
export interface ApiAnswer {
  contentType?: string
  body: Uint8Array | object
}
export interface ApiRequest {
  query: URLSearchParams
  accept: string
  readJson: () => Promise<Record<string, unknown>>
}
/** By method and path, such as "GET /v1/fields". */
export type ApiRoutes = Record<string, (request: ApiRequest) => Promise<ApiAnswer> | ApiAnswer>

async function readJson(request: IncomingMessage): Promise<Record<string, unknown>> {
  const parts: Buffer[] = []
  let length = 0
  for await (const part of request as AsyncIterable<Buffer>) {
    length += part.length
    if (length > maxBodyBytes) throw new ApiError(413, 'The request is too large.')
    parts.push(part)
  }
  try {
    const value: unknown = JSON.parse(Buffer.concat(parts).toString('utf8'))
    if (typeof value === 'object' && value !== null && !Array.isArray(value)) return value as Record<string, unknown>
  } catch {
    // Told below.
  }
  throw new ApiError(400, 'The request body must be a JSON object.')
}

function isSameText(known: string, given: string): boolean {
  const [a, b] = [Buffer.from(known), Buffer.from(given)]
  return a.length === b.length && timingSafeEqual(a, b)
}

function send(response: ServerResponse, status: number, { contentType, body }: ApiAnswer): void {
  const bytes = body instanceof Uint8Array ? body : Buffer.from(JSON.stringify(body))
  const type = contentType ?? 'application/json; charset=utf-8'
  response.writeHead(status, { 'Content-Type': type, 'Content-Length': bytes.length }).end(bytes)
}

/**
 * An interface for other programs on this machine. Any web page can send requests to its port: the host name tells
 * those that come by a foreign name, and without the key of this launch nobody gets further.
 */
export function createLocalApi(name: string, defaultPort: number, routes: ApiRoutes) {
  const token = randomBytes(24).toString('hex')
  let running: Promise<Server> | null = null
  let port: number | null = null

  async function answer(request: IncomingMessage): Promise<ApiAnswer> {
    const { host = '', authorization = '', accept = '', 'x-hesk-local-token': header } = request.headers
    if (![`127.0.0.1:${port}`, `localhost:${port}`].includes(host)) throw new ApiError(403, 'Unknown host name.')
    const given = typeof header === 'string' ? header : authorization.replace(/^Bearer /i, '')
    if (!isSameText(token, given)) throw new ApiError(401, 'The key is missing or wrong.')
    const address = URL.parse(request.url ?? '', 'http://local')
    const route = address && routes[`${request.method} ${address.pathname}`]
    if (!route) throw new ApiError(404, 'There is nothing at this address.')
    return route({ query: address.searchParams, accept, readJson: () => readJson(request) })
  }
  const serve = (request: IncomingMessage, response: ServerResponse) =>
    void answer(request).then(
      (found) => send(response, 200, found),
      (error: Error) => {
        const status = error instanceof ApiError ? error.status : 500
        if (status === 500) console.error(`[${name}]`, error)
        send(response, status, { body: { error: error.message } })
      },
    )
  const status = () => ({ running: port !== null, port, token })

  return {
    status,
    async start(firstPort = defaultPort) {
      running ??= listenFrom(firstPort, () => createServer(serve)).catch((error: unknown) => {
        running = null
        throw error
      })
      port = ((await running).address() as AddressInfo).port
      return status()
    },
    async stop() {
      const ending = running
      running = port = null
      if (ending) await stopListening(await ending)
      return status()
    },
  }
}
