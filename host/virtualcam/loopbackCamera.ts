import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { SinkOpenResult } from '../../bridge/areas/outputs.ts'
import { feedArguments } from '../encode/encodeArguments.ts'
import { FfmpegFeed } from '../encode/ffmpegFeed.ts'
import { ffmpegProgram } from '../media/programs.ts'
import { cameraName, idleStatus, type ExtensionStatus, type VirtualcamBridge } from './virtualcamAddon.ts'

const timing = { fps: 30, feedingWithinMs: 2000, restartAfterMs: 2000 }
const installCommand = `modprobe v4l2loopback card_label="${cameraName}" exclusive_caps=1`

/** On Linux the camera is a device of the v4l2loopback driver, into which ffmpeg writes. */
export class LoopbackCamera implements VirtualcamBridge {
  private device: string | null = null
  private feed: FfmpegFeed | null = null
  private failure = { reason: '', at: -Infinity }
  private counts = { framesEnqueued: 0, framesDropped: 0, enqueueMaxMicros: 0 }
  private totalMicros = 0
  private lastFrameAt: number | null = null

  constructor(
    private readonly deviceList = '/sys/class/video4linux',
    private readonly findProgram = ffmpegProgram,
  ) {}

  private findDevice(): string | null {
    try {
      const nameOf = (device: string) => readFileSync(join(this.deviceList, device, 'name'), 'utf8').trim()
      const found = readdirSync(this.deviceList).find((device) => nameOf(device) === cameraName)
      return found ? `/dev/${found}` : null
    } catch {
      // Without any camera the folder isn't there.
      return null
    }
  }

  openSink(): SinkOpenResult {
    const alreadyOpen = this.device !== null
    const closed = (reason: string, message: string) => ({ ok: false, reason, message, streamName: '' })
    if (!this.findProgram()) return closed('no-ffmpeg', 'ffmpeg is not installed: the camera needs it.')
    this.device ??= this.findDevice()
    if (!this.device) return closed('no-device', 'The camera is not installed.')
    return { ok: true, alreadyOpen, reason: '', message: '', streamName: this.device }
  }
  closeSink(): void {
    void this.feed?.stop()
    this.feed = this.device = null
    this.failure = { reason: '', at: -Infinity }
  }

  enqueueFrame(bgra: Uint8Array, width: number, height: number): boolean {
    const startedAt = performance.now()
    if (!this.feed?.running && startedAt - this.failure.at > timing.restartAfterMs) this.startFeed(width, height)
    const dropped = this.feed?.frames.droppedFrames
    this.feed?.pushFrame(bgra)
    // An ffmpeg that can't open the device takes a few frames before it ends.
    const isTaken =
      this.feed?.running === true && this.feed.frames.droppedFrames === dropped && this.feed.frames.framesOut > 1
    this.counts[isTaken ? 'framesEnqueued' : 'framesDropped']++
    if (!isTaken) return false
    const micros = (performance.now() - startedAt) * 1000
    this.totalMicros += micros
    this.counts.enqueueMaxMicros = Math.max(this.counts.enqueueMaxMicros, Math.round(micros))
    this.lastFrameAt = startedAt
    return true
  }
  private startFeed(width: number, height: number): void {
    const program = this.findProgram()
    if (!program || !this.device) return
    const capture = { width, height, fps: timing.fps }
    const values = [...feedArguments(capture, { hasSound: false }), '-pix_fmt', 'yuv420p', '-f', 'v4l2', this.device]
    const onDied = (reason: string) => {
      if (reason !== this.failure.reason) console.error(`[virtualcam] ${reason}`)
      this.failure = { reason, at: performance.now() }
      this.lastFrameAt = null
    }
    this.feed = new FfmpegFeed({ ...capture, program, values, hasSound: false, onDied })
  }

  extensionStatus(): ExtensionStatus {
    const deviceAvailable = this.findDevice() !== null
    const lastFrameAgeMs = this.lastFrameAt === null ? -1 : Math.round(performance.now() - this.lastFrameAt)
    return {
      ...idleStatus,
      ...this.counts,
      state: deviceAvailable ? 'activated' : 'not-installed',
      deviceAvailable,
      feeding: this.feed?.running === true && lastFrameAgeMs >= 0 && lastFrameAgeMs < timing.feedingWithinMs,
      sinkOpen: this.device !== null,
      sinkStreamName: this.device ?? '',
      lastFrameAgeMs,
      enqueueAvgMicros: Math.round(this.totalMicros / Math.max(1, this.counts.framesEnqueued)),
      message: this.failure.reason,
    }
  }
  /** The program never asks for root: it says what to run. */
  activateExtension(): void {
    if (!this.findDevice())
      throw new Error(`Install the package v4l2loopback-dkms, then run as root: ${installCommand}`)
  }
  deactivateExtension(): void {
    throw new Error('Run as root: modprobe -r v4l2loopback')
  }
}
