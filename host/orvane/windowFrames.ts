import { fourCCs } from '../../bridge/pixelFormats.ts'
import type { Win } from '../shell/shell.ts'
import type { Picture } from './frameDistributor.ts'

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

function swapRedAndBlue(pixels: Uint8Array): Uint8Array {
  for (let at = 0; at < pixels.length; at += 4) {
    const red = pixels[at]!
    pixels[at] = pixels[at + 2]!
    pixels[at + 2] = red
  }
  return pixels
}

type Receive = (frame: RenderedFrame) => void
const streams = new WeakMap<Win, { sinks: Set<Receive>; stop: () => void }>()

/** The end of one stream must not overtake the start of the next. */
const endings = new WeakMap<Win, Promise<void>>()

/** Pictures of the window as the browser gives them. */
function followWindow(win: Win, isPhoto: boolean, take: (picture: Buffer) => void): () => void {
  let isOver = false
  const start = () => win.frames({ alpha: false, isPhoto }, (picture) => isOver || take(picture))
  const stop = endings.get(win)?.then(start) ?? start()
  stop.catch(() => {})
  return () => {
    isOver = true
    const ending = stop.then((end) => end()).catch(() => {})
    endings.set(win, ending)
  }
}

function startStream(win: Win) {
  const sinks = new Set<Receive>()
  let newest: Buffer | null = null
  let isDecoding = false
  // One at a time, so that they keep their order and don't pile up.
  async function decodeNewest(): Promise<void> {
    isDecoding = true
    while (newest) {
      const decoding = readBitmap(newest).catch(() => null)
      newest = null
      const bitmap = await decoding
      if (!bitmap) continue
      let bgra: Uint8Array | undefined
      const readBgra = () => (bgra ??= swapRedAndBlue(bitmap.buffer))
      for (const receive of sinks) receive({ width: bitmap.width, height: bitmap.height, readBgra, repeat: false })
    }
    isDecoding = false
  }
  const stop = followWindow(win, false, (picture) => {
    newest = picture
    if (!isDecoding) void decodeNewest()
  })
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
    stream.stop()
  }
}

/** A JPEG file as it is, with the size that it names in its head; null for one without. */
export function photoOf(jpeg: Buffer): Picture | null {
  for (let at = 2; at + 9 < jpeg.length; at += 2 + jpeg.readUInt16BE(at + 2)) {
    const [width, height] = [jpeg.readUInt16BE(at + 7), jpeg.readUInt16BE(at + 5)]
    if (jpeg[at + 1]! >= 0xc0 && jpeg[at + 1]! <= 0xc2) return { width, height, buffer: jpeg, fourCC: fourCCs.JPEG }
  }
  return null
}

const photoFps = 30
/** A screen's own beat is never exact. */
const photoEveryMs = 1000 / photoFps - 5

/**
 * Photos of a window, as others show them. They stay packed: a window that shows one unpacks it itself, while the host
 * would be kept from everything else. The last one always comes, for the window may be at rest from then on.
 */
export function watchPhotos(win: Win, receive: (photo: Picture) => void): () => void {
  let newest: Buffer | null = null
  let due: NodeJS.Timeout | undefined
  let handedAt = -Infinity
  const hand = () => {
    due = undefined
    handedAt = performance.now()
    const photo = photoOf(newest!)
    if (photo) receive(photo)
  }
  const stop = followWindow(win, true, (jpeg) => {
    newest = jpeg
    due ??= setTimeout(hand, Math.max(0, handedAt + photoEveryMs - performance.now()))
  })
  return () => {
    clearTimeout(due)
    stop()
  }
}
