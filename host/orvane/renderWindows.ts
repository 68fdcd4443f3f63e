import type { OutputSlidePayload } from '../../src/layers/renderState.ts'
import type { Win } from '../shell/shell.ts'
import { lastingHangMs } from '../windows/recovery.ts'
import { relayConsole } from '../windows/relayConsole.ts'
import { callEach, type CaptureSpec, type PaintSink } from './paintFrame.ts'
import type { CaptureDiagnostics } from './paintStatistics.ts'
import { WindowCapture, type CaptureOptions } from './windowCapture.ts'

export const MAX_WINDOW_RECOVERIES = 3
export const WINDOW_RECOVERY_WINDOW_MS = 60_000

export interface RecoveryNotice {
  phase: 'lost' | 'recovered' | 'failed'
  reason?: string
}
export interface RenderWindowHandle {
  key: string
  /** That of a slot changes whenever its strip does. */
  readonly win: Win | null
  /** This call made the window. */
  created: boolean
  /** Runs when the window goes by itself, not after this handle was released. */
  onClosed(callback: () => void): void
  onRecovery(callback: (notice: RecoveryNotice) => void): void
  /** The window closes with its last handle. */
  release(): void
  /** Answers how it is removed. */
  addSink(sink: PaintSink): () => void
  captureDiag(): CaptureDiagnostics | null
  noteGenlockTick(): void
  osrFrameRate(): number
  /** Only a slot has it: its window paints other outputs too. */
  sendSlidePayload?(payload: OutputSlidePayload): void
}
export interface RenderWindowRequest {
  key: string
  /** Only for a window that no display shows. */
  capture?: CaptureSpec
  captureOptions?: CaptureOptions
  create: () => Promise<Win>
  /** Settles when the page has loaded. */
  load: (win: Win) => Promise<void>
}
interface Held {
  holders: number
  sinks: Set<PaintSink>
  closedCbs: Set<() => void>
  recoveryCbs: Set<(notice: RecoveryNotice) => void>
}
interface RenderWindowEntry extends Held {
  key: string
  win: Win
  capture: WindowCapture | null
  recoveries: { count: number; firstAt: number } | null
}

const live = new Map<string, RenderWindowEntry>()
const loading = new Map<string, Promise<RenderWindowEntry>>()
export const listRenderWindows = (): Win[] =>
  Array.from(live.values(), ({ win }) => win).filter(({ destroyed }) => !destroyed)
const captures = new WeakMap<Win, WindowCapture>()
/** Also of one that is closing: its last messages may still be on their way. */
export const captureOfWindow = (win: Win): WindowCapture | undefined => captures.get(win)
const isCurrent = (entry: RenderWindowEntry) => live.get(entry.key) === entry && !entry.win.destroyed

function followClosing(entry: RenderWindowEntry): void {
  entry.win.on('closed', () => {
    if (live.get(entry.key) === entry) live.delete(entry.key)
    entry.capture?.end()
    const callbacks = Array.from(entry.closedCbs)
    entry.closedCbs.clear()
    entry.recoveryCbs.clear()
    callEach(callbacks, undefined, '[renderWindow] close handler threw:')
  })
}

/** On a busy machine a new page needs long for its first picture, and loaded anew it would begin from the start. */
export const startingPage = { forMs: 60_000, graceMs: 45_000 }

/** Reports a page that hangs and doesn't come back by itself. The room sees a picture that stands still. */
function onLastingHang(win: Win, report: () => void): void {
  let timer: NodeJS.Timeout | undefined
  let startedAt = Date.now()
  win.on('newPage', () => (startedAt = Date.now()))
  win.on('hung', () => {
    const isStarting = Date.now() - startedAt < startingPage.forMs
    timer = setTimeout(report, isStarting ? startingPage.graceMs : lastingHangMs)
  })
  for (const event of ['responsive', 'newPage', 'closed'] as const) win.on(event, () => clearTimeout(timer))
}

/** Else the browser's own page about the crash stays on the display, white and with a button. */
async function leaveBlack(win: Win): Promise<void> {
  const black = `document.title = 'Orvane Output'; document.documentElement.style.cssText = 'height: 100%; background: #000; cursor: none'`
  await win
    .load('about:blank')
    .then(() => win.run(black))
    .catch((error: unknown) => win.destroyed || console.error('[renderWindow] It could not be blacked out:', error))
}

/** A page that goes on dying is left down, for the operator to decide: reloading it for ever would only flicker. */
function installCrashRecovery(entry: RenderWindowEntry): void {
  const { key, win } = entry
  const tell = (notice: RecoveryNotice) => callEach(entry.recoveryCbs, notice, '[renderWindow] recovery handler threw:')
  const recover = (reason: string) => {
    if (!isCurrent(entry)) return
    const now = Date.now()
    const { recoveries: last } = entry
    const isRepeated = last !== null && now - last.firstAt <= WINDOW_RECOVERY_WINDOW_MS
    entry.recoveries = isRepeated ? { ...last, count: last.count + 1 } : { count: 1, firstAt: now }
    if (entry.recoveries.count > MAX_WINDOW_RECOVERIES) {
      console.error(
        `[renderWindow] ${key}: renderer gone (${reason}) after ${MAX_WINDOW_RECOVERIES} reloads — leaving it down for the operator`,
      )
      void leaveBlack(win)
      return tell({ phase: 'failed', reason })
    }
    console.error(`[renderWindow] ${key}: renderer gone (${reason}) — reloading`)
    tell({ phase: 'lost', reason })
    const stopWaiting = win.on('loaded', () => {
      stopWaiting()
      tell({ phase: 'recovered' })
    })
    win.reload().catch((error: unknown) => {
      stopWaiting()
      if (win.destroyed) return
      console.error(`[renderWindow] ${key}: reload after crash threw:`, error)
      tell({ phase: 'failed', reason: error instanceof Error ? error.message : String(error) })
    })
  }
  win.on('crashed', ({ reason }) => recover(reason))
  onLastingHang(win, () => recover('hung'))
}

async function makeEntry(request: RenderWindowRequest): Promise<RenderWindowEntry> {
  const { key, create, load } = request
  const win = await create()
  // Nobody can look into an output while it is on air.
  relayConsole(win, 'output')
  const capture = request.capture ? new WindowCapture(key, request.capture, request.captureOptions) : null
  if (capture) captures.set(win, capture)
  const entry: RenderWindowEntry = {
    key,
    win,
    capture,
    holders: 0,
    sinks: capture?.sinks ?? new Set(),
    closedCbs: new Set(),
    recoveryCbs: new Set(),
    recoveries: null,
  }
  live.set(key, entry)
  followClosing(entry)
  installCrashRecovery(entry)
  try {
    await capture?.installCapture(win)
    await load(win)
    return entry
  } catch (error) {
    if (live.get(key) === entry) live.delete(key)
    await win.close(true)
    throw error
  }
}

/** One holder's share of a window or a slot: what it adds goes when it lets go. */
export function createHolding(held: Held, onLastRelease: () => void) {
  const own: (() => void)[] = []
  let isReleased = false
  held.holders++
  const join = <Value>(callbacks: Set<(value: Value) => void>, callback: (value: Value) => void) => {
    // Its own function each time: two holders may add the same.
    const entry = (value: Value) => callback(value)
    const withdraw = () => void callbacks.delete(entry)
    if (!isReleased) callbacks.add(entry)
    own.push(withdraw)
    return withdraw
  }
  return {
    addSink: (sink: PaintSink) => join(held.sinks, sink),
    onClosed: (callback: () => void) => void join<void>(held.closedCbs, callback),
    onRecovery: (callback: (notice: RecoveryNotice) => void) => void join(held.recoveryCbs, callback),
    release(): void {
      if (isReleased) return
      isReleased = true
      for (const withdraw of own) withdraw()
      if (--held.holders === 0) onLastRelease()
    },
  }
}

function makeHandle(entry: RenderWindowEntry, created: boolean): RenderWindowHandle {
  const { key, win, capture } = entry
  const close = () => {
    if (live.get(key) === entry) live.delete(key)
    void win.close(true)
  }
  return {
    key,
    win,
    created,
    ...createHolding(entry, close),
    captureDiag: () => capture?.captureDiag() ?? null,
    noteGenlockTick: () => capture?.noteGenlockTick(),
    osrFrameRate: () => capture?.frameRate ?? 0,
  }
}

const captureText = (spec?: CaptureSpec) => spec && `${spec.width}x${spec.height}@${Math.round(spec.fps)}`

/** Who asks for the same key shares one window, also while it loads. */
export async function acquireRenderWindow(request: RenderWindowRequest): Promise<RenderWindowHandle> {
  const { key } = request
  const present = loading.get(key) ?? live.get(key)
  if (present) {
    const entry = await present
    if (captureText(entry.capture?.spec) === captureText(request.capture)) return makeHandle(entry, false)
    throw new Error(
      `Render window key collision: "${key}" is live with a different capture spec. Capture size and rate must be part of the key.`,
    )
  }
  const making = makeEntry(request)
  loading.set(key, making)
  try {
    return makeHandle(await making, true)
  } finally {
    loading.delete(key)
  }
}
