import { setTimeout as wait } from 'node:timers/promises'
import { ownOrigin } from './addressServer.ts'
import type { CdpPipe, CdpValues } from './cdpPipe.ts'
import { createEvents } from './events.ts'
import type { PageSocket } from './pageLinks.ts'
import type { PaintRoads } from './paintRoads.ts'
import type { PrivateExtension } from './privateExtension.ts'
import type {
  Display,
  PageTrust,
  Paint,
  PaintOptions,
  PaintStream,
  Rect,
  Win,
  WindowOptions,
  WindowState,
  WinEvents,
} from './shell.ts'
import type { WindowPlacement } from './windowPlacement.ts'

export interface WindowParts {
  cdp: CdpPipe
  extension: PrivateExtension
  headless: boolean
  /** The browser's number of the window. */
  id: number
  session: string
  /** Also the name of the page's main frame. */
  targetId: string
  trust: PageTrust
  placement: WindowPlacement
  paintRoads: PaintRoads
  options: Partial<WindowOptions>
}
interface Evaluated {
  result: { value?: unknown; objectId?: string }
  exceptionDetails?: { text: string; exception?: { description?: string } }
}

const captureWithinMs = 10_000
const drawsWithinMs = 2000
/** Ends when a frame that was begun after it has surely reached the screen. */
const drawnScript = `(async () => { for (let frame = 0; frame < 5; frame++) await new Promise(requestAnimationFrame) })()`
const withoutFragment = (url: string) => url.split('#', 1)[0]!
export const isOwnAddress = (url: string) => url === ownOrigin || url.startsWith(`${ownOrigin}/`)

export class ChromiumWindow implements Win {
  readonly events = createEvents<WinEvents>()
  readonly id: number
  readonly trust: PageTrust
  destroyed = false
  url = ''
  origin = ''
  private readonly links = new Map<'main' | 'pictures' | 'side', PageSocket>()
  /** Counts the pages that it showed: a link of the last one may still be on its way. */
  pageNumber = 0
  /** The address to which the host itself sends the page: nobody is asked. */
  hostAddress: string | null = null
  /** The page is on its way to another one, or to itself again. */
  isLeaving = false
  isUnreachable = false
  isHung = false
  /** The page stands still until a person answers it. */
  hasOpenDialog = false
  minSize: WindowOptions['minSize']

  constructor(readonly parts: WindowParts) {
    this.id = parts.id
    this.trust = parts.trust
    this.minSize = parts.options.minSize
  }

  on<E extends keyof WinEvents>(event: E, listener: WinEvents[E]): () => void {
    return this.events.on(event, listener)
  }
  send<Answer = CdpValues>(method: string, values: CdpValues = {}): Promise<Answer> {
    return this.parts.cdp.send<Answer>(method, values, this.parts.session)
  }

  async load(url: string): Promise<void> {
    const loaded = new Promise<void>((resolve, reject) => {
      const gone = () => reject(new Error('The window was closed while it loaded.'))
      const offs = [this.on('loaded', () => end(resolve)), this.on('closed', () => end(gone))]
      const end = (settle: () => void) => {
        for (const off of offs) off()
        settle()
      }
    })
    // Nobody waits for it when the navigation itself fails.
    loaded.catch(() => {})
    if (this.isHung) await this.send('Runtime.terminateExecution')
    this.hostAddress = url === 'about:blank' ? url : withoutFragment(new URL(url).href)
    const { errorText, loaderId } = await this.send<{ errorText?: string; loaderId?: string }>('Page.navigate', {
      url,
    }).finally(() => (this.hostAddress = null))
    if (errorText) throw new Error(`${url} can't be loaded: ${errorText}`)
    // Another fragment of the same page loads nothing.
    if (loaderId) await loaded
  }
  async reload(): Promise<void> {
    // A page that is caught in a loop would answer "done" and stay as it is.
    if (this.isHung) await this.send('Runtime.terminateExecution')
    await this.send('Page.reload')
  }
  /** Whether a page may go to an address, or open one in a new window. */
  allows(request: { url: string; popup: boolean; name: string }): boolean {
    const answers = this.events.emit('navigate', request)
    if (answers.includes(false)) return false
    if (answers.includes(true)) return true
    if (this.trust === 'own') return !request.popup && isOwnAddress(request.url)
    return !request.popup || this.trust === 'outside'
  }
  allowsDocument(url: string): boolean {
    const isHosts = url === this.hostAddress
    if (isHosts) this.hostAddress = null
    return isHosts || withoutFragment(this.url) === url || this.allows({ url, popup: false, name: '' })
  }

  async close(force = false): Promise<boolean> {
    if (this.destroyed) return true
    if (!force) {
      const answers = await Promise.allSettled(this.events.emit('close'))
      // A listener that failed may not have saved yet: the window stays.
      if (answers.some((answer) => answer.status === 'rejected' || answer.value === false)) return false
    }
    if (this.destroyed) return true
    const closed = new Promise<void>((resolve) => this.on('closed', resolve))
    await this.parts.cdp.send('Target.closeTarget', { targetId: this.parts.targetId }).catch(() => {})
    await closed
    return true
  }
  /** The browser says that the page is gone. */
  gone(): void {
    if (this.destroyed) return
    this.destroyed = true
    this.dropLink()
    this.parts.cdp.failCalls(this.parts.session, 'The window was closed.')
    this.events.emit('closed')
  }
  takeLink(use: 'main' | 'pictures' | 'side', link: PageSocket): void {
    this.links.set(use, link)
  }
  dropLink(): void {
    for (const link of this.links.values()) link.close()
    this.links.clear()
  }

  async show({ focus = true }: { focus?: boolean } = {}): Promise<void> {
    const { placement } = this.parts
    if (placement.isHidden) this.lowerCurtain()
    if (await placement.show(focus)) {
      void this.raiseCurtain()
      this.events.emit('state', await this.state())
    }
    if (focus) await this.focus()
  }

  private curtains = 0
  /** The browser paints white until its page has drawn. */
  private lowerCurtain(): void {
    const { options, placement } = this.parts
    this.curtains++
    if (options.background) placement.curtain(parseInt(options.background.slice(1, 7), 16))
  }
  private async raiseCurtain(): Promise<void> {
    const { curtains } = this
    if (this.parts.headless || !this.parts.options.background) return
    await Promise.race([this.run(drawnScript).catch(() => {}), wait(drawsWithinMs, null, { ref: false })])
    if (curtains === this.curtains && !this.destroyed) this.parts.placement.curtain(null)
  }
  /** The browser shows a page of its own in place of one that has crashed, until the next has loaded. */
  coverCrashPage(): void {
    this.lowerCurtain()
    const stopWaiting = this.on('loaded', () => {
      stopWaiting()
      void this.raiseCurtain()
    })
  }
  async hide(): Promise<void> {
    if (await this.parts.placement.hide()) this.events.emit('state', 'hidden')
  }
  minimise(): Promise<void> {
    return this.parts.placement.minimise()
  }
  restore(): Promise<void> {
    return this.parts.placement.restore()
  }
  async focus(): Promise<void> {
    await this.send('Page.bringToFront')
  }
  state(): Promise<WindowState> {
    return this.parts.placement.state()
  }
  bounds(): Promise<Rect> {
    return this.parts.placement.bounds()
  }
  setBounds(bounds: Partial<Rect>): Promise<void> {
    return this.parts.placement.setBounds(bounds)
  }
  fullScreen(display: Display | null): Promise<void> {
    return this.parts.placement.fullScreen(display)
  }
  onTop(on: boolean): Promise<void> {
    return this.parts.placement.onTop(on)
  }

  private blockers = 0
  /** While a dialog of its own stands: a click that misses that must not put a slide on air. */
  async whileBlocked<Answer>(work: () => Promise<Answer>): Promise<Answer> {
    const count = (step: number) =>
      this.send('Input.setIgnoreInputEvents', { ignore: (this.blockers += step) > 0 }).catch(() => {})
    void count(1)
    try {
      return await work()
    } finally {
      void count(-1)
    }
  }

  post(...parts: Uint8Array[]): boolean {
    return this.links.get('main')?.send(parts) ?? false
  }
  postPicture(...parts: Uint8Array[]): boolean {
    const link = this.links.get('pictures')
    return link?.isFree() ? link.send(parts) : false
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
    const limit = wait(captureWithinMs, null, { ref: false })
    const answer = await Promise.race([picture, limit]).finally(() => transparent && this.setBackground())
    // A minimised window never draws the frame that the browser waits for.
    if (!answer) throw new Error('The window did not draw in time.')
    return Buffer.from(answer.data, 'base64')
  }
  /** What shows before and behind the page. */
  async setBackground(colour = this.parts.options.background): Promise<void> {
    const parts = colour?.match(/[0-9a-f]{2}/gi)?.map((digits) => parseInt(digits, 16))
    const [r, g, b, a = 255] = parts ?? []
    await this.send('Emulation.setDefaultBackgroundColorOverride', parts ? { color: { r, g, b, a: a / 255 } } : {})
  }
  async frames(
    { alpha, isPhoto }: Parameters<Win['frames']>[0],
    receive: (picture: Buffer) => void,
  ): Promise<() => void> {
    if (alpha) await this.setBackground('#00000000')
    const off = this.parts.cdp.on<{ data: string; sessionId: number }>('Page.screencastFrame', (frame, session) => {
      if (session !== this.parts.session) return
      this.send('Page.screencastFrameAck', { sessionId: frame.sessionId }).catch(() => {})
      receive(Buffer.from(frame.data, 'base64'))
    })
    this.on('closed', off)
    await this.send('Page.startScreencast', isPhoto ? { format: 'jpeg', quality: 90 } : { format: 'png' })
    return () => {
      off()
      this.send('Page.stopScreencast').catch(() => {})
      if (alpha) this.setBackground().catch(() => {})
    }
  }
  paints(options: PaintOptions, receive: (paint: Paint) => void): Promise<PaintStream> {
    return this.parts.paintRoads(this, options, receive)
  }
  async print(): Promise<{ ok: boolean; reason?: string }> {
    try {
      await this.run('void print()')
      return { ok: true }
    } catch (error) {
      return { ok: false, reason: error instanceof Error ? error.message : String(error) }
    }
  }
  async pdf(): Promise<Buffer> {
    const options = { printBackground: true, preferCSSPageSize: true }
    return Buffer.from((await this.send<{ data: string }>('Page.printToPDF', options)).data, 'base64')
  }
  async captureSource(consumer: Win): Promise<string> {
    return this.parts.extension.call<string>(`(async () => {
      const [[targetTabId], [consumerTabId]] = await Promise.all(
        [${this.id}, ${consumer.id}].map(async (windowId) => (await chrome.tabs.query({ windowId })).map(({ id }) => id)))
      return chrome.tabCapture.getMediaStreamId({ targetTabId, consumerTabId })
    })()`)
  }

  async pathOfFile(key: string): Promise<string | null> {
    const expression = `host.file(${JSON.stringify(key)})`
    const { result } = await this.send<Evaluated>('Runtime.evaluate', { expression })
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
    return this.parts.extension.call<{ pid: number; memoryKb: number }>(script).catch(() => null)
  }
}
