import { setTimeout as wait } from 'node:timers/promises'
import x11, { type XClient, type XDisplay } from 'x11'

/** What only the window system can do to a browser's window. */
export interface X11Desktop {
  /** The window whose title holds this text, as soon as it is there. */
  find(title: string): Promise<number | null>
  hide(window: number): void
  show(window: number): void
  setFrame(window: number, on: boolean): Promise<void>
  setState(window: number, name: 'ABOVE' | 'SKIP_TASKBAR', on: boolean): Promise<void>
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
    grabKeys: keyGrabber(display),
    end: () => client.terminate(),
  }
}

function controlWindows(client: XClient, root: number): Omit<X11Desktop, 'grabKeys' | 'end'> {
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
    show: (window) => client.MapWindow(window),
    async setFrame(window, on) {
      const hints = await atom('_MOTIF_WM_HINTS')
      client.ChangeProperty(0, window, hints, hints, 32, words(2, 0, on ? 1 : 0, 0, 0))
    },
    async setState(window, name, on) {
      const clientMessage = Buffer.from([33, 32, 0, 0])
      const values = words(
        window,
        await atom('_NET_WM_STATE'),
        on ? 1 : 0,
        await atom(`_NET_WM_STATE_${name}`),
        0,
        1,
        0,
      )
      client.SendEvent(root, 0, 0x180000, Buffer.concat([clientMessage, values]))
    },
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
