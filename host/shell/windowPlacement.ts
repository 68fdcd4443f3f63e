import type { CdpPipe } from './cdpPipe.ts'
import type { Display, Rect, WindowState } from './shell.ts'
import type { X11Desktop } from './x11Desktop.ts'

interface BrowserBounds {
  left?: number
  top?: number
  width?: number
  height?: number
  windowState?: 'normal' | 'minimized' | 'maximized' | 'fullscreen'
}

/** Where a window stands and how it shows. What the browser can't do, the window system does. */
export class WindowPlacement {
  private hidden = false
  private beforeFullScreen: Rect | null = null

  constructor(
    private readonly cdp: CdpPipe,
    private readonly id: number,
    private readonly desktop: X11Desktop | null,
    private readonly xWindow: number | null,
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
    const { left = 0, top = 0, width = 0, height = 0 } = await this.read()
    return { x: left, y: top, width, height }
  }
  async setBounds({ x, y, width, height }: Partial<Rect>): Promise<void> {
    const { windowState } = await this.read()
    // The browser moves no window that is minimised, maximised or in full screen.
    if (windowState !== 'normal') await this.write({ windowState: 'normal' })
    await this.write({ left: x, top: y, width, height })
  }

  /** Answers false when it was shown already. */
  async show(): Promise<boolean> {
    const wasHidden = this.hidden
    this.hidden = false
    if (wasHidden && this.xWindow !== null) {
      const bounds = await this.bounds()
      this.desktop?.show(this.xWindow)
      // The window manager places a window that comes back as if it were new.
      if ((await this.read()).windowState === 'normal') await this.setBounds(bounds)
    }
    return wasHidden
  }
  hide(): boolean {
    const wasShown = !this.hidden
    this.hidden = true
    if (this.xWindow !== null) this.desktop?.hide(this.xWindow)
    return wasShown
  }
  minimise(): Promise<void> {
    return this.write({ windowState: 'minimized' })
  }
  restore(): Promise<void> {
    return this.write({ windowState: 'normal' })
  }

  async fullScreen(display: Display | null): Promise<void> {
    const { windowState } = await this.read()
    if (!display) {
      if (windowState === 'fullscreen') await this.setBounds(this.beforeFullScreen ?? {})
      return
    }
    if (windowState !== 'fullscreen') this.beforeFullScreen = await this.bounds()
    await this.setBounds(display.bounds)
    await this.write({ windowState: 'fullscreen' })
  }
  async onTop(on: boolean): Promise<void> {
    if (this.xWindow !== null) await this.desktop?.setState(this.xWindow, 'ABOVE', on)
  }
  async frame(on: boolean): Promise<void> {
    if (this.xWindow !== null) await this.desktop?.setFrame(this.xWindow, on)
  }
}
