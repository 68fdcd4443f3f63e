import type { Paint, PaintOptions, PaintStream, SharedTexture, Win } from '../shell/shell.ts'
import { startDueTimer } from './dueTimer.ts'
import { callEach, resizeBitmap, type CaptureSpec, type PaintFrame, type PaintSink } from './paintFrame.ts'
import { PaintStatistics, type CaptureDiagnostics } from './paintStatistics.ts'

export const OSR_OVERSAMPLE_FPS = 240
const REPEAT_IDLE_FACTOR = 1.5
const GENLOCK_IDLE_TICKS = 3
const GENLOCK_PAINT_GUARD_FACTOR = 1.5
const GENLOCK_PAINT_GUARD_MS = 2000

/** How a card's tick gets the page's picture out: by painting more often, by asking for each paint, or not at all. */
export function osrCommitMode(): 'oversample' | 'invalidate' | 'mode' {
  const mode = process.env.ORVANE_OSR_COMMIT
  return mode === 'invalidate' || mode === 'mode' ? mode : 'oversample'
}

export type SurfaceReader = (
  handle: unknown,
  into: Uint8Array,
  firstRow: number,
  rows: number,
  rowBytes: number,
) => void
export interface CaptureOptions extends Omit<PaintOptions, keyof CaptureSpec> {
  resolveSurfaceReader?: () => SurfaceReader | null
}
interface GenlockState {
  raised: boolean
  watchdog?: NodeJS.Timeout
  overSince: number
  blocked: boolean
}

let hasWarnedOfSurfaces = false
let hasWarnedOfFormat = false
function warnOfSurfaces(text: string): void {
  if (!hasWarnedOfSurfaces) console.warn(text)
  hasWarnedOfSurfaces = true
}

/** The paints of one off-screen window on their way to its sinks, without a gap when the page rests. */
export class WindowCapture {
  readonly sinks = new Set<PaintSink>()
  frameRate: number
  private readonly modeRate: number
  private readonly periodMs: number
  private readonly diag: PaintStatistics
  private readonly lastImages = new Map<number | undefined, { frame: PaintFrame; at: number }>()
  private readonly genlock: GenlockState = { raised: false, overSince: 0, blocked: false }
  private stream: PaintStream | null = null
  private stopRepeats = () => {}
  private sharedTexturePaint = false
  private surfaceScratch = new Uint8Array()

  constructor(
    private readonly key: string,
    readonly spec: CaptureSpec,
    private readonly options: CaptureOptions = {},
  ) {
    this.frameRate = this.modeRate = Math.min(OSR_OVERSAMPLE_FPS, Math.max(1, Math.round(spec.fps)))
    this.periodMs = 1000 / Math.min(OSR_OVERSAMPLE_FPS, Math.max(1, spec.fps))
    this.diag = new PaintStatistics(spec.fps)
  }

  async installCapture(win: Win): Promise<void> {
    this.stream = await win.paints({ ...this.options, ...this.spec, fps: 1000 / this.periodMs }, (paint) =>
      paint.texture ? this.onTexturePaint(paint, paint.texture) : this.onBitmapPaint(paint),
    )
    if (!win.destroyed) this.stopRepeats = startDueTimer(this.periodMs, () => this.repeat())
  }
  end(): void {
    this.stopRepeats()
    clearTimeout(this.genlock.watchdog)
    this.sinks.clear()
    this.lastImages.clear()
  }
  forcePaint = (): void => this.stream?.force()
  captureDiag = (): CaptureDiagnostics | null => this.diag.readCaptureDiag(performance.now())

  private onBitmapPaint({ width, height, band, paintedAt, bitmap = new Uint8Array() }: Paint): void {
    const resizeTo = (toWidth: number, toHeight: number) => resizeBitmap(bitmap, { width, height }, toWidth, toHeight)
    const frame: PaintFrame = { width, height, band, paintedAt, bitmap: () => bitmap, resizeTo }
    // Kept without a sink too: a slide at rest is not painted again for the first one.
    this.lastImages.set(band, { frame, at: performance.now() })
    if (!this.sinks.size) return
    this.sharedTexturePaint = false
    this.dispatchToSinks(frame)
  }

  private onTexturePaint({ width, height }: Paint, texture: SharedTexture): void {
    if (!texture.handle) {
      warnOfSurfaces(
        '[renderWindow] shared-texture paint carries no IOSurface handle — this platform cannot do zero-copy capture; turn off "Zero-copy capture" on the output',
      )
      return texture.release()
    }
    if (texture.pixelFormat !== 'bgra' && !hasWarnedOfFormat) {
      hasWarnedOfFormat = true
      console.warn(
        `[renderWindow] shared-texture pixelFormat is "${texture.pixelFormat}" (expected bgra) — feeding anyway, colors may be swapped`,
      )
    }
    this.sharedTexturePaint = true
    let holds = 0
    const acquire = () => {
      let isHeld = true
      holds++
      return () => {
        if (isHeld && --holds === 0) texture.release()
        isHeld = false
      }
    }
    const giveBack = acquire()
    let read: Uint8Array | undefined
    const bitmap = () => (read ??= this.readSurface(texture, width, height))
    this.dispatchToSinks({
      width,
      height,
      bitmap,
      surface: { ioSurface: texture.handle, rowOffset: texture.firstRow, acquire },
    })
    giveBack()
  }

  private readSurface({ handle, firstRow }: SharedTexture, width: number, height: number): Uint8Array {
    if (this.surfaceScratch.length !== width * height * 4) this.surfaceScratch = new Uint8Array(width * height * 4)
    const read = this.options.resolveSurfaceReader?.()
    if (read) read(handle, this.surfaceScratch, firstRow, height, width * 4)
    else warnOfSurfaces('[renderWindow] native ioSurfaceRead unavailable — shared-texture frames degrade to black')
    return this.surfaceScratch
  }

  private dispatchToSinks(frame: PaintFrame): void {
    const startedAt = performance.now()
    // The bands of a strip are painted one by one; the first speaks for the window.
    if (!frame.band) this.guardPaintRate(this.diag.recordPaintStart(startedAt), startedAt)
    callEach(this.sinks, frame, '[renderWindow] sink threw on paint:')
    this.diag.recordHandlers(startedAt, performance.now())
  }

  private repeat(): void {
    const idleSince = performance.now() - REPEAT_IDLE_FACTOR * this.periodMs
    for (const { frame, at } of this.lastImages.values())
      if (at <= idleSince) callEach(this.sinks, { ...frame, repeat: true }, '[renderWindow] sink threw on paint:')
  }

  noteGenlockTick(): void {
    const { genlock } = this
    if (osrCommitMode() !== 'oversample' || genlock.blocked) return
    clearTimeout(genlock.watchdog)
    const idleMs = Math.max(50, Math.round((GENLOCK_IDLE_TICKS * 1000) / Math.max(1, this.spec.fps)))
    genlock.watchdog = setTimeout(() => this.releaseGenlock(), idleMs)
    if (genlock.raised || !this.sharedTexturePaint) return
    genlock.raised = true
    this.setFrameRate(OSR_OVERSAMPLE_FPS)
  }
  private releaseGenlock(): void {
    const { genlock } = this
    clearTimeout(genlock.watchdog)
    genlock.overSince = 0
    if (genlock.raised) this.setFrameRate(this.modeRate)
    genlock.raised = false
  }
  private guardPaintRate(paints: number, now: number): void {
    const { genlock, spec } = this
    if (!genlock.raised) return
    if (paints <= GENLOCK_PAINT_GUARD_FACTOR * spec.fps) genlock.overSince = 0
    else if (!genlock.overSince) genlock.overSince = now
    else if (now - genlock.overSince >= GENLOCK_PAINT_GUARD_MS) {
      genlock.blocked = true
      console.warn(
        `[renderWindow] ${this.key}: paints ran at ${paints}/s against a ${spec.fps.toFixed(2)}fps mode for ${GENLOCK_PAINT_GUARD_MS}ms — dropping the genlock commit oversample back to the mode rate`,
      )
      this.releaseGenlock()
    }
  }
  private setFrameRate(rate: number): void {
    try {
      this.stream?.setRate(rate)
      this.frameRate = rate
    } catch (error) {
      console.error('[renderWindow] setFrameRate failed:', error)
    }
  }
}
