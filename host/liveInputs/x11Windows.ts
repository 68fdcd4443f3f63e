import { promisify } from 'node:util'
import x11, { type XDisplay } from 'x11'

/** The windows that the window manager lists and that have a title. */
export async function listX11Windows(): Promise<{ id: number; title: string }[]> {
  const display = await promisify<XDisplay>((answer) => x11.createClient(answer))().catch(() => null)
  if (!display) return []
  const { client, screen } = display
  // A window that closes while we speak of it is no fault.
  client.on('error', () => {})
  async function property(window: number, name: string): Promise<Buffer> {
    const atom = await promisify<number>((answer) => client.InternAtom(false, name, answer))()
    return (await promisify<{ data: Buffer }>((answer) => client.GetProperty(0, window, atom, 0, 0, 1000, answer))())
      .data
  }
  const titleOf = async (id: number) =>
    (await property(id, '_NET_WM_NAME')).toString() || (await property(id, 'WM_NAME')).toString('latin1')
  try {
    const listed = await property(screen[0]!.root, '_NET_CLIENT_LIST')
    const ids = Array.from({ length: listed.length / 4 }, (_, at) => listed.readUInt32LE(4 * at))
    const windows = await Promise.all(ids.map(async (id) => ({ id, title: await titleOf(id).catch(() => '') })))
    return windows.filter(({ title }) => title)
  } finally {
    client.terminate()
  }
}
