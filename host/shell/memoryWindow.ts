import { joinParts } from '../../bridge/wire.ts'
import { createEvents, type EventValues } from './events.ts'
import type {
  Display,
  PageTrust,
  Paint,
  PaintOptions,
  PaintStream,
  Rect,
  Sender,
  Win,
  WindowOptions,
  WindowState,
  WinEvents,
} from './shell.ts'

const emptyPng = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==',
  'base64',
)

/** A window without a browser, and what a test does in the place of its page and of the person before it. */
export class MemoryWin implements Win {
  readonly trust: PageTrust
  destroyed = false
  url: string
  /** What the host sent to the page's bridge. */
  readonly posted: Uint8Array[] = []
  /** The scripts that the host ran in the page, oldest first. */
  readonly scripts: string[] = []
  /** What the page answers to a script. */
  answerScript: (script: string) => unknown = () => undefined
  /** Set once its paints are captured: a test paints in the place of the page. */
  captured: (PaintOptions & { paint: (paint: Paint) => void; forced: number }) | null = null
  private readonly events = createEvents<WinEvents>()
  private place: Rect
  private shownAs: WindowState

  constructor(
    readonly id: number,
    readonly options: WindowOptions,
    private readonly receive: (from: Sender, data: Uint8Array) => void,
  ) {
    this.trust = options.trust ?? 'own'
    this.url = options.url
    this.place = { x: 0, y: 0, width: 1280, height: 720, ...options.bounds }
    this.shownAs = options.show === false || options.offscreen ? 'hidden' : 'normal'
  }

  on<E extends keyof WinEvents>(event: E, listener: WinEvents[E]): () => void {
    return this.events.on(event, listener)
  }
  raise<E extends keyof WinEvents>(event: E, ...values: EventValues<WinEvents[E]>): unknown[] {
    return this.events.emit(event, ...values)
  }
  /** Bytes from the page's bridge. */
  deliver(data: Uint8Array): void {
    this.receive({ win: this, frame: 'main', origin: new URL(this.url).origin }, data)
  }
  /** The page asks for an address, itself or in a new window; answers false when that was refused. */
  navigate(url: string, popupName?: string): boolean {
    const request = { url, popup: popupName !== undefined, name: popupName ?? '' }
    return !this.raise('navigate', request).includes(false)
  }

  async load(url: string): Promise<void> {
    this.url = url
    this.raise('newPage')
    this.raise('loaded', url)
  }
  reload(): Promise<void> {
    return this.load(this.url)
  }
  async close(force = false): Promise<boolean> {
    if (this.destroyed) return true
    if (!force && (await Promise.all(this.raise('close'))).includes(false)) return false
    this.destroyed = true
    this.raise('closed')
    return true
  }

  private async become(state: WindowState): Promise<void> {
    if (this.shownAs === state) return
    this.shownAs = state
    this.raise('state', state)
  }
  async show({ focus = true } = {}): Promise<void> {
    if (this.shownAs === 'hidden') await this.become('normal')
    if (focus) await this.focus()
  }
  hide(): Promise<void> {
    return this.become('hidden')
  }
  minimise(): Promise<void> {
    return this.become('minimized')
  }
  restore(): Promise<void> {
    return this.become('normal')
  }
  async focus(): Promise<void> {
    this.raise('focus')
  }
  async state(): Promise<WindowState> {
    return this.shownAs
  }
  async bounds(): Promise<Rect> {
    return this.place
  }
  async setBounds(bounds: Partial<Rect>): Promise<void> {
    this.place = { ...this.place, ...bounds }
    this.raise('bounds', this.place)
  }
  async fullScreen(display: Display | null): Promise<void> {
    if (display) this.place = display.bounds
    await this.become(display ? 'fullscreen' : 'normal')
  }
  async onTop(): Promise<void> {}

  post(...parts: Uint8Array[]): boolean {
    if (this.destroyed || this.trust !== 'own') return false
    this.posted.push(joinParts(parts))
    return true
  }
  /** Whether its page is quick enough for the next picture. */
  takesPictures = true
  postPicture(...parts: Uint8Array[]): boolean {
    return this.takesPictures && this.post(...parts)
  }
  async run(script: string): Promise<unknown> {
    this.scripts.push(script)
    return this.answerScript(script)
  }
  async capturePng(): Promise<Buffer> {
    return emptyPng
  }
  async frames(): Promise<() => void> {
    return () => {}
  }
  async paints(options: PaintOptions, paint: (paint: Paint) => void): Promise<PaintStream> {
    const captured = (this.captured = { ...options, paint, forced: 0 })
    return { setRate: (fps) => void (captured.fps = fps), force: () => void (captured.forced += 1) }
  }
  async print(): Promise<{ ok: boolean; reason?: string }> {
    return { ok: true }
  }
  async pdf(): Promise<Buffer> {
    return Buffer.from('%PDF-1.4')
  }
  async captureSource(): Promise<string> {
    return `window-${this.id}`
  }
  async pathOfFile(): Promise<string | null> {
    return null
  }
  async process(): Promise<{ pid: number; memoryKb: number } | null> {
    return null
  }
}
