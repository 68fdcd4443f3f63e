import type { Writable } from 'node:stream'
import { LastSecond } from '../orvane/paintStatistics.ts'

interface Turn {
  buffer: Buffer
  /** How many frames it still has to fill. */
  count: number
}
const opaqueBlack = Buffer.from([0, 0, 0, 255])
/** Frames that waited are written all at once, while new pictures need the pool. */
const longestWaitMs = 1000

/**
 * ffmpeg tells the time by counting frames. So it gets exactly as many as the clock calls for, however many are
 * painted: each picture is seen from the moment at which it was painted, however late it came, until the next one's.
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
  /** How late pictures come at present: so long a frame waits for its own. */
  private waitMs = 0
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

  /** Without a bitmap the last one counts once more. `lateMs`: since it was painted. */
  push(bitmap: Uint8Array | null, lateMs = 0): void {
    this.framesIn++
    this.recentIn.note(performance.now())
    if (!bitmap) return
    this.waitMs = Math.min(longestWaitMs, Math.max(lateMs, 0.98 * this.waitMs))
    this.planUntil(this.framesAt(this.options.elapsedMs() - lateMs))
    this.newest = this.takeBuffer()
    this.newest.set(bitmap.subarray(0, this.newest.length))
    this.isNewestPlanned = false
  }
  tick(waitMs = this.waitMs): void {
    const owed = Math.floor(this.framesAt(this.options.elapsedMs() - waitMs)) + 1 - this.planned
    if (owed > 0) this.plan(owed)
  }
  /** The pipe ends when all that is owed has been written. */
  end(): void {
    this.tick(0)
    this.isEnding = true
    this.pump()
  }

  private framesAt = (ms: number) => (ms * this.options.fps) / 1000

  /** Up to the moment of the next picture the last one is seen. The first stands for the time before it too. */
  private planUntil(moment: number): void {
    const owed = Math.ceil(moment) - this.planned
    if (this.isNewestPlanned && (owed <= 0 || !this.planned)) return
    // Two paints within one period: the first goes a frame early, or smooth motion would jerk.
    if (owed >= 0) this.plan(Math.max(1, owed))
  }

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
