import { tellLinkBreak } from './linkBreaks.ts'
import {
  isMember,
  type BridgeObject,
  type Member,
  type MemberTable,
  type MessageMember,
  type RequestMember,
  type SubscriptionMember,
  type Unsubscribe,
} from './members.ts'
import { decodeFrame, encodeFrame, trimMissing } from './wire.ts'

/** The raw road to the host that the window layer puts into every own page. */
export interface PageLink {
  send(data: Uint8Array<ArrayBuffer>): void
  onData(receive: (data: Uint8Array) => void): void
  /** The road broke and is being built anew: what was under way in either direction is lost. */
  onBreak?(listener: () => void): void
  /** The road of large pictures; those that come too fast are left out. Opened by the first who asks. */
  pictures?(): Pick<PageLink, 'send' | 'onData'>
  /** Where a worker of this page may connect to the host by itself, once. */
  sideAddress?(): string
  /** Where a dropped or picked file lies on disk. */
  pathOf?(file: File): Promise<string | null>
}
type Values = unknown[]

export interface PageClient {
  request(member: RequestMember, values: Values): Promise<unknown>
  send(member: MessageMember, values: Values): void
  subscribe(member: SubscriptionMember, callback: (...values: Values) => void): Unsubscribe
}

const pack = (names: readonly string[], values: Values): Values =>
  names.length ? [Object.fromEntries(names.map((name, index) => [name, values[index]]))] : trimMissing(values)

export function createPageClient(link: PageLink): PageClient {
  const waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>()
  const listeners = new Map<string, Set<{ call(...values: Values): void }>>()
  let lastId = 0

  let pictureLink: Pick<PageLink, 'send'> | undefined
  const openPictureLink = () => {
    if (pictureLink) return pictureLink
    const opened = link.pictures?.()
    opened?.onData(receive)
    return (pictureLink = opened ?? link)
  }

  link.onData(receive)
  function receive(data: Uint8Array): void {
    const frame = decodeFrame(data)
    if (frame.kind === 'push') {
      // A copy: a callback may subscribe or unsubscribe while it runs.
      for (const listener of Array.from(listeners.get(frame.channel) ?? [])) {
        try {
          listener.call(...frame.values)
        } catch (error) {
          reportError(error)
        }
      }
    } else if (frame.kind === 'answer' || frame.kind === 'failure') {
      const caller = waiting.get(frame.id)
      waiting.delete(frame.id)
      if (frame.kind === 'answer') caller?.resolve(frame.value)
      else caller?.reject(new Error(frame.message))
    }
  }

  // Left waiting, one save would hold back every later one for as long as the page lives.
  link.onBreak?.(() => {
    const lost = Array.from(waiting.values())
    waiting.clear()
    for (const caller of lost) caller.reject(new Error('The connection to the program was interrupted.'))
    tellLinkBreak()
  })

  return {
    request(member, values) {
      const id = ++lastId
      return new Promise((resolve, reject) => {
        waiting.set(id, { resolve, reject })
        link.send(encodeFrame({ kind: 'request', id, channel: member.channel, values: pack(member.names, values) }))
      })
    },
    send(member, values) {
      const road = member.isPicture ? openPictureLink() : link
      road.send(encodeFrame({ kind: 'message', channel: member.channel, values: pack(member.names, values) }))
    },
    subscribe(member, callback) {
      if (member.isPicture) openPictureLink()
      const listener = { call: callback }
      const all = listeners.get(member.channel) ?? new Set()
      listeners.set(member.channel, all.add(listener))
      return () => void all.delete(listener)
    },
  }
}

/** What the bridge answers itself, in the shape of the table but with only its local members. */
export type LocalParts = { [name: string]: unknown }

export function buildBridgeObject<T extends MemberTable>(
  table: T,
  client: PageClient,
  locals: LocalParts = {},
): BridgeObject<T> {
  const build = (entry: Member | MemberTable, own: unknown): unknown => {
    if (!isMember(entry)) return Object.freeze(buildBridgeObject(entry, client, (own ?? {}) as LocalParts))
    if (entry.kind === 'local') return own
    if (entry.kind === 'request') return (...values: Values) => client.request(entry, values)
    if (entry.kind === 'message') return (...values: Values) => client.send(entry, values)
    return (callback: (...values: Values) => void) => client.subscribe(entry, callback)
  }
  return Object.freeze(
    Object.fromEntries(Object.entries(table).map(([name, entry]) => [name, build(entry, locals[name])])),
  ) as BridgeObject<T>
}
