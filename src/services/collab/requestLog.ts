import * as Y from 'yjs'

export interface LogEntry {
  peerId: number
  ts: number
  status: string
  error?: string
  processedAt?: number
}
export type EntryPatch = Record<string, unknown>
type Entry = Y.Map<unknown>

/** Nobody may ask in another's name: the document knows who inserted an entry. */
const isOwn = (entry: Entry) => entry._item?.id.client === entry.get('peerId')

/** What guests ask of the host, oldest first, each with the host's answer in the same entry. */
export class RequestLog<T extends LogEntry> {
  constructor(
    private readonly list: Y.Array<Entry>,
    private readonly idKey: keyof T & string,
  ) {}

  add(entry: T): void {
    this.list.push([new Y.Map(Object.entries(entry))])
  }
  entries(): T[] {
    return this.list
      .toArray()
      .filter(isOwn)
      .map((entry) => entry.toJSON() as T)
  }
  merge(id: string, patch: EntryPatch): void {
    const entry = this.list.toArray().find((one) => isOwn(one) && one.get(this.idKey) === id)
    if (!entry) return
    this.list.doc!.transact(() => {
      for (const [key, value] of Object.entries(patch)) if (value !== undefined) entry.set(key, value)
    })
  }
  /** Removes what was answered long ago. */
  prune(maxAgeMs: number, now: number): void {
    const isOld = (entry: Entry) =>
      entry.get('status') !== 'pending' && now - Number(entry.get('processedAt') ?? entry.get('ts')) > maxAgeMs
    const old = this.list.toArray().flatMap((entry, index) => (isOld(entry) ? [index] : []))
    if (!old.length) return
    this.list.doc!.transact(() => {
      for (const index of old.toReversed()) this.list.delete(index, 1)
    })
  }
}

interface Waiting<T extends LogEntry> {
  find: () => T | undefined
  onChange: (listener: () => void) => () => void
  isHostPresent: () => boolean
  timeoutMs: number
}
export type RequestAnswer = { status: string; error?: string }

/** The host's answer to a request, or why there is none. */
export function waitForAnswer<T extends LogEntry>(waiting: Waiting<T>): Promise<RequestAnswer> {
  return new Promise((resolve) => {
    const finish = (answer: RequestAnswer) => {
      clearTimeout(timer)
      stop()
      resolve(answer)
    }
    const check = () => {
      const entry = waiting.find()
      if (entry && entry.status !== 'pending')
        finish({ status: entry.status, ...(entry.error && { error: entry.error }) })
    }
    const timer = setTimeout(
      () =>
        finish({
          status: 'timeout',
          error: waiting.isHostPresent() ? 'No response from host.' : 'Host disconnected.',
        }),
      waiting.timeoutMs,
    )
    const stop = waiting.onChange(check)
    check()
  })
}
