import {
  liveInputKeyOf,
  parseLiveInputKey,
  type LiveInputStatus,
  type VideoInputConfig,
} from '../../fills/liveInput.ts'
import { liveInputOpeners, type OpenedInput, type Opener, type Opening } from './openers.ts'

/** Of an owner that has no end of its own, such as one that renews it with every picture that it draws. */
export const LIVE_INPUT_LEASE_MS = 5000
const SWEEP_EVERY_MS = 1000
/** The next slide may want it again. */
export const LIVE_INPUT_RELEASE_DELAY_MS = 3000
export const LIVE_INPUT_RETRY_BACKOFF_MS = [1000, 2000, 5000, 10_000]

export interface LiveInputView {
  key: string
  protocol: string
  source: string
  status: LiveInputStatus
  element: HTMLVideoElement | null
  lastFrameAt?: number | undefined
  errorMessage?: string | undefined
}
const LOOK_EVERY_MS = 250

type Owner = string | symbol
type Listener = (key: string, view: LiveInputView) => void
interface LiveInputEntry {
  view: LiveInputView
  owners: Set<Owner>
  /** When those run out that have one. */
  leases: Map<Owner, number>
  /** One attempt to have the source open. What an earlier one still reports is ignored. */
  attempt: { input?: OpenedInput } | null
  /** The size of the picture that may be shown; empty while there is none. */
  shownSize: string
  retryAttempt: number
  retryTimer?: ReturnType<typeof setTimeout> | undefined
  releaseTimer?: ReturnType<typeof setTimeout> | undefined
}

const byKey = (configs: readonly VideoInputConfig[]) => new Map(configs.map((one) => [liveInputKeyOf(one), one]))
const isRefusal = (error: unknown) =>
  error instanceof Error && ['NotAllowedError', 'SecurityError'].includes(error.name)

/** Turns the key of a camera, screen, network source or guest into a playing element, once for all in a window. */
export class LiveInputManager {
  private readonly entries = new Map<string, LiveInputEntry>()
  private readonly listeners = new Set<Listener>()
  private storeConfigs = byKey([])
  private transportConfigs = byKey([])
  private readonly openers: Partial<Record<string, Opener>>
  /** Streams that take the place of the sources themselves. */
  private readonly stubs = new Map<string, MediaStream>()
  private leaseSweeper: ReturnType<typeof setInterval> | undefined

  constructor(openers = liveInputOpeners) {
    this.openers = openers
  }

  setStoreConfigs = (configs: readonly VideoInputConfig[]): void => this.setConfigs('storeConfigs', configs)
  /** Those that came with a slide from another window. */
  setTransportConfigs = (configs: readonly VideoInputConfig[] | null): void =>
    this.setConfigs('transportConfigs', configs ?? [])
  getConfig = (key: string): VideoInputConfig | null =>
    this.transportConfigs.get(key) ?? this.storeConfigs.get(key) ?? null
  private setConfigs(table: 'storeConfigs' | 'transportConfigs', configs: readonly VideoInputConfig[]): void {
    const setupOf = ({ view }: LiveInputEntry) => JSON.stringify(this.getConfig(view.key))
    const before = Array.from(this.entries.values(), (entry) => [entry, setupOf(entry)] as const)
    this[table] = byKey(configs)
    for (const [entry, setup] of before) if (setup !== setupOf(entry)) this.emit(entry)
  }
  keyForInputId = (inputId: string): string | null =>
    [...this.storeConfigs, ...this.transportConfigs].find(([, { id }]) => id === inputId)?.[0] ?? null
  resolveKey = (keyOrId: string): string | null => (keyOrId.includes(':') ? keyOrId : this.keyForInputId(keyOrId))

  /** Status, size and setup; never each frame. */
  onChange = (listener: Listener): (() => void) => {
    this.listeners.add(listener)
    return () => void this.listeners.delete(listener)
  }
  peek(key: string): LiveInputView | null {
    const entry = this.entries.get(key)
    return entry ? { ...entry.view } : null
  }
  /** Only while it has a picture that may be shown. */
  peekElement(key: string): HTMLVideoElement | null {
    const entry = this.entries.get(key)
    return entry?.shownSize ? entry.view.element : null
  }
  status = (key: string): LiveInputStatus => this.entries.get(key)?.view.status ?? 'offline'
  list = (): LiveInputView[] => Array.from(this.entries.values(), ({ view }) => ({ ...view }))

  acquire(keyOrId: string, owner: Owner): LiveInputView | null {
    const key = this.resolveKey(keyOrId)
    if (key === null) return null
    const entry = this.ensureEntry(key)
    entry.owners.add(owner)
    clearTimeout(entry.releaseTimer)
    entry.releaseTimer = undefined
    if (!entry.attempt && !entry.retryTimer) void this.connect(entry)
    return { ...entry.view }
  }
  /** As `acquire`, but it ends by itself unless it is renewed. */
  retain(keyOrId: string, owner: Owner): LiveInputView | null {
    const view = this.acquire(keyOrId, owner)
    if (!view) return null
    this.ensureEntry(view.key).leases.set(owner, Date.now() + LIVE_INPUT_LEASE_MS)
    this.startLeaseSweeper()
    return view
  }
  private startLeaseSweeper(): void {
    this.leaseSweeper ??= setInterval(() => this.sweepLeases(), SWEEP_EVERY_MS)
  }
  ownersOf = (key: string): Owner[] => Array.from(this.entries.get(key)?.owners ?? [])
  sweepLeases(now = Date.now()): void {
    for (const [key, { leases }] of this.entries)
      for (const [owner, endsAt] of leases) if (endsAt <= now) this.release(key, owner)
    if (Array.from(this.entries.values()).some(({ leases }) => leases.size)) return
    clearInterval(this.leaseSweeper)
    this.leaseSweeper = undefined
  }
  release(keyOrId: string, owner: Owner): void {
    const entry = this.entries.get(this.resolveKey(keyOrId) ?? '')
    entry?.leases.delete(owner)
    if (!entry?.owners.delete(owner) || entry.owners.size) return
    entry.releaseTimer = setTimeout(() => {
      entry.retryAttempt = 0
      this.disconnect(entry, 'offline')
    }, LIVE_INPUT_RELEASE_DELAY_MS)
  }

  /** Whoever shows this input gets the stream in its place from now on. Null takes the source again with the next opening. */
  setStub(keyOrId: string, stream: MediaStream | null): void {
    const key = this.resolveKey(keyOrId) ?? keyOrId
    if (stream) this.stubs.set(key, stream)
    else this.stubs.delete(key)
    const entry = this.entries.get(key)
    if (!stream || !entry?.owners.size) return
    this.disconnect(entry, 'offline')
    void this.connect(entry)
  }
  dispose(): void {
    clearInterval(this.leaseSweeper)
    this.leaseSweeper = undefined
    for (const entry of this.entries.values()) {
      clearTimeout(entry.releaseTimer)
      entry.owners.clear()
      this.disconnect(entry, 'offline')
      if (entry.view.element) entry.view.element.srcObject = null
    }
    for (const all of [this.entries, this.listeners, this.stubs]) all.clear()
  }

  private ensureEntry(key: string): LiveInputEntry {
    const known = this.entries.get(key)
    if (known) return known
    const view: LiveInputView = { key, ...parseLiveInputKey(key), status: 'offline', element: null }
    const entry: LiveInputEntry = {
      view,
      owners: new Set(),
      leases: new Map(),
      attempt: null,
      shownSize: '',
      retryAttempt: 0,
    }
    this.entries.set(key, entry)
    return entry
  }
  private emit({ view }: LiveInputEntry): void {
    for (const listener of Array.from(this.listeners))
      try {
        listener(view.key, { ...view })
      } catch (error) {
        console.warn('[liveInputs] A listener failed:', error)
      }
  }
  private update(
    entry: LiveInputEntry,
    status: LiveInputStatus,
    errorMessage?: string,
    shownSize = entry.shownSize,
  ): void {
    const { view } = entry
    if (view.status === status && view.errorMessage === errorMessage && entry.shownSize === shownSize) return
    Object.assign(view, { status, errorMessage })
    entry.shownSize = shownSize
    this.emit(entry)
  }

  private openStream({ view }: LiveInputEntry, events: Pick<Opening, 'report' | 'lost'>): Promise<OpenedInput> {
    const { key, protocol, source } = view
    const stub = this.stubs.get(key)
    const open: Opener | undefined = stub ? async () => ({ stream: stub, close: () => {} }) : this.openers[protocol]
    if (!open) throw new Error(`Unknown live input protocol: ${protocol}`)
    return open(source, { config: this.getConfig(key), ...events })
  }
  private async connect(entry: LiveInputEntry): Promise<void> {
    const attempt: LiveInputEntry['attempt'] = {}
    const isCurrent = () => entry.attempt === attempt
    let isHidden = false
    entry.attempt = attempt
    this.update(entry, 'connecting')
    try {
      const input = await this.openStream(entry, {
        report: ({ status, message, hidesPicture = false }) => {
          isHidden = hidesPicture
          if (isCurrent()) this.update(entry, status, message, isHidden ? '' : entry.shownSize)
        },
        lost: () => isCurrent() && this.fail(entry, 'offline', 'signal lost'),
      })
      if (!isCurrent()) return input.close()
      attempt.input = input
      entry.retryAttempt = 0
      this.attach(entry, input.stream, isCurrent, () => isHidden)
    } catch (error) {
      const message = error instanceof Error ? error.message : String(error)
      if (isCurrent()) this.fail(entry, isRefusal(error) ? 'permission-denied' : 'offline', message)
    }
  }
  private attach(entry: LiveInputEntry, stream: MediaStream, isCurrent: () => boolean, isHidden: () => boolean): void {
    const element = (entry.view.element ??= document.createElement('video'))
    Object.assign(element, { muted: true, playsInline: true, autoplay: true, srcObject: stream })
    element.play().catch(() => {})
    const look = () => isCurrent() && element.requestVideoFrameCallback(onFrame)
    const onFrame = () => {
      if (!isCurrent()) return
      // Asked at each frame, the browser would lay the whole window out anew for it.
      setTimeout(look, LOOK_EVERY_MS)
      if (isHidden() || !element.videoWidth) return
      entry.view.lastFrameAt = Date.now()
      this.update(entry, 'live', undefined, `${element.videoWidth}x${element.videoHeight}`)
    }
    look()
  }
  private fail(entry: LiveInputEntry, status: LiveInputStatus, message: string): void {
    this.disconnect(entry, status, message)
    if (entry.owners.size) this.scheduleRetry(entry)
  }
  private scheduleRetry(entry: LiveInputEntry): void {
    const delay = LIVE_INPUT_RETRY_BACKOFF_MS[entry.retryAttempt++] ?? LIVE_INPUT_RETRY_BACKOFF_MS.at(-1)
    entry.retryTimer = setTimeout(() => {
      entry.retryTimer = undefined
      if (!entry.attempt) void this.connect(entry)
    }, delay)
  }
  private disconnect(entry: LiveInputEntry, status: LiveInputStatus, message?: string): void {
    clearTimeout(entry.retryTimer)
    entry.retryTimer = undefined
    const input = entry.attempt?.input
    entry.attempt = null
    input?.close()
    // Whoever draws it lets go of it first.
    this.update(entry, status, message, '')
  }
}

let manager: LiveInputManager | undefined
export const getLiveInputManager = (): LiveInputManager => (manager ??= new LiveInputManager())
