import type { Win } from '../shell/shell.ts'
import { hangGraceMs } from '../windows/recovery.ts'

export const MAX_WINDOW_RECOVERIES = 3
export const WINDOW_RECOVERY_WINDOW_MS = 60_000

export interface RecoveryNotice {
  phase: 'lost' | 'recovered' | 'failed'
  reason?: string
}
export interface RenderWindowHandle {
  key: string
  win: Win
  /** This call made the window. */
  created: boolean
  /** Runs when the window goes by itself, not after this handle was released. */
  onClosed(callback: () => void): void
  onRecovery(callback: (notice: RecoveryNotice) => void): void
  /** The window closes with its last handle. */
  release(): void
}
export interface RenderWindowRequest {
  key: string
  create: () => Promise<Win>
  /** Settles when the page has loaded. */
  load: (win: Win) => Promise<void>
}
interface RenderWindowEntry {
  key: string
  win: Win
  holders: number
  closedCallbacks: Set<() => void>
  recoveryCallbacks: Set<(notice: RecoveryNotice) => void>
  recoveries: { count: number; firstAt: number } | null
}

const live = new Map<string, RenderWindowEntry>()
const loading = new Map<string, Promise<RenderWindowEntry>>()
export const listRenderWindows = (): Win[] =>
  Array.from(live.values(), ({ win }) => win).filter(({ destroyed }) => !destroyed)
const isCurrent = (entry: RenderWindowEntry) => live.get(entry.key) === entry && !entry.win.destroyed

function callEach<Value>(callbacks: Iterable<(value: Value) => void>, value: Value, what: string): void {
  for (const callback of Array.from(callbacks)) {
    try {
      callback(value)
    } catch (error) {
      console.error(`[renderWindow] ${what} handler threw:`, error)
    }
  }
}

function followClosing(entry: RenderWindowEntry): void {
  entry.win.on('closed', () => {
    if (live.get(entry.key) === entry) live.delete(entry.key)
    const callbacks = Array.from(entry.closedCallbacks)
    entry.closedCallbacks.clear()
    entry.recoveryCallbacks.clear()
    callEach(callbacks, undefined, 'close')
  })
}

/** Reports a page that hangs and doesn't come back by itself. The room sees a picture that stands still. */
function onLastingHang(win: Win, report: () => void): void {
  let timer: NodeJS.Timeout | undefined
  win.on('hung', () => (timer = setTimeout(report, hangGraceMs)))
  for (const event of ['responsive', 'newPage', 'closed'] as const) win.on(event, () => clearTimeout(timer))
}

/** A page that goes on dying is left down, for the operator to decide: reloading it for ever would only flicker. */
function recoverPage(entry: RenderWindowEntry): void {
  const { key, win } = entry
  const tell = (notice: RecoveryNotice) => callEach(entry.recoveryCallbacks, notice, 'recovery')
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

async function makeEntry({ key, create, load }: RenderWindowRequest): Promise<RenderWindowEntry> {
  const win = await create()
  const entry: RenderWindowEntry = {
    key,
    win,
    holders: 0,
    closedCallbacks: new Set(),
    recoveryCallbacks: new Set(),
    recoveries: null,
  }
  live.set(key, entry)
  followClosing(entry)
  recoverPage(entry)
  try {
    await load(win)
    return entry
  } catch (error) {
    if (live.get(key) === entry) live.delete(key)
    await win.close(true)
    throw error
  }
}

function makeHandle(entry: RenderWindowEntry, created: boolean): RenderWindowHandle {
  const own: (() => void)[] = []
  let isReleased = false
  entry.holders++
  const join = <Callback>(callbacks: Set<Callback>, callback: Callback) => {
    if (isReleased) return
    callbacks.add(callback)
    own.push(() => callbacks.delete(callback))
  }
  return {
    key: entry.key,
    win: entry.win,
    created,
    onClosed: (callback) => join(entry.closedCallbacks, () => callback()),
    onRecovery: (callback) => join(entry.recoveryCallbacks, (notice: RecoveryNotice) => callback(notice)),
    release() {
      if (isReleased) return
      isReleased = true
      for (const withdraw of own) withdraw()
      if (--entry.holders > 0) return
      if (live.get(entry.key) === entry) live.delete(entry.key)
      void entry.win.close(true)
    },
  }
}

/** Who asks for the same key shares one window, also while it loads. */
export async function acquireRenderWindow(request: RenderWindowRequest): Promise<RenderWindowHandle> {
  const { key } = request
  const present = loading.get(key) ?? live.get(key)
  if (present) return makeHandle(await present, false)
  const making = makeEntry(request)
  loading.set(key, making)
  try {
    return makeHandle(await making, true)
  } finally {
    loading.delete(key)
  }
}
