import { randomBytes } from 'node:crypto'
import { createEvents, type EventValues } from './events.ts'
import { MemoryWin } from './memoryWindow.ts'
import type {
  AddressAnswer,
  AddressHandler,
  AddressRequest,
  Ask,
  Display,
  FileAsk,
  Sender,
  Shell,
  ShellEvents,
  WindowOptions,
} from './shell.ts'

export const memoryDisplay = (id: string, x: number, change: Partial<Display> = {}): Display => {
  const bounds = { x, y: 0, width: 1920, height: 1080 }
  return { id, label: id, bounds, workArea: bounds, scale: 1, primary: x === 0, internal: false, ...change }
}

/** Stands in for the browser in tests: the same interface, and controls for everything that comes from outside. */
export class MemoryShell implements Shell {
  readonly ownOrigin = 'http://hesk.localhost'
  readonly headless = true
  hasSharedSurfaces = false
  /** The next answers of the dialogs, taken from the front; without one a dialog is cancelled. */
  readonly answers: { open: string[][]; save: string[]; ask: (number | Promise<number>)[] } = {
    open: [],
    save: [],
    ask: [],
  }
  /** Every dialog that was shown. */
  readonly asked: (FileAsk | Ask)[] = []
  /** Every address and path that was handed to the system. */
  readonly handedOver: string[] = []
  /** What runs for each global shortcut. */
  readonly heldKeys = new Map<string, () => void>()
  private readonly events = createEvents<ShellEvents>()
  private readonly handlers = new Map<string, AddressHandler>()
  private readonly all: MemoryWin[] = []
  private receive: (from: Sender, data: Uint8Array) => void = () => {}

  constructor(private shownDisplays = [memoryDisplay('Desk', 0)]) {}

  async open(options: WindowOptions): Promise<MemoryWin> {
    const win = new MemoryWin(this.all.length + 1, options, (from, data) => this.receive(from, data))
    this.all.push(win)
    // After the caller has had its turn to listen, as with a real page.
    setImmediate(() => win.destroyed || win.raise('loaded', win.url))
    return win
  }
  windows(): MemoryWin[] {
    return this.all.filter(({ destroyed }) => !destroyed)
  }
  onData(receive: (from: Sender, data: Uint8Array) => void): void {
    this.receive = receive
  }
  on<E extends keyof ShellEvents>(event: E, listener: ShellEvents[E]): () => void {
    return this.events.on(event, listener)
  }
  raise<E extends keyof ShellEvents>(event: E, ...values: EventValues<ShellEvents[E]>): unknown[] {
    return this.events.emit(event, ...values)
  }
  async displays(): Promise<Display[]> {
    return this.shownDisplays
  }
  setDisplays(displays: Display[]): void {
    this.shownDisplays = displays
    this.raise('displays', displays)
  }

  readonly dialogs: Shell['dialogs'] = {
    open: async (ask) => (this.asked.push(ask), this.answers.open.shift() ?? []),
    save: async (ask) => (this.asked.push(ask), this.answers.save.shift() ?? null),
    ask: async (ask) => {
      this.asked.push(ask)
      const given = this.answers.ask.shift() ?? ask.cancelButton ?? ask.buttons.length - 1
      return ask.answered ? Promise.race([given, ask.answered]) : given
    },
  }
  readonly shortcuts: Shell['shortcuts'] = {
    add: async (keys, run) => Boolean(this.heldKeys.set(keys, run)),
    remove: (keys) => void this.heldKeys.delete(keys),
  }
  private readonly sealingKey = randomBytes(32).toString('base64')
  readonly secrets: Shell['secrets'] = { sealingKey: async () => this.sealingKey }
  readonly system: Shell['system'] = {
    openAddress: async (address) => void this.handedOver.push(address),
    openFile: async (path) => (this.handedOver.push(path), ''),
    showInFolder: async (path) => void this.handedOver.push(path),
  }
  readonly cookies: Shell['cookies'] = { list: async () => [], clear: async () => {} }
  async clearOwnStorage(): Promise<void> {}
  async permit(): Promise<void> {}

  serve(prefix: string, handler: AddressHandler): void {
    this.handlers.set(prefix, handler)
  }
  /** A request of an own page to a served address. */
  async request(address: string, request: Partial<AddressRequest> = {}): Promise<AddressAnswer> {
    const { pathname, search } = new URL(address, this.ownOrigin)
    const [prefix, handler] = Array.from(this.handlers).find(([start]) => pathname.startsWith(start)) ?? []
    if (!prefix || !handler) return { status: 404 }
    const body = (async function* () {})()
    const asked = { method: 'GET', path: pathname.slice(prefix.length), query: search.slice(1), headers: {}, body }
    return handler({ ...asked, ...request })
  }
  async end(): Promise<void> {
    for (const win of this.windows()) await win.close(true)
  }
}
