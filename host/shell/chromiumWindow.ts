import { setTimeout as wait } from 'node:timers/promises'
import { ownOrigin } from './addressServer.ts'
import type { CdpPipe, CdpValues } from './cdpPipe.ts'
import { createEvents } from './events.ts'
import type { PageSocket } from './pageLinks.ts'
import type { PrivateExtension } from './privateExtension.ts'
import type { Display, PageTrust, Rect, Win, WindowOptions, WindowState, WinEvents } from './shell.ts'

/** What every window needs from the shell that owns it. */
export interface WindowGround {
  cdp: CdpPipe
  extension: PrivateExtension
  removed(win: ChromiumWindow): void
}
export interface PageTarget {
  session: string
  targetId: string
}
interface BrowserBounds {
  left?: number
  top?: number
  width?: number
  height?: number
  windowState?: 'normal' | 'minimized' | 'maximized' | 'fullscreen'
}
interface Evaluated {
  result: { value?: unknown }
  exceptionDetails?: { text: string; exception?: { description?: string } }
}

export class ChromiumWindow implements Win {
  readonly events = createEvents<WinEvents>()
  destroyed = false
  url = ''
  origin = ''
  link: PageSocket | null = null
  private hidden = false
  private beforeFullScreen: Rect | null = null

  constructor(
    private readonly ground: WindowGround,
    readonly target: PageTarget,
    readonly id: number,
    readonly trust: PageTrust,
    readonly options: Partial<WindowOptions>,
  ) {}

  on<E extends keyof WinEvents>(event: E, listener: WinEvents[E]): () => void {
    return this.events.on(event, listener)
  }
  send<Answer = CdpValues>(method: string, values: CdpValues = {}): Promise<Answer> {
    return this.ground.cdp.send<Answer>(method, values, this.target.session)
  }

  async load(url: string): Promise<void> {
    const loaded = new Promise<void>((resolve, reject) => {
      const stop = [this.on('loaded', () => end(resolve)), this.on('closed', () => end(gone))]
      const gone = () => reject(new Error('The window was closed while it loaded.'))
      const end = (settle: () => void) => {
        for (const off of stop) off()
        settle()
      }
    })
    // Nobody waits for it when the navigation itself fails.
    loaded.catch(() => {})
    const { errorText } = await this.send<{ errorText?: string }>('Page.navigate', { url })
    if (errorText) throw new Error(`${url} can't be loaded: ${errorText}`)
    await loaded
  }
  async reload(): Promise<void> {
    await this.send('Page.reload')
  }

  async close(force = false): Promise<boolean> {
    if (this.destroyed) return true
    if (!force) {
      const answers = await Promise.all(this.events.emit('close'))
      if (answers.includes(false)) return false
    }
    const closed = new Promise<void>((resolve) => this.on('closed', resolve))
    if (this.destroyed) return true
    await this.ground.cdp.send('Target.closeTarget', { targetId: this.target.targetId }).catch(() => {})
    await closed
    return true
  }
  /** The browser says that the page is gone. */
  gone(): void {
    if (this.destroyed) return
    this.destroyed = true
    this.link?.close()
    this.link = null
    this.ground.cdp.failCalls(this.target.session, 'The window was closed.')
    this.ground.removed(this)
    this.events.emit('closed')
  }

  async show({ focus = true }: { focus?: boolean } = {}): Promise<void> {
    this.hidden = false
    if (focus) await this.focus()
  }
  async hide(): Promise<void> {
    this.hidden = true
  }
  minimise(): Promise<void> {
    return this.place({ windowState: 'minimized' })
  }
  restore(): Promise<void> {
    return this.place({ windowState: 'normal' })
  }
  async focus(): Promise<void> {
    await this.send('Page.bringToFront')
  }
  async state(): Promise<WindowState> {
    if (this.hidden) return 'hidden'
    return (await this.placement()).windowState ?? 'normal'
  }

  private async placement(): Promise<BrowserBounds> {
    const { cdp } = this.ground
    return (await cdp.send<{ bounds: BrowserBounds }>('Browser.getWindowBounds', { windowId: this.id })).bounds
  }
  private async place(bounds: BrowserBounds): Promise<void> {
    await this.ground.cdp.send('Browser.setWindowBounds', { windowId: this.id, bounds })
  }
  async bounds(): Promise<Rect> {
    const { left = 0, top = 0, width = 0, height = 0 } = await this.placement()
    return { x: left, y: top, width, height }
  }
  async setBounds({ x, y, width, height }: Partial<Rect>): Promise<void> {
    await this.place({ left: x, top: y, width, height })
  }
  async fullScreen(display: Display | null): Promise<void> {
    const now = await this.placement()
    // The browser takes no other place or state from a window in full screen.
    if (now.windowState !== 'normal') await this.place({ windowState: 'normal' })
    if (!display) {
      if (now.windowState === 'fullscreen' && this.beforeFullScreen) await this.setBounds(this.beforeFullScreen)
      return
    }
    if (now.windowState !== 'fullscreen') this.beforeFullScreen = await this.bounds()
    const { x, y, width, height } = display.bounds
    await this.place({ left: x, top: y, width, height })
    await this.place({ windowState: 'fullscreen' })
  }
  async onTop(): Promise<void> {}

  async zoom(factor: number): Promise<void> {
    await this.ground.extension.call(`(async () => {
      const [tab] = await chrome.tabs.query({ windowId: ${this.id} })
      await chrome.tabs.setZoomSettings(tab.id, { scope: 'per-tab' })
      await chrome.tabs.setZoom(tab.id, ${Number(factor)})
    })()`)
  }

  post(data: Uint8Array<ArrayBuffer>): boolean {
    return this.link?.send(data) ?? false
  }
  async run(script: string): Promise<unknown> {
    const { result, exceptionDetails: problem } = await this.send<Evaluated>('Runtime.evaluate', {
      expression: script,
      userGesture: true,
      awaitPromise: true,
      returnByValue: true,
    })
    if (problem) throw new Error(problem.exception?.description ?? problem.text)
    return result.value
  }

  async capturePng({ transparent = false } = {}): Promise<Buffer> {
    if (transparent) await this.setBackground('#00000000')
    const picture = this.send<{ data: string }>('Page.captureScreenshot', { format: 'png' })
    const limit = wait(10_000, null, { ref: false })
    const answer = await Promise.race([picture, limit]).finally(() => transparent && this.setBackground())
    // A minimised window never draws the frame that the browser waits for.
    if (!answer) throw new Error('The window did not draw in time.')
    return Buffer.from(answer.data, 'base64')
  }
  /** What shows before and behind the page; without a colour, the window's own. */
  async setBackground(colour = this.options.background): Promise<void> {
    const parts = colour?.match(/[0-9a-f]{2}/gi)?.map((digits) => parseInt(digits, 16))
    const [r, g, b, a = 255] = parts ?? []
    await this.send('Emulation.setDefaultBackgroundColorOverride', parts ? { color: { r, g, b, a: a / 255 } } : {})
  }
  async frames({ alpha }: { alpha: boolean }, receive: (png: Buffer) => void): Promise<() => void> {
    if (alpha) await this.setBackground('#00000000')
    const stop = this.ground.cdp.on<{ data: string; sessionId: number }>('Page.screencastFrame', (frame, session) => {
      if (session !== this.target.session) return
      this.send('Page.screencastFrameAck', { sessionId: frame.sessionId }).catch(() => {})
      receive(Buffer.from(frame.data, 'base64'))
    })
    await this.send('Page.startScreencast', { format: 'png' })
    return () => {
      stop()
      this.send('Page.stopScreencast').catch(() => {})
      if (alpha) this.setBackground().catch(() => {})
    }
  }
  async print(): Promise<{ ok: boolean; reason?: string }> {
    return { ok: false, reason: 'Printing needs a display.' }
  }
  async pdf(): Promise<Buffer> {
    const options = { printBackground: true, preferCSSPageSize: true }
    return Buffer.from((await this.send<{ data: string }>('Page.printToPDF', options)).data, 'base64')
  }
  async pathOfFile(key: string): Promise<string | null> {
    const expression = `host.file(${JSON.stringify(key)})`
    const { result } = await this.send<{ result: { objectId?: string } }>('Runtime.evaluate', { expression })
    if (!result.objectId) return null
    const { path } = await this.send<{ path: string }>('DOM.getFileInfo', { objectId: result.objectId })
    return path || null
  }
  async answerFile(key: string): Promise<void> {
    const path = await this.pathOfFile(key).catch(() => null)
    await this.run(`host.answerFile(${JSON.stringify(key)}, ${JSON.stringify(path)})`).catch(() => {})
  }
  async process(): Promise<{ pid: number; memoryKb: number } | null> {
    const script = `(async () => {
      const [tab] = await chrome.tabs.query({ windowId: ${this.id} })
      const id = await chrome.processes.getProcessIdForTab(tab.id)
      const found = (await chrome.processes.getProcessInfo(id, true))[id]
      return { pid: found.osProcessId, memoryKb: Math.round(found.privateMemory / 1024) }
    })()`
    return this.ground.extension.call<{ pid: number; memoryKb: number }>(script).catch(() => null)
  }
}

export const isOwnAddress = (url: string) => url === ownOrigin || url.startsWith(`${ownOrigin}/`)
