/**
 * The kinds of members that a bridge object can have. A contract table is made of these; both the page's
 * object and the host's handlers get their types from the table, so a channel name is written exactly once.
 */

// oxlint-disable-next-line typescript/no-explicit-any -- the only type that every function type extends
type AnyFunction = (...values: any[]) => any

export interface RequestMember<F extends AnyFunction = AnyFunction> {
  kind: 'request'
  channel: string
  /** Names under which the arguments cross as one record; none when each crosses as a value of its own. */
  names: readonly string[]
  /** Carries the signature; never set. */
  signature?: F
}
export interface MessageMember<F extends AnyFunction = AnyFunction> {
  kind: 'message'
  channel: string
  names: readonly string[]
  isPicture?: true
  signature?: F
}
export interface SubscriptionMember<F extends AnyFunction = AnyFunction> {
  kind: 'subscription'
  channel: string
  isPicture?: true
  signature?: F
}
/** Answered inside the bridge; `desktopApi.ts` must hold a function or value of this type under the same path. */
export interface LocalMember<T = unknown> {
  kind: 'local'
  signature?: T
}
export type Member = RequestMember | MessageMember | SubscriptionMember | LocalMember
export interface MemberTable {
  readonly [name: string]: Member | MemberTable
}

/** `names` given: the bridge packs the arguments into one record with these fields. */
export const request = <F extends AnyFunction>(channel: string, ...names: string[]): RequestMember<F> => ({
  kind: 'request',
  channel,
  names,
})
export const message = <F extends AnyFunction>(channel: string, ...names: string[]): MessageMember<F> => ({
  kind: 'message',
  channel,
  names,
})
/** `F` is the callback: its parameters are the values that the host pushes. */
export const subscription = <F extends AnyFunction>(channel: string): SubscriptionMember<F> => ({
  kind: 'subscription',
  channel,
})
/**
 * Carries large pictures, each of which replaces the last. They travel on a road of their own, where one that finds
 * another still on its way is left out: a click must never queue up behind them.
 */
export const pictures = <M extends MessageMember | SubscriptionMember>(member: M): M => ({ ...member, isPicture: true })
export const local = <T>(): LocalMember<T> => ({ kind: 'local' })

export type Unsubscribe = () => void

/** The object that pages see, derived from a table. */
export type BridgeObject<T> = {
  [K in keyof T]: T[K] extends RequestMember<infer F>
    ? (...values: Parameters<F>) => Promise<Awaited<ReturnType<F>>>
    : T[K] extends MessageMember<infer F>
      ? (...values: Parameters<F>) => void
      : T[K] extends SubscriptionMember<infer F>
        ? (callback: (...values: Parameters<F>) => void) => Unsubscribe
        : T[K] extends LocalMember<infer V>
          ? V
          : BridgeObject<T[K]>
}

export const isMember = (entry: Member | MemberTable): entry is Member =>
  typeof (entry as { kind?: unknown }).kind === 'string'

/** Every member of a table with its dotted path, in table order. */
export function listMembers(table: MemberTable, prefix = ''): { path: string; member: Member }[] {
  return Object.entries(table).flatMap(([name, entry]) =>
    isMember(entry) ? [{ path: prefix + name, member: entry }] : listMembers(entry, `${prefix}${name}.`),
  )
}
