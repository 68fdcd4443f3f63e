import type { SubscriptionMember } from '../bridge/members.ts'
import { sendIfAlive } from './ipc/router.ts'
import type { Win } from './shell/shell.ts'

export interface ParkedDelivery<Value> {
  push(value: Value): void
  /** The page of this window listens, until another page takes its place. */
  subscribe(win: Win): void
}

/** Hands values to the page that subscribed last, and keeps the newest of them while no page listens. */
export function createParkedDelivery<Value>(
  member: SubscriptionMember<(value: Value) => void>,
  capacity = Infinity,
): ParkedDelivery<Value> {
  const parked: Value[] = []
  const followed = new WeakSet<Win>()
  /** Who listened last comes last. When its page or window ends, the one before gets the values again. */
  let listening: Win[] = []
  const leave = (win: Win) => void (listening = listening.filter((one) => one !== win))

  const push = (value: Value) => {
    if (sendIfAlive(listening.at(-1), member, value)) return
    parked.push(value)
    if (parked.length > capacity) parked.shift()
  }
  return {
    push,
    subscribe(win) {
      if (!followed.has(win)) {
        // A window takes messages again as soon as its next page begins, long before anything there listens.
        for (const event of ['newPage', 'closed'] as const) win.on(event, () => leave(win))
        followed.add(win)
      }
      leave(win)
      listening.push(win)
      for (const value of parked.splice(0)) push(value)
    },
  }
}
