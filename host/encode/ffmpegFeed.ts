import { spawn, type ChildProcess } from 'node:child_process'
import { stat } from 'node:fs/promises'
import { createInterface } from 'node:readline'
import type { Writable } from 'node:stream'
import type { SinkAudioBlock } from '../audio/ndiAudioWire.ts'
import { lostEnd } from '../media/ffmpegRunner.ts'
import { startDueTimer } from '../orvane/dueTimer.ts'
import type { CaptureSpec } from '../orvane/paintFrame.ts'
import { FrameFeed } from './frameFeed.ts'
import { SoundFeed } from './soundFeed.ts'

const SILENCE_TICK_MS = 100
export const ENCODER_STOP_TIMEOUT_MS = 3000
/** On a slow disk it still has much to write when its input ends. */
export const FILE_STANDSTILL_MS = 60_000
const lookAgainMs = 500
const keptErrorCharacters = 2000

export interface FeedOptions extends CaptureSpec {
  program: string
  values: string[]
  hasSound: boolean
  /** What it writes: waited for as long as it changes. */
  filePath?: string
  /** Never passed on, whatever ffmpeg prints. */
  secret?: string
  /** It ended without being asked to. */
  onDied: (reason: string) => void
}

/** One ffmpeg that is fed pictures and sound by the clock. */
export class FfmpegFeed {
  readonly startedAtMs = Date.now()
  readonly frames: FrameFeed
  bitrateKbps = 0
  private readonly child: ChildProcess
  private readonly sound: SoundFeed | null
  private readonly ended: Promise<number | null>
  private readonly stopClocks: (() => void)[]
  private errorTail = ''
  private totalSize = 0
  private hasExited = false
  private stopping: Promise<void> | null = null

  constructor(private readonly options: FeedOptions) {
    const { program, values, hasSound, width, height, fps } = options
    const child = (this.child = spawn(program, values, {
      stdio: ['pipe', 'ignore', 'pipe', hasSound ? 'pipe' : 'ignore'],
      // Ctrl+C in a terminal reaches the whole group. It ends with its pipes, also when the host is killed.
      detached: process.platform !== 'win32',
    }))
    const startedAt = performance.now()
    const elapsedMs = () => performance.now() - startedAt
    for (const pipe of child.stdio) pipe?.on('error', () => {})
    this.frames = new FrameFeed(child.stdin!, { frameBytes: width * height * 4, fps, elapsedMs })
    this.sound = hasSound ? new SoundFeed(child.stdio[3] as Writable, elapsedMs) : null
    this.stopClocks = [
      startDueTimer(1000 / fps, () => this.frames.tick()),
      // Behind the blocks that wait: after a hitch of the host, timers run before sockets are read.
      startDueTimer(SILENCE_TICK_MS, () => setImmediate(() => this.running && this.sound?.tick())),
    ]
    createInterface(child.stderr!).on('line', (line) => this.readLine(line.trim()))
    this.ended = new Promise<number | null>((resolve) => {
      child.on('error', (error) => {
        this.readLine(error.message)
        resolve(null)
      })
      child.once('close', resolve)
    }).then((code) => this.noteEnd(code))
  }

  get running(): boolean {
    return !this.hasExited && !this.stopping
  }
  pushFrame(bitmap: Uint8Array | null, lateMs?: number): void {
    if (this.running) this.frames.push(bitmap, lateMs)
  }
  pushAudio(block: SinkAudioBlock): void {
    if (this.running) this.sound?.push(block)
  }
  /** Fails when a file could not be finished. */
  stop(): Promise<void> {
    return (this.stopping ??= this.hasExited ? Promise.resolve() : this.finish())
  }

  private readLine(line: string): void {
    const [, name, value] = /^([a-z0-9_]+)=(.*)$/.exec(line) ?? []
    const number = Number(value)
    if (name === 'total_size' && Number.isFinite(number)) this.totalSize = number
    if (name === 'out_time_us' && number > 0) this.bitrateKbps = Math.round((this.totalSize * 8000) / number)
    if (name || !line) return
    // Before the tail is cut, or half a key would survive.
    const { secret } = this.options
    const masked = secret ? line.replaceAll(secret, '••••') : line
    this.errorTail = `${this.errorTail}${masked}\n`.slice(-keptErrorCharacters)
  }
  private reasonOf = (code: number | null): string =>
    this.errorTail.trim().split('\n').slice(-2).join(' ') || `The encoder stopped (exit ${code ?? 'signal'})`

  private noteEnd(code: number | null): number | null {
    this.hasExited = true
    for (const stopClock of this.stopClocks) stopClock()
    if (!this.stopping) this.options.onDied(this.reasonOf(code))
    return code
  }

  private async finish(): Promise<void> {
    for (const stopClock of this.stopClocks) stopClock()
    this.sound?.end()
    this.frames.end()
    const { filePath } = this.options
    if (!(await this.waitForEnd())) {
      this.child.kill('SIGKILL')
      if (filePath) throw new Error(`The recording could not be finished and may not play: ${filePath}`)
      return
    }
    const code = await this.ended
    if (filePath && (code !== 0 || lostEnd.test(this.errorTail)))
      throw new Error(`The recording could not be finished: ${this.reasonOf(code)}`)
  }
  private async waitForEnd(): Promise<boolean> {
    const { filePath } = this.options
    const endsWithin = (ms: number) =>
      new Promise<boolean>((resolve) => {
        const timer = setTimeout(resolve, ms, false)
        void this.ended.then(() => (clearTimeout(timer), resolve(true)))
      })
    if (!filePath) return endsWithin(ENCODER_STOP_TIMEOUT_MS)
    let progress = ''
    for (let stillMs = 0; stillMs < FILE_STANDSTILL_MS; stillMs += lookAgainMs) {
      const file = await stat(filePath).catch(() => null)
      const now = `${file?.size} ${file?.mtimeMs} ${this.frames.framesOut}`
      if (now !== progress) stillMs = 0
      progress = now
      if (await endsWithin(lookAgainMs)) return true
    }
    return false
  }
}
