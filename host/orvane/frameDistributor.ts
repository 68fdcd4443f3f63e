import type { LiveInputFrame } from '../../bridge/areas/liveInputs.ts'
import type { SubscriptionMember } from '../../bridge/members.ts'
import { sendIfAlive } from '../ipc/router.ts'
import type { Win } from '../shell/shell.ts'

/** After this long a frame that nobody acknowledged counts as lost. */
export const ACK_TIMEOUT_MS = 1000
const RETRY_MS = 50

interface FrameTarget {
  win: Win
  /** What it shows can be seen by the room. */
  roomFacing: boolean
}
interface Subscription extends FrameTarget {
  inFlight: boolean
  sentAt: number
  lastSeq: number
  retry?: NodeJS.Timeout | undefined
}
export interface Picture {
  width: number
  height: number
  /** Packed blue, green, red and alpha, unless these say otherwise. */
  buffer: Uint8Array
  lineStrideBytes?: number
  fourCC?: number
}
type IsEligible = (target: FrameTarget) => boolean

/**
 * Hands the frames of one source to every window that shows it. A window gets the newest one when it is done with the
 * last: frames are large, and a slow window must neither pile them up nor hold up the others. A source that comes to
 * rest sends nothing more, so its last frame reaches them all, also those that join later.
 */
export function createFrameDistributor(
  member: SubscriptionMember<(frame: LiveInputFrame) => void>,
  inputKey: string,
  now: () => number = Date.now,
) {
  const subscriptions = new Map<Win, Subscription>()
  let seq = 0
  let newest: { frame: LiveInputFrame; isEligible: IsEligible } | null = null
  let counts = { frames: 0, deliveries: 0, skips: 0 }

  function offer(one: Subscription): boolean {
    clearTimeout(one.retry)
    if (one.win.destroyed) subscriptions.delete(one.win)
    if (!newest || subscriptions.get(one.win) !== one || one.lastSeq === seq || !newest.isEligible(one)) return false
    const sentAt = now()
    if (one.inFlight && sentAt - one.sentAt < ACK_TIMEOUT_MS) {
      counts.skips++
      return false
    }
    if (!sendIfAlive(one.win, member, { ...newest.frame, sentAt })) {
      // Its road is still being built, or full: no acknowledgement may come that would call for the next one.
      one.retry = setTimeout(() => offer(one), RETRY_MS).unref()
      return false
    }
    Object.assign(one, { inFlight: true, sentAt, lastSeq: seq })
    counts.deliveries++
    return true
  }
  const offerAll = () => Array.from(subscriptions.values()).filter(offer).length

  return {
    size: (): number => subscriptions.size,
    has: (win: Win): boolean => subscriptions.has(win),
    targets: (): Win[] => Array.from(subscriptions.keys()),
    /** Since its start or the last reset. `skips`: how often a window was not done with the frame before. */
    stats: () => ({ ...counts }),
    resetStats: (): void => void (counts = { frames: 0, deliveries: 0, skips: 0 }),
    add(win: Win, roomFacing: boolean): boolean {
      if (subscriptions.has(win)) return false
      const one = { win, roomFacing, inFlight: false, sentAt: 0, lastSeq: 0 }
      subscriptions.set(win, one)
      offer(one)
      return true
    },
    remove: (win: Win): boolean => subscriptions.delete(win),
    clear: (): void => subscriptions.clear(),
    /** Answers how many windows got it at once. */
    distribute({ width, height, ...pixels }: Picture, isEligible: IsEligible = () => true): number {
      const frame = { inputKey, seq: ++seq, sentAt: now(), xres: width, yres: height, lineStrideBytes: width * 4 }
      counts.frames++
      newest = { frame: { ...frame, ...pixels }, isEligible }
      return offerAll()
    },
    ack(win: Win, acknowledged: number): void {
      const one = subscriptions.get(win)
      // That of a lost frame says nothing about the one that is on its way.
      if (!one || acknowledged < one.lastSeq) return
      one.inFlight = false
      offer(one)
    },
    releaseInFlight(): void {
      for (const one of subscriptions.values()) one.inFlight = false
      offerAll()
    },
    /** The source has stopped: nobody may get its last frame any more. */
    forget: (): void => void (newest = null),
  }
}
export type FrameDistributor = ReturnType<typeof createFrameDistributor>
