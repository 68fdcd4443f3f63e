import type { DecklinkOptions } from '../../bridge/areas/outputs.ts'
import type { SendAudio } from '../audio/ndiAudioWire.ts'
import type { RenderWindowAcquirer } from '../orvane/osrAcquire.ts'
import type { PaintFrame } from '../orvane/paintFrame.ts'
import { LastSecond } from '../orvane/paintStatistics.ts'
import type { RenderWindowHandle } from '../orvane/renderWindows.ts'
import { captureFigures, rounded, type OnStats } from '../orvane/sinkStatistics.ts'
import type { CardStats, DecklinkBridge, OpenedOutput } from './decklinkAddon.ts'
import { enableDecklinkAudio } from './decklinkAudio.ts'
import { premultiplyBGRA, probeKeyAlpha } from './keyAlpha.ts'
import { acquireMainLoopLag, acquireMainStallRecorder } from './mainLoopLag.ts'
import type { PaintRecord, SenderTimeline } from './timeline/records.ts'

const KEY_LEVEL = 255
const PAINT_HISTORY_MS = 60_000
const pace = { prerollFrames: 4, retryAfterFrames: 60, logEveryRetries: 30, probeAfterFrames: 30, statsMs: 500 }
const noStats: CardStats = { dropped: 0, repeated: 0, late: 0, scheduleFailures: 0, buffered: 0 }

export interface DecklinkSetup extends DecklinkOptions {
  card: DecklinkBridge
  audio: boolean
  onStats?: OnStats
  onFrameTick?: (window: RenderWindowHandle) => void
}

function orElse<Value>(ask: () => Value, otherwise: Value): Value {
  try {
    return ask()
  } catch {
    return otherwise
  }
}
const closeQuietly = async (card: DecklinkBridge, id: number) => {
  try {
    await card.closeOutput(id)
  } catch {
    // It was gone already.
  }
}

/** Hands every paint of a window to one connector of a card. */
export class DecklinkSender {
  readonly modeFrameRate: number
  readonly sendAudio: SendAudio | undefined
  private readonly lag = acquireMainLoopLag()
  private readonly stalls = acquireMainStallRecorder()
  /** Surfaces that the card still reads, by their tokens. */
  private readonly holds = new Map<number, () => void>()
  private readonly paints: PaintRecord[] = []
  private readonly recent = new LastSecond()
  private readonly removeSink: () => void
  private zeroCopy: boolean
  private lastToken = 0
  private framesSent = 0
  private errored = 0
  private playback = { started: false, startRetryAt: pace.prerollFrames, startRetries: 0 }
  private reading: { at: number; completed?: number; p95Ms: number; maxMs: number } = {
    at: -Infinity,
    p95Ms: 0,
    maxMs: 0,
  }

  constructor(
    readonly window: RenderWindowHandle,
    private readonly output: OpenedOutput,
    private readonly setup: DecklinkSetup,
  ) {
    const { card, audio, onFrameTick } = setup
    const { id } = output
    this.modeFrameRate = output.timeScale / output.frameDuration
    this.sendAudio = audio ? enableDecklinkAudio(card, id) : undefined
    this.zeroCopy = card.scheduleFrameFromIOSurface !== undefined && card.setFrameDone !== undefined
    if (this.zeroCopy) card.setFrameDone!(id, (token) => this.releaseHold(token))
    card.setFrameTick(id, () => {
      if (this.zeroCopy) window.noteGenlockTick()
      onFrameTick?.(window)
    })
    this.removeSink = window.addSink((frame) => this.onFrame(frame))
  }

  get transport(): PaintRecord['transport'] {
    return this.zeroCopy ? 'zero-copy' : 'cpu'
  }
  osrFrameRate = (): number => this.window.osrFrameRate()
  genlockOverride = (): boolean => this.osrFrameRate() > Math.round(this.modeFrameRate)
  timeline = (): SenderTimeline => ({
    paints: [...this.paints],
    native: orElse(() => this.setup.card.getFrameTimeline?.(this.output.id) ?? null, null),
    nativeAnchor: { monotonic: Number(process.hrtime.bigint()), wallMs: Date.now() },
    mainStalls: this.stalls.read(),
  })
  async close(): Promise<void> {
    this.removeSink()
    this.lag.release()
    this.stalls.release()
    await closeQuietly(this.setup.card, this.output.id)
    for (const token of this.holds.keys()) this.releaseHold(token)
  }

  private releaseHold(token: number): void {
    this.holds.get(token)?.()
    this.holds.delete(token)
  }

  private onFrame(frame: PaintFrame): void {
    const isKeyed = this.setup.keying === 'external'
    const isLegacy = isKeyed && this.setup.premultiply === true
    const isExact = frame.width === this.output.width && frame.height === this.output.height
    const startedAt = performance.now()
    const isShared = isExact && !isLegacy && this.scheduleSurface(frame)
    if (isShared || this.scheduleBitmap(frame, { isExact, isLegacy })) {
      this.notePaint(isShared ? 'zero-copy' : 'cpu', startedAt)
      if (isKeyed && this.framesSent === pace.probeAfterFrames)
        probeKeyAlpha(frame, isShared ? 'zero-copy IOSurface' : 'CPU bitmap')
      this.startPlayback()
    } else this.errored++
    // Also of a card that refuses every frame: the operator must see it.
    if (startedAt - this.reading.at >= pace.statsMs) this.report(frame, startedAt)
  }

  private scheduleSurface({ surface }: PaintFrame): boolean {
    if (!this.zeroCopy || !surface) return false
    const token = ++this.lastToken
    this.holds.set(token, surface.acquire())
    try {
      this.setup.card.scheduleFrameFromIOSurface!(this.output.id, surface.ioSurface, token, surface.rowOffset)
    } catch (error) {
      this.releaseHold(token)
      this.zeroCopy = false
      console.warn(
        '[decklink] zero-copy capture refused a frame — falling back to the CPU path for this output:',
        error,
      )
    }
    return this.zeroCopy
  }
  private scheduleBitmap(frame: PaintFrame, { isExact, isLegacy }: { isExact: boolean; isLegacy: boolean }): boolean {
    const { id, width, height } = this.output
    const bgra = (!isExact && frame.resizeTo?.(width, height)) || frame.bitmap()
    return orElse(() => (this.setup.card.scheduleFrame(id, isLegacy ? premultiplyBGRA(bgra) : bgra), true), false)
  }

  private notePaint(transport: PaintRecord['transport'], startedAt: number): void {
    const { paints } = this
    const paintAtMs = Date.now()
    this.framesSent++
    this.recent.note(startedAt)
    paints.push({
      paintAtMs,
      paintGapMs: paintAtMs - (paints.at(-1)?.paintAtMs ?? paintAtMs),
      scheduleCallMs: rounded(performance.now() - startedAt, 3),
      mainLagMs: this.reading.p95Ms,
      mainLagMaxMs: this.reading.maxMs,
      transport,
    })
    while (paints[0]!.paintAtMs < paintAtMs - PAINT_HISTORY_MS) paints.shift()
  }

  private startPlayback(): void {
    const { playback } = this
    if (playback.started || this.framesSent < playback.startRetryAt) return
    try {
      this.setup.card.startScheduledPlayback(this.output.id)
      playback.started = true
    } catch (error) {
      if (playback.startRetries++ % pace.logEveryRetries === 0)
        console.warn(
          `[decklink] StartScheduledPlayback failed (attempt ${playback.startRetries}); retrying ~1/s:`,
          error,
        )
      playback.startRetryAt = this.framesSent + pace.retryAfterFrames
      this.errored++
    }
  }

  private report({ width, height }: PaintFrame, now: number): void {
    const stats = orElse(() => this.setup.card.outputStats(this.output.id), noStats)
    const { dropped, completed, audioBuffered, audioUnderruns = 0, audioShed = 0, ...counts } = stats
    const before = this.reading
    this.reading = { at: now, completed, ...this.lag.read() }
    const gained = completed !== undefined && before.completed !== undefined && completed - before.completed
    this.setup.onStats?.({
      ...counts,
      fps: this.recent.count(now),
      framesSent: this.framesSent,
      droppedFrames: this.errored,
      overwritten: dropped,
      captureWidth: width,
      captureHeight: height,
      ...(gained !== false && { completedPerSec: rounded((gained * 1000) / (now - before.at), 1) }),
      mainLagP95Ms: this.reading.p95Ms,
      mainLagMaxMs: this.reading.maxMs,
      ...(audioBuffered !== undefined && { audioBuffered, audioUnderruns, audioShed }),
      ...captureFigures(this.window),
    })
  }
}

export async function attachDecklinkSender(
  acquire: RenderWindowAcquirer,
  setup: DecklinkSetup,
): Promise<DecklinkSender> {
  const { card, devicePersistentId: persistentId, displayMode = '', keying } = setup
  if (!persistentId) throw new Error('Choose a device in this output’s settings first.')
  const output = await card.openOutput({ persistentId, displayMode })
  const { id, width, height, timeScale, frameDuration } = output
  let window: RenderWindowHandle | undefined
  try {
    if (keying === 'external') card.enableExternalKey(id, KEY_LEVEL)
    window = await acquire({ width, height, fps: timeScale / frameDuration })
    return new DecklinkSender(window, output, setup)
  } catch (error) {
    window?.release()
    await closeQuietly(card, id)
    throw error
  }
}
