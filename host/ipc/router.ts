import type { MessageMember, RequestMember, SubscriptionMember } from '../../bridge/members.ts'
import { decodeFrame, encodeParts } from '../../bridge/wire.ts'
import type { Sender, Shell, Win } from '../shell/shell.ts'

type Handler = (from: Sender, ...values: unknown[]) => unknown
type Answerer<F extends (...values: never[]) => unknown> = (
  from: Sender,
  ...values: Parameters<F>
) => ReturnType<F> | Promise<Awaited<ReturnType<F>>>

export interface Router {
  /** Answers a request member. An error's message reaches the page as the rejection's text. */
  handle<F extends (...values: never[]) => unknown>(member: RequestMember<F>, answer: Answerer<F>): void
  listen<F extends (...values: never[]) => unknown>(
    member: MessageMember<F>,
    receive: (from: Sender, ...values: Parameters<F>) => void,
  ): void
  /** For a test's teardown or a service that ends before the program. */
  drop(member: RequestMember | MessageMember): void
  has(member: RequestMember | MessageMember): boolean
  receive(from: Sender, data: Uint8Array): Promise<void>
}

/** A member that packs its arguments into one record reaches its handler unpacked, in the member's order. */
const unpack = (names: readonly string[], values: unknown[]) => {
  if (!names.length) return values
  const record = (values[0] ?? {}) as Record<string, unknown>
  return names.map((name) => record[name])
}

export function createRouter(): Router {
  const requests = new Map<string, Handler>()
  const messages = new Map<string, Handler>()
  const tableOf = (member: RequestMember | MessageMember) => (member.kind === 'request' ? requests : messages)

  const add = (member: RequestMember | MessageMember, handler: Handler) => {
    const table = tableOf(member)
    if (table.has(member.channel)) throw new Error(`${member.channel} already has a handler`)
    table.set(member.channel, (from, ...values) => handler(from, ...unpack(member.names, values)))
  }
  const answer = async (from: Sender, channel: string, values: unknown[]) => {
    const handler = requests.get(channel)
    if (!handler) throw new Error(`This part of the program is not available here (${channel}).`)
    return handler(from, ...values)
  }

  return {
    handle: (member, handler) => add(member, handler as Handler),
    listen: (member, receive) => add(member, receive as Handler),
    drop: (member) => void tableOf(member).delete(member.channel),
    has: (member) => tableOf(member).has(member.channel),
    async receive(from, data) {
      const frame = decodeFrame(data)
      if (frame.kind === 'message') {
        try {
          await messages.get(frame.channel)?.(from, ...frame.values)
        } catch (error) {
          console.error(`[ipc] ${frame.channel} failed:`, error)
        }
      } else if (frame.kind === 'request') {
        const { id } = frame
        try {
          const value = await answer(from, frame.channel, frame.values)
          from.win.post(...encodeParts({ kind: 'answer', id, value }))
        } catch (error) {
          const message = error instanceof Error ? error.message : String(error)
          from.win.post(...encodeParts({ kind: 'failure', id, message }))
        }
      }
    },
  }
}

/** Sends a push when the window is still there, and says whether it was sent. Pictures that come too fast are not. */
export function sendIfAlive<F extends (...values: never[]) => unknown>(
  win: Win | null | undefined,
  member: SubscriptionMember<F>,
  ...values: Parameters<F>
): boolean {
  if (!win || win.destroyed) return false
  const parts = encodeParts({ kind: 'push', channel: member.channel, values })
  return member.isPicture ? win.postPicture(...parts) : win.post(...parts)
}

export function broadcastToAllWindows<F extends (...values: never[]) => unknown>(
  shell: Shell,
  member: SubscriptionMember<F>,
  ...values: Parameters<F>
): void {
  const parts = encodeParts({ kind: 'push', channel: member.channel, values })
  for (const win of shell.windows()) if (win.trust === 'own' && !win.destroyed) win.post(...parts)
}
