import type { Win } from '../shell/shell.ts'

/** A picture of a window that is drawn for others. */
export interface RenderedFrame {
  width: number
  height: number
  /** Four bytes a pixel (blue, green, red, alpha), rows without gaps. Costs a copy: asked for only when needed. */
  readBgra: () => Uint8Array
  /** The last picture once more, since no new one came in time. */
  repeat: boolean
}
export interface Bitmap {
  buffer: Uint8Array
  width: number
  height: number
}
export async function readBitmap(png: Buffer): Promise<Bitmap> {
  const { default: sharp } = await import('sharp')
  const { data, info } = await sharp(png).ensureAlpha().raw().toBuffer({ resolveWithObject: true })
  return { buffer: data, width: info.width, height: info.height }
}

function swapRedAndBlue(rgba: Uint8Array): Uint8Array {
  const bgra = rgba.slice()
  for (let at = 0; at < bgra.length; at += 4) [bgra[at], bgra[at + 2]] = [bgra[at + 2]!, bgra[at]!]
  return bgra
}

type Receive = (frame: RenderedFrame) => void
const streams = new WeakMap<Win, { sinks: Set<Receive>; stop: Promise<() => void> }>()

function startStream(win: Win) {
  const sinks = new Set<Receive>()
  const stop = win.frames({ alpha: false }, (png) => {
    void readBitmap(png).then(({ buffer, width, height }) => {
      for (const receive of sinks) receive({ width, height, readBgra: () => swapRedAndBlue(buffer), repeat: false })
    })
  })
  stop.catch(() => {})
  return { sinks, stop }
}

/** All who look at a window share its pictures: whoever stopped them would stop them for everybody. */
export function addFrameSink(win: Win, receive: Receive): () => void {
  const stream = streams.get(win) ?? startStream(win)
  streams.set(win, stream)
  stream.sinks.add(receive)
  return () => {
    if (!stream.sinks.delete(receive) || stream.sinks.size) return
    streams.delete(win)
    stream.stop.then(
      (stop) => stop(),
      () => {},
    )
  }
}
