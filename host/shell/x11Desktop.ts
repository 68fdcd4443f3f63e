import { setTimeout as wait } from 'node:timers/promises'
import x11, { type XClient, type XDisplay } from 'x11'

export type FrameSize = Record<'left' | 'right' | 'top' | 'bottom', number>

/** What only the window system can do to a browser's window. */
export interface X11Desktop {
  /** The window whose title holds this text, as soon as it is there. */
  find(title: string): Promise<number | null>
  hide(window: number): void
  show(window: number, how: { focus: boolean; isFullScreen: boolean }): Promise<void>
  /** A plain colour (0xRRGGBB) in place of whatever the browser draws in the window; null takes it away. */
  setCurtain(window: number, colour: number | null): void
  setIcon(window: number, icon: Buffer): Promise<void>
  /** What the window manager adds around the window. */
  frameSize(window: number): Promise<FrameSize>
  /** Keeps a window above the one it belongs to. */
  setParent(window: number, parent: number): Promise<void>
  setFrame(window: number, on: boolean): Promise<void>
  setState(window: number, name: 'ABOVE', on: boolean): Promise<void>
  /** Gives the focus back when a change of this window takes it, as full screen does. */
  keepFocus(window: number, change: () => Promise<void>): Promise<void>
  /** Answers false when another program holds the keys. */
  grabKeys(keysym: number, modifiers: number, run: () => void): Promise<(() => void) | null>
  end(): void
}

const ask = <T>(call: (answer: (error: Error | null, value: T) => void) => void): Promise<T> =>
  new Promise((resolve, reject) => call((error, value) => (error ? reject(error) : resolve(value))))

const words = (...values: number[]) => {
  const buffer = Buffer.alloc(4 * values.length)
  values.forEach((value, index) => buffer.writeUInt32LE(value >>> 0, 4 * index))
  return buffer
}

/** Caps lock and num lock must not make a shortcut another one. */
const lockModifiers = [0, 2, 16, 18]
const normalState = 1
const usedModifiers = 1 | 4 | 8 | 64

/** Null when there is no such display, or it refuses us. */
export async function connectX11(): Promise<X11Desktop | null> {
  const display = await ask<XDisplay>((answer) => x11.createClient(answer)).catch(() => null)
  if (!display) return null
  const { client } = display
  // A window that closes while we speak of it is no fault.
  client.on('error', () => {})
  return {
    ...controlWindows(client, display.screen[0]!.root),
    setCurtain: curtainHanger(client),
    grabKeys: keyGrabber(display),
    end: () => client.terminate(),
  }
}

function controlWindows(client: XClient, root: number): Omit<X11Desktop, 'setCurtain' | 'grabKeys' | 'end'> {
  const atoms = new Map<string, Promise<number>>()
  const atom = (name: string) => {
    const known = atoms.get(name) ?? ask<number>((answer) => client.InternAtom(false, name, answer))
    atoms.set(name, known)
    return known
  }
  const property = async (window: number, name: string) => {
    const id = await atom(name)
    return (await ask<{ data: Buffer }>((answer) => client.GetProperty(0, window, id, 0, 0, 1000, answer))).data
  }
  const windows = async () => {
    const listed = await property(root, '_NET_CLIENT_LIST')
    if (listed.length) return Array.from({ length: listed.length / 4 }, (_, index) => listed.readUInt32LE(4 * index))
    // Without a window manager nobody keeps the list.
    return (await ask<{ children: number[] }>((answer) => client.QueryTree(root, answer))).children
  }
  /** A request to the window manager. */
  const tell = async (window: number, name: string, ...values: number[]) => {
    const [first = 0, second = 0, third = 0, fourth = 0] = values
    const message = words(window, await atom(name), first, second, third, fourth, 0)
    client.SendEvent(root, 0, 0x180000, Buffer.concat([Buffer.from([33, 32, 0, 0]), message]))
  }
  const focused = async () => {
    const active = await property(root, '_NET_ACTIVE_WINDOW')
    return active.length ? active.readUInt32LE(0) : 0
  }
  const giveFocusBack = async (owner: number, taker: number) => {
    for (const limit = Date.now() + 500; Date.now() < limit; await wait(5)) {
      if ((await focused()) === taker) return tell(owner, '_NET_ACTIVE_WINDOW', 2, 0, taker)
    }
  }
  return {
    async find(title) {
      for (const limit = Date.now() + 5000; Date.now() < limit; await wait(2)) {
        for (const window of (await windows()).toReversed()) {
          const name = await property(window, '_NET_WM_NAME').catch(() => '')
          if (String(name).includes(title)) return window
        }
      }
      return null
    },
    hide: (window) => client.UnmapWindow(window),
    async show(window, { focus, isFullScreen }) {
      // Told beforehand, the window manager never draws it with a frame.
      const states = isFullScreen ? words(await atom('_NET_WM_STATE_FULLSCREEN')) : words()
      client.ChangeProperty(0, window, await atom('_NET_WM_STATE'), await atom('ATOM'), 32, states)
      // A time of zero tells the window manager to leave the focus where it is.
      const time = await atom('_NET_WM_USER_TIME')
      if (focus) client.DeleteProperty(window, time)
      else client.ChangeProperty(0, window, time, await atom('CARDINAL'), 32, words(0))
      client.MapWindow(window)
      // Until the window manager has taken it in, it hears nothing about the window's state.
      for (const limit = Date.now() + 500; Date.now() < limit; await wait(2)) {
        const state = await property(window, 'WM_STATE').catch(() => Buffer.alloc(0))
        if (state.length && state.readUInt32LE(0) === normalState) return
      }
    },
    async setIcon(window, icon) {
      client.ChangeProperty(0, window, await atom('_NET_WM_ICON'), await atom('CARDINAL'), 32, icon)
    },
    async frameSize(window) {
      const sides = await property(window, '_NET_FRAME_EXTENTS').catch(() => Buffer.alloc(0))
      const side = (index: number) => (sides.length >= 16 ? sides.readUInt32LE(4 * index) : 0)
      return { left: side(0), right: side(1), top: side(2), bottom: side(3) }
    },
    async setParent(window, parent) {
      client.ChangeProperty(0, window, await atom('WM_TRANSIENT_FOR'), await atom('WINDOW'), 32, words(parent))
    },
    async setFrame(window, on) {
      const hints = await atom('_MOTIF_WM_HINTS')
      client.ChangeProperty(0, window, hints, hints, 32, words(2, 0, on ? 1 : 0, 0, 0))
    },
    async keepFocus(window, change) {
      const before = await focused()
      await change()
      if (before && before !== window) giveFocusBack(before, window).catch(() => {})
    },
    setState: async (window, name, on) =>
      tell(window, '_NET_WM_STATE', on ? 1 : 0, await atom(`_NET_WM_STATE_${name}`), 0, 1),
  }
}

const largerThanAnyDisplay = 16_384
const opaque = 0xff000000

/** A curtain is a window of our own inside the browser's: it moves, hides and ends with that. */
function curtainHanger(client: XClient): X11Desktop['setCurtain'] {
  const curtains = new Map<number, number>()
  const hang = (window: number, backgroundPixel: number) => {
    const [curtain, size] = [client.AllocID(), largerThanAnyDisplay]
    // What shows for a moment when the window comes up or grows.
    client.ChangeWindowAttributes(window, { backgroundPixel })
    client.CreateWindow(curtain, window, 0, 0, size, size, 0, 0, 1, 0, { backgroundPixel })
    curtains.set(window, curtain)
    return curtain
  }
  return (window, colour) => {
    const known = curtains.get(window)
    if (colour === null) return known && client.UnmapWindow(known)
    const curtain = known ?? hang(window, (opaque | colour) >>> 0)
    client.RaiseWindow(curtain)
    client.MapWindow(curtain)
  }
}

function keyGrabber({ client, screen, min_keycode: first, max_keycode: last }: XDisplay): X11Desktop['grabKeys'] {
  const root = screen[0]!.root
  const grabs = new Map<string, () => void>()
  client.on('event', ({ name, keycode, buttons }) => {
    if (name === 'KeyPress') grabs.get(`${keycode} ${buttons & usedModifiers}`)?.()
  })
  return async (keysym, modifiers, run) => {
    const mapping = await ask<number[][]>((answer) => client.GetKeyboardMapping(first, last - first + 1, answer))
    const index = mapping.findIndex((row) => row.includes(keysym))
    if (index < 0) return null
    const key = first + index
    const release = () => {
      grabs.delete(`${key} ${modifiers}`)
      for (const lock of lockModifiers) client.UngrabKey(root, key, modifiers | lock)
    }
    const answers = await Promise.allSettled(
      lockModifiers.map((lock) => ask<void>((answer) => client.GrabKey(root, 0, modifiers | lock, key, 1, 1, answer))),
    )
    const refused = answers.some(({ status }) => status === 'rejected')
    if (refused) release()
    else grabs.set(`${key} ${modifiers}`, run)
    return refused ? null : release
  }
}
