import type { Writable } from 'node:stream'
import { LastSecond } from '../orvane/paintStatistics.ts'

interface Turn {
  buffer: Buffer
  /** How many frames it still has to fill. */
  count: number
}
const opaqueBlack = Buffer.from([0, 0, 0, 255])

/**
 * ffmpeg tells the time by counting frames. So it gets exactly as many as the clock calls for, however many are
 * painted: the newest picture stands in for every one that is owed.
 */
export class FrameFeed {
  framesIn = 0
  framesOut = 0
  droppedFrames = 0
  readonly recentIn = new LastSecond()
  readonly recentOut = new LastSecond()
  private readonly pool: Buffer[]
  private readonly queue: Turn[] = []
  private newest: Buffer
  private isNewestPlanned = true
  private planned = 0
  private isWriting = false
  private isEnding = false

  constructor(
    private readonly pipe: Writable,
    private readonly options: { frameBytes: number; fps: number; elapsedMs: () => number; poolSize?: number },
  ) {
    this.pool = Array.from({ length: options.poolSize ?? 6 }, () => Buffer.alloc(options.frameBytes))
    this.newest = this.pool[0]!.fill(opaqueBlack)
  }

  /** Pictures that wait for ffmpeg. */
  get waiting(): number {
    return this.queue.length
  }

  /** Without a bitmap the last one counts once more. */
  push(bitmap: Uint8Array | null): void {
    this.framesIn++
    this.recentIn.note(performance.now())
    if (!bitmap) return
    // Two paints within one period: the first goes a frame early, or smooth motion would jerk.
    if (!this.isNewestPlanned && this.planned <= this.due()) this.plan(1)
    this.newest = this.takeBuffer()
    this.newest.set(bitmap.subarray(0, this.newest.length))
    this.isNewestPlanned = false
  }
  tick(): void {
    const owed = this.due() - this.planned
    if (owed > 0) this.plan(owed)
  }
  /** The pipe ends when all that is owed has been written. */
  end(): void {
    this.tick()
    this.isEnding = true
    this.pump()
  }

  private due = () => Math.floor((this.options.elapsedMs() * this.options.fps) / 1000) + 1

  private plan(count: number): void {
    const last = this.queue.at(-1)
    if (last?.buffer === this.newest) last.count += count
    else this.queue.push({ buffer: this.newest, count })
    this.planned += count
    this.isNewestPlanned = true
    this.pump()
  }
  private takeBuffer(): Buffer {
    const free = this.pool.find((buffer) => !this.queue.some((turn) => turn.buffer === buffer))
    if (free) return free
    // The oldest picture that waits is lost, but not its time.
    const [lost] = this.queue.splice(1, 1)
    this.queue[0]!.count += lost!.count
    this.droppedFrames++
    return lost!.buffer
  }
  private pump(): void {
    const [turn] = this.queue
    if (this.isWriting || !this.pipe.writable) return
    if (!turn && this.isEnding) this.pipe.end()
    if (!turn) return
    this.isWriting = true
    this.framesOut++
    this.recentOut.note(performance.now())
    this.pipe.write(turn.buffer, (error) => {
      this.isWriting = false
      if (--turn.count === 0) this.queue.shift()
      if (!error) this.pump()
    })
  }
}
