import type { Readable, Writable } from 'node:stream'

/** During the start it is the person who reads this. */
export const browserGone = 'The browser that shows the windows has ended. Start Hesk Editor again.'

export type CdpValues = Record<string, unknown>
type Listener = (values: never, session: string) => void
interface Call {
  session: string
  resolve(value: unknown): void
  reject(error: Error): void
}
interface Message {
  id?: number
  method?: string
  params?: CdpValues
  sessionId?: string
  result?: unknown
  error?: { message: string }
}

/** The browser's control protocol over the two pipes that only the host holds. */
export interface CdpPipe {
  send<Answer = CdpValues>(method: string, values?: CdpValues, session?: string): Promise<Answer>
  on<Values = CdpValues>(method: string, listener: (values: Values, session: string) => void): () => void
  /** Calls to a crashed or closed page are never answered by the browser itself. */
  failCalls(session: string, reason: string): void
  readonly ended: Promise<void>
}

function readMessages(output: Readable, receive: (message: Message) => void): void {
  let parts: Buffer[] = []
  output.on('data', (chunk: Buffer) => {
    let start = 0
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      parts.push(chunk.subarray(start, end))
      const text = Buffer.concat(parts).toString('utf8')
      parts = []
      start = end + 1
      receive(JSON.parse(text) as Message)
    }
    if (start < chunk.length) parts.push(chunk.subarray(start))
  })
}

export function connectCdpPipe(input: Writable, output: Readable): CdpPipe {
  const calls = new Map<number, Call>()
  const listeners = new Map<string, Set<Listener>>()
  let lastId = 0
  let open = true

  const failCalls = (session: string | null, reason: string) => {
    for (const [id, call] of calls) {
      if (session !== null && call.session !== session) continue
      calls.delete(id)
      call.reject(new Error(reason))
    }
  }
  const ended = new Promise<void>((resolve) => {
    const end = () => {
      open = false
      failCalls(null, browserGone)
      resolve()
    }
    output.once('close', end).once('error', end)
    // A browser that dies while something is written must not end the host.
    input.on('error', end)
  })

  readMessages(output, (message) => {
    if (message.id !== undefined) {
      const call = calls.get(message.id)
      calls.delete(message.id)
      if (message.error) call?.reject(new Error(message.error.message))
      else call?.resolve(message.result)
      return
    }
    for (const listener of Array.from(listeners.get(message.method!) ?? [])) {
      try {
        listener((message.params ?? {}) as never, message.sessionId ?? '')
      } catch (error) {
        console.error(`[shell] ${message.method} failed:`, error)
      }
    }
  })

  return {
    ended,
    failCalls,
    send: <Answer>(method: string, params: CdpValues = {}, session = '') =>
      new Promise<Answer>((resolve, reject) => {
        if (!open) return reject(new Error(browserGone))
        const id = ++lastId
        calls.set(id, { session, resolve: resolve as (value: unknown) => void, reject })
        input.write(JSON.stringify({ id, method, params, sessionId: session || undefined }) + '\0')
      }),
    on(method, listener) {
      const all = listeners.get(method) ?? new Set()
      listeners.set(method, all.add(listener as Listener))
      return () => void all.delete(listener as Listener)
    },
  }
}
