import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { WebSocket } from 'ws'

type Values = Record<string, unknown>
interface Message {
  id?: number
  method?: string
  params?: Values
  sessionId?: string
  result?: Values
  error?: { message: string }
}
interface Call {
  method: string
  sessionId: string | undefined
  resolve(value: Values): void
  reject(error: Error): void
}
type Listener = (params: Values) => void

/** No call takes so long, and a test that waits for ever tells nobody where. */
const answersWithinMs = 200_000

/** The driver's own line to the browser, beside that of the program: it presses and looks, and sets nothing up. */
export class BrowserLink {
  private lastId = 0
  private readonly waiting = new Map<number, Call>()
  private readonly listeners = new Map<string, Set<Listener>>()

  private constructor(private readonly socket: WebSocket) {
    socket.on('message', (data: Buffer) => this.receive(JSON.parse(data.toString()) as Message))
    socket.on('close', () => {
      for (const caller of this.waiting.values()) caller.reject(new Error('The program has ended.'))
      this.waiting.clear()
    })
    socket.on('error', () => {})
  }

  /** Waits until the program's browser says where it listens. */
  static async open(profileFolder: string, isRunning: () => boolean): Promise<BrowserLink> {
    for (;;) {
      const [port, path] = (await readFile(join(profileFolder, 'DevToolsActivePort'), 'utf8').catch(() => '')).split(
        '\n',
      )
      if (port && path) {
        const link = await BrowserLink.connect(`ws://127.0.0.1:${port}${path}`)
        if (link) return link
      }
      if (!isRunning()) throw new Error('The program ended before it had opened a window.')
      await wait(20)
    }
  }

  /** Null when nobody listens there. */
  static async connect(address: string): Promise<BrowserLink | null> {
    const socket = new WebSocket(address, { maxPayload: 1024 ** 3 })
    const isOpen = await new Promise<boolean>((resolve) => {
      socket.once('open', () => resolve(true))
      socket.once('error', () => resolve(false))
    })
    return isOpen ? new BrowserLink(socket) : null
  }

  private receive({ id, method, params = {}, sessionId = '', result = {}, error }: Message): void {
    if (id !== undefined) {
      const caller = this.waiting.get(id)
      this.waiting.delete(id)
      if (error) caller?.reject(new Error(error.message))
      else caller?.resolve(result)
      return
    }
    if (method === 'Target.detachedFromTarget') this.endCallsOf(String(params['sessionId']))
    for (const listener of this.listeners.get(`${sessionId} ${method}`) ?? []) listener(params)
  }

  /** The browser answers nothing more for a window that has closed, not even the press that closed it. */
  private endCallsOf(closedSession: string): void {
    for (const [id, call] of this.waiting) {
      if (call.sessionId !== closedSession) continue
      this.waiting.delete(id)
      if (call.method.startsWith('Input.')) call.resolve({})
      else call.reject(new Error(`The window closed before it answered ${call.method}.`))
    }
  }

  send<Answer = Values>(method: string, params: Values = {}, sessionId?: string): Promise<Answer> {
    const id = ++this.lastId
    return new Promise<Answer>((resolve, reject) => {
      if (this.socket.readyState !== WebSocket.OPEN) return reject(new Error('The program has ended.'))
      const limit = setTimeout(() => reject(new Error(`The browser never answered ${method}.`)), answersWithinMs)
      const settled = <Value>(settle: (value: Value) => void) => {
        return (value: Value) => {
          clearTimeout(limit)
          settle(value)
        }
      }
      this.waiting.set(id, {
        method,
        sessionId,
        resolve: settled((value) => resolve(value as Answer)),
        reject: settled(reject),
      })
      this.socket.send(JSON.stringify({ id, method, params, sessionId }))
    })
  }

  on(method: string, sessionId: string, listener: Listener): () => void {
    const key = `${sessionId} ${method}`
    const all = this.listeners.get(key) ?? new Set()
    this.listeners.set(key, all.add(listener))
    return () => void all.delete(listener)
  }

  close(): void {
    this.socket.close()
  }
}
