import type { CdpPipe } from './cdpPipe.ts'
import { programIconWords } from './programIcon.ts'
import type { Display, Rect, WindowState } from './shell.ts'
import type { FrameSize, X11Desktop } from './x11Desktop.ts'

interface BrowserBounds {
  left?: number
  top?: number
  width?: number
  height?: number
  windowState?: 'normal' | 'minimized' | 'maximized' | 'fullscreen'
}

const outOfSight = { left: -32_000, top: -32_000 }

/** Where a window stands and how it shows. What the browser can't do, the window system does. */
export class WindowPlacement {
  private hidden = false
  private isOnTop = false
  private fullScreenOn: Display | null = null
  private beforeFullScreen: Rect | null = null
  /** Where a window belongs that is only hidden by standing out of sight. */
  private beforeHiding: Rect | null = null
  /** Given to the hidden window: a busy browser takes it over late, and until then tells the old place. */
  private givenWhileHidden: Partial<Rect> = {}

  constructor(
    private readonly cdp: CdpPipe,
    private readonly id: number,
    private readonly desktop: X11Desktop | null,
    private readonly xWindow: number | null,
    private readonly headless: boolean,
  ) {}

  private async read(): Promise<BrowserBounds> {
    return (await this.cdp.send<{ bounds: BrowserBounds }>('Browser.getWindowBounds', { windowId: this.id })).bounds
  }
  private async write(bounds: BrowserBounds): Promise<void> {
    await this.cdp.send('Browser.setWindowBounds', { windowId: this.id, bounds })
  }

  async state(): Promise<WindowState> {
    return this.hidden ? 'hidden' : ((await this.read()).windowState ?? 'normal')
  }
  async bounds(): Promise<Rect> {
    if (this.beforeHiding) return this.beforeHiding
    const { left = 0, top = 0, width = 0, height = 0 } = await this.read()
    return { x: left, y: top, width, height, ...this.givenWhileHidden }
  }
  async setBounds(bounds: Partial<Rect>): Promise<void> {
    if (this.hidden) this.givenWhileHidden = { ...this.givenWhileHidden, ...bounds }
    const { windowState } = await this.read()
    // The browser moves no window that is minimised, maximised or in full screen.
    if (windowState !== 'normal') await this.write({ windowState: 'normal' })
    if (this.beforeHiding) this.beforeHiding = { ...this.beforeHiding, ...bounds }
    const { x: left, y: top, width, height } = bounds
    await this.write({ left, top, width, height, ...(this.beforeHiding && outOfSight) })
  }

  get isHidden(): boolean {
    return this.hidden
  }

  /** Answers false when it was shown already. */
  async show(focus: boolean): Promise<boolean> {
    if (!this.hidden) return false
    const bounds = await this.bounds()
    this.givenWhileHidden = {}
    this.hidden = false
    this.beforeHiding = null
    const appear = async () => {
      if (this.xWindow !== null)
        await this.desktop?.show(this.xWindow, { focus, isFullScreen: this.fullScreenOn !== null })
      // The window manager treats a window that comes back as a new one, and has forgotten all about it.
      if (this.fullScreenOn) await this.fill(this.fullScreenOn)
      else await this.setBounds(bounds)
      if (this.isOnTop) await this.onTop(true)
    }
    await (focus ? appear() : this.keepFocus(appear))
    return true
  }
  /** Answers false when it was hidden already. */
  async hide(): Promise<boolean> {
    if (this.hidden) return false
    this.hidden = true
    if (this.xWindow !== null) this.desktop?.hide(this.xWindow)
    else if (!this.headless) {
      // No other system lets go of a foreign window. Out of sight it still draws, which a minimised one doesn't.
      this.beforeHiding = await this.bounds()
      await this.setBounds({})
    }
    return true
  }
  minimise(): Promise<void> {
    return this.write({ windowState: 'minimized' })
  }
  restore(): Promise<void> {
    return this.write({ windowState: 'normal' })
  }

  async fullScreen(display: Display | null): Promise<void> {
    const wasFull = this.fullScreenOn !== null
    if (display && !wasFull) this.beforeFullScreen = await this.bounds()
    this.fullScreenOn = display
    if (!display) {
      if (wasFull) await this.setBounds(this.beforeFullScreen ?? {})
      return
    }
    // A hidden window takes its size now, and the rest when it is shown.
    if (this.hidden && !this.headless) await this.setBounds(display.bounds)
    else await this.keepFocus(() => this.fill(display))
  }
  private async keepFocus(change: () => Promise<void>): Promise<void> {
    if (this.desktop && this.xWindow !== null) await this.desktop.keepFocus(this.xWindow, change)
    else await change()
  }
  private async fill(display: Display): Promise<void> {
    await this.setBounds(display.bounds)
    await this.write({ windowState: 'fullscreen' })
  }

  async onTop(on: boolean): Promise<void> {
    this.isOnTop = on
    if (this.xWindow !== null) await this.desktop?.setState(this.xWindow, 'ABOVE', on)
  }
  async parent(other: WindowPlacement): Promise<void> {
    if (this.xWindow !== null && other.xWindow !== null) await this.desktop?.setParent(this.xWindow, other.xWindow)
  }
  /** Only where the window system lends us the window. */
  curtain(colour: number | null): void {
    if (this.xWindow !== null) this.desktop?.setCurtain(this.xWindow, colour)
  }
  async icon(): Promise<void> {
    if (this.xWindow !== null) await this.desktop?.setIcon(this.xWindow, await programIconWords())
  }
  async frameSize(): Promise<FrameSize> {
    return this.desktop && this.xWindow !== null
      ? this.desktop.frameSize(this.xWindow)
      : { left: 0, right: 0, top: 0, bottom: 0 }
  }
  async frame(on: boolean): Promise<void> {
    if (this.xWindow !== null) await this.desktop?.setFrame(this.xWindow, on)
  }
}
