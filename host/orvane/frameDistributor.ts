import type { LiveInputFrame } from '../../bridge/areas/liveInputs.ts'
import type { SubscriptionMember } from '../../bridge/members.ts'
import { sendIfAlive } from '../ipc/router.ts'
import type { Win } from '../shell/shell.ts'

/** After this long a frame that nobody acknowledged counts as lost. */
export const ACK_TIMEOUT_MS = 1000

interface Subscription {
  win: Win
  /** What it shows can be seen by the room. */
  roomFacing: boolean
  inFlight: boolean
  sentAt: number
  lastSeq: number
}
export interface Picture {
  width: number
  height: number
  /** Packed blue, green, red and alpha. */
  buffer: Uint8Array
}

/**
 * Hands the frames of one source to every window that shows it. A window gets the next one when it is done with the
 * last: frames are large, and a slow window must neither pile them up nor hold up the others.
 */
export function createFrameDistributor(
  member: SubscriptionMember<(frame: LiveInputFrame) => void>,
  inputKey: string,
  now: () => number = Date.now,
) {
  const subscriptions = new Map<Win, Subscription>()
  let seq = 0
  return {
    size: (): number => subscriptions.size,
    add(win: Win, roomFacing: boolean): boolean {
      if (subscriptions.has(win)) return false
      subscriptions.set(win, { win, roomFacing, inFlight: false, sentAt: 0, lastSeq: 0 })
      return true
    },
    remove: (win: Win): boolean => subscriptions.delete(win),
    /** Answers how many windows got it. */
    distribute({ width, height, buffer }: Picture, isEligible = (_one: Pick<Subscription, 'roomFacing'>) => true) {
      const sentAt = now()
      const frame = { inputKey, seq: ++seq, sentAt, xres: width, yres: height, lineStrideBytes: width * 4, buffer }
      let sent = 0
      for (const one of Array.from(subscriptions.values())) {
        const isWaiting = one.inFlight && sentAt - one.sentAt < ACK_TIMEOUT_MS
        if (!one.win.destroyed && (!isEligible(one) || isWaiting)) continue
        if (!sendIfAlive(one.win, member, frame)) subscriptions.delete(one.win)
        else sent++
        Object.assign(one, { inFlight: true, sentAt, lastSeq: seq })
      }
      return sent
    },
    ack(win: Win, acknowledged: number): void {
      const one = subscriptions.get(win)
      // That of a lost frame says nothing about the one that is on its way.
      if (one && acknowledged >= one.lastSeq) one.inFlight = false
    },
    releaseInFlight(): void {
      for (const one of subscriptions.values()) one.inFlight = false
    },
  }
}
export type FrameDistributor = ReturnType<typeof createFrameDistributor>
