import { request } from './request.ts'

export interface ClockReading {
  /** The service's time less this computer's. */
  offsetMs: number
  rttMs: number
}
interface ClockOptions {
  baseUrl: string
  now?: () => number
  monotonicNow?: () => number
  sampleCount?: number
}
const tuning = { resyncIntervalMs: 60_000, jumpAboveMs: 250, slewPeriodMs: 5000, largestSlewRate: 0.05 }

/** The service's time, as well as it can be known here. Small corrections are spread out, so that nothing timed skips. */
export class ServerClock {
  lastReading: ClockReading | null = null
  private readonly options: Required<ClockOptions>
  private appliedOffsetMs = 0
  private slewRate = 0
  private slewCheckedAt = 0
  private isRunning = false
  private resync: ReturnType<typeof setTimeout> | undefined

  constructor(options: ClockOptions) {
    this.options = { now: Date.now, monotonicNow: () => performance.now(), sampleCount: 3, ...options }
  }
  get isSynced(): boolean {
    return this.lastReading !== null
  }
  serverNow(): number | null {
    return this.isSynced ? this.options.now() + this.offset() : null
  }
  toLocalEpoch(serviceMs: number): number | null {
    return this.isSynced && Number.isFinite(serviceMs) ? serviceMs - this.offset() : null
  }

  /** The sample with the shortest way there and back is the least blurred. */
  async sync(): Promise<ClockReading | null> {
    let best: ClockReading | null = null
    for (let count = 0; count < this.options.sampleCount; count++) {
      const sample = await this.sample().catch(() => null)
      if (sample && sample.rttMs < (best?.rttMs ?? Infinity)) best = sample
    }
    if (best) this.apply(best)
    return best
  }
  async start(): Promise<ClockReading | null> {
    if (this.isRunning) return this.lastReading
    this.isRunning = true
    return this.syncAgainAndAgain()
  }
  stop(): void {
    this.isRunning = false
    clearTimeout(this.resync)
  }

  private async syncAgainAndAgain(): Promise<ClockReading | null> {
    const reading = await this.sync()
    if (this.isRunning) this.resync = setTimeout(() => void this.syncAgainAndAgain(), tuning.resyncIntervalMs)
    return reading
  }
  private async sample(): Promise<ClockReading | null> {
    const { baseUrl, now } = this.options
    const sentAt = now()
    const { recvTs, sendTs } = await request<{ recvTs: number; sendTs: number }>(
      { baseUrl },
      'GET',
      `/v1/time?t0=${sentAt}`,
    )
    const answeredAt = now()
    const rttMs = answeredAt - sentAt - (sendTs - recvTs)
    const isSound = Number.isFinite(recvTs) && Number.isFinite(sendTs) && rttMs >= 0
    return isSound ? { offsetMs: (recvTs - sentAt + (sendTs - answeredAt)) / 2, rttMs } : null
  }
  private apply(reading: ClockReading): void {
    const gap = this.isSynced ? reading.offsetMs - this.offset() : Infinity
    const jumps = Math.abs(gap) > tuning.jumpAboveMs
    this.lastReading = reading
    if (jumps) this.appliedOffsetMs = reading.offsetMs
    this.slewRate = jumps ? 0 : Math.sign(gap) * Math.min(Math.abs(gap) / tuning.slewPeriodMs, tuning.largestSlewRate)
    this.slewCheckedAt = this.options.monotonicNow()
  }
  private offset(): number {
    const checkedAt = this.options.monotonicNow()
    const step = this.slewRate * Math.max(0, checkedAt - this.slewCheckedAt)
    const { offsetMs: targetOffsetMs } = this.lastReading!
    const left = targetOffsetMs - this.appliedOffsetMs
    this.slewCheckedAt = checkedAt
    this.appliedOffsetMs += Math.abs(step) >= Math.abs(left) ? left : step
    return this.appliedOffsetMs
  }
}
