/**
 * The one interface through which the rest of the host reaches windows, displays and the desktop.
 * `chromiumShell` drives the installed browser; `memoryShell` stands in for it in tests.
 */

export interface Rect {
  x: number
  y: number
  width: number
  height: number
}
export interface Display {
  id: string
  label: string
  bounds: Rect
  workArea: Rect
  scale: number
  primary: boolean
  internal: boolean
}

/** What a window shows decides what it may do. Only "own" pages have a road to the host. */
export type PageTrust =
  /** The program's own page. */
  | 'own'
  /** An outside page that shares cookies with other outside pages, such as a sign-in. */
  | 'outside'
  /** An outside page in a context that is thrown away with it; every permission is refused. */
  | 'throwaway'

export interface WindowOptions {
  /** An absolute address; own pages begin with `Shell.ownOrigin`. */
  url: string
  title?: string
  trust?: PageTrust
  bounds?: Partial<Rect>
  minSize?: { width: number; height: number }
  /** False: the window is created hidden. */
  show?: boolean
  /** False: it comes up without taking the focus. */
  focus?: boolean
  frame?: boolean
  onTop?: boolean
  /** No window at all: the page only works or is captured. */
  offscreen?: boolean
  background?: string
  parent?: Win
}

export interface WinEvents {
  /** The person or the system asks to close. Nothing closes before every listener's promise has ended; false keeps it open. */
  close: () => boolean | void | Promise<boolean | void>
  closed: () => void
  focus: () => void
  blur: () => void
  bounds: (bounds: Rect) => void
  state: (state: WindowState) => void
  /** Another page begins in this window, also after a reload: what the last one listened to is over. */
  newPage: () => void
  /** The page of a finished load, also after a reload. */
  loaded: (url: string) => void
  hung: () => void
  responsive: () => void
  crashed: (details: { reason: 'crashed' | 'killed'; exitCode?: number }) => void
  console: (entry: {
    level: 'debug' | 'info' | 'warning' | 'error'
    text: string
    source: string
    line: number
  }) => void
  /** An own page asks for a pop-up, or any page wants to leave its address. Answer false to refuse. */
  navigate: (request: { url: string; popup: boolean; name: string }) => boolean | void
  popup: (win: Win) => void
}
export type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullscreen' | 'hidden'

export interface PaintOptions {
  width: number
  height: number
  fps: number
  /** The picture is so many of one size below each other, and each is painted by itself. */
  bands?: number
  transparent?: boolean
  /** Only where `Shell.hasSharedSurfaces`. */
  sharedTexture?: boolean
}
export interface SharedTexture {
  handle: unknown
  pixelFormat: string
  /** Of the picture within the surface. */
  firstRow: number
  release(): void
}
/** Either bytes or a surface of the graphics card. */
export interface Paint {
  width: number
  height: number
  /** Blue, green, red and premultiplied alpha, top row first. Good until the band's next paint has been handed over. */
  bitmap?: Uint8Array
  /** The only one that the bitmap holds; absent when it holds all. */
  band?: number
  /** By the wall's clock. */
  paintedAt?: number
  texture?: SharedTexture
}
export interface PaintStream {
  setRate(fps: number): void
  /** Asks for a paint although nothing has changed. */
  force(): void
}

export interface Win {
  readonly id: number
  readonly trust: PageTrust
  readonly destroyed: boolean
  readonly url: string
  load(url: string): Promise<void>
  reload(): Promise<void>
  /** `force` skips the close listeners. Answers whether the window is gone. */
  close(force?: boolean): Promise<boolean>
  show(options?: { focus?: boolean }): Promise<void>
  hide(): Promise<void>
  minimise(): Promise<void>
  restore(): Promise<void>
  focus(): Promise<void>
  state(): Promise<WindowState>
  bounds(): Promise<Rect>
  setBounds(bounds: Partial<Rect>): Promise<void>
  /** Null leaves full screen. */
  fullScreen(display: Display | null): Promise<void>
  onTop(on: boolean): Promise<void>
  /** Sends these parts as one message to the page's bridge; false when no page listens. */
  post(...parts: Uint8Array[]): boolean
  /** The same on the road of large pictures; false also while the last one is still on its way. */
  postPicture(...parts: Uint8Array[]): boolean
  /** Runs a script in the page, as from a user's gesture, and answers its value as plain data. */
  run(script: string): Promise<unknown>
  capturePng(options?: { transparent?: boolean }): Promise<Buffer>
  frames(options: { alpha: boolean; isPhoto?: boolean }, receive: (pngOrJpeg: Buffer) => void): Promise<() => void>
  /** What the own pages that are loaded from now on draw for the host, until the window closes. */
  paints(options: PaintOptions, receive: (paint: Paint) => void): Promise<PaintStream>
  print(): Promise<{ ok: boolean; reason?: string }>
  pdf(): Promise<Buffer>
  /** An id with which another own window takes this one's live picture and sound, as the media source "tab". */
  captureSource(consumer: Win): Promise<string>
  /** The path of a `File` that the page's bridge keeps under this key. */
  pathOfFile(key: string): Promise<string | null>
  process(): Promise<{ pid: number; memoryKb: number } | null>
  on<E extends keyof WinEvents>(event: E, listener: WinEvents[E]): () => void
}

/** Who sent something over the bridge. */
export interface Sender {
  win: Win
  frame: string
  origin: string
}

export interface FileAsk {
  title?: string
  defaultPath?: string
  buttonLabel?: string
  filters?: { name: string; extensions: string[] }[]
  folders?: boolean
  multiple?: boolean
  parent?: Win
}
export interface Ask {
  title?: string
  message: string
  detail?: string
  buttons: string[]
  defaultButton?: number
  cancelButton?: number
  /** The button that counts as pressed when something else answers first. */
  answered?: Promise<number>
}

export interface ShellEvents {
  displays: (displays: Display[]) => void
  suspend: () => void
  resume: () => void
  lock: () => void
  unlock: () => void
  gpuLost: () => void
  /** The browser itself ended; nothing can be shown any more. */
  gone: () => void
  /** Answer false when the program is ending: the launch then waits for that and starts by itself. */
  secondLaunch: (launch: { argv: string[]; cwd: string }) => boolean | void
}

export type Permission =
  | 'camera'
  | 'microphone'
  | 'midi'
  | 'midi-sysex'
  | 'local-fonts'
  | 'clipboard-read'
  | 'clipboard-write'
  | 'window-management'
  | 'notifications'

export interface Shell {
  /** "http://hesk.localhost": the same at every start, so pages keep their storage. */
  readonly ownOrigin: string
  /** True when no display is there and the program runs without one. */
  readonly headless: boolean
  /** Paints can stay on the graphics card. */
  readonly hasSharedSurfaces: boolean
  /** Answers before the page begins: listeners added at once miss nothing. */
  open(options: WindowOptions): Promise<Win>
  windows(): Win[]
  /** Bytes from a page's bridge. One listener: the router. */
  onData(receive: (from: Sender, data: Uint8Array) => void): void
  displays(): Promise<Display[]>
  dialogs: {
    open(ask: FileAsk): Promise<string[]>
    save(ask: FileAsk): Promise<string | null>
    ask(ask: Ask): Promise<number>
  }
  shortcuts: { add(keys: string, run: () => void): Promise<boolean>; remove(keys: string): void }
  /** A key of this user's own, which the system's keyring keeps. Null without a keyring. */
  secrets: { sealingKey(): Promise<string | null> }
  system: {
    openAddress(address: string): Promise<void>
    /** An empty text, or why the file could not be opened. */
    openFile(path: string): Promise<string>
    showInFolder(path: string): Promise<void>
  }
  cookies: {
    list(domain: string): Promise<{ name: string; domain: string }[]>
    clear(domains: string[]): Promise<void>
  }
  clearOwnStorage(): Promise<void>
  permit(origin: string, permission: Permission, answer: 'granted' | 'denied'): Promise<void>
  /**
   * Serves an address of the own origin: "/@asset/…" for media, "/@outside/…" for calls to outside services.
   * The secret and the origin were checked before a handler sees the request.
   */
  serve(prefix: string, handler: AddressHandler): void
  on<E extends keyof ShellEvents>(event: E, listener: ShellEvents[E]): () => void
  /** Closes every window and the browser, without asking. */
  end(): Promise<void>
}

export interface AddressRequest {
  method: string
  /** The address below the prefix, still encoded and without its query. */
  path: string
  query: string
  headers: Record<string, string | string[] | undefined>
  body: AsyncIterable<Uint8Array>
  /** Aborted when the page no longer waits for the answer. */
  signal?: AbortSignal
}
export interface AddressAnswer {
  status: number
  headers?: Record<string, string | string[]>
  body?: AsyncIterable<Uint8Array> | Uint8Array | string
}
export type AddressHandler = (request: AddressRequest) => Promise<AddressAnswer> | AddressAnswer
