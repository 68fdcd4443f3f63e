import { ring, ringOffset, type HostNotice, type PageNotice, type PaintRoad } from '../../../../bridge/paintRoad.ts'
import { fitPixels, type ReadPixels } from './fitPixels.ts'

interface ReadBand extends ReadPixels {
  band: number
  /** By the wall's clock, which the host reads too. */
  paintedAt: number
}
export type ToWorker = { road: PaintRoad } | ReadBand
export type FromWorker =
  | { kind: 'buffer'; band: number; buffer: ArrayBuffer }
  | Extract<HostNotice, { kind: 'rate' | 'force' }>

interface RingFile {
  write(bytes: AllowSharedBufferSource, options: { at: number }): number
  truncate(size: number): void
  close(): void
}
const reconnectMs = 200
const tellPage = (notice: FromWorker, transfer: Transferable[] = []) => postMessage(notice, { transfer })

/** Null where the browser gives none, or has no room for it. */
function makeRing(road: PaintRoad): Promise<{ word: string; file: RingFile } | null> {
  const word = `${ring.mark}${crypto.randomUUID()}`
  const make = async () => {
    const folder = await navigator.storage.getDirectory()
    // The browser refuses those that another page still has open.
    for await (const name of folder.keys())
      if (name.startsWith(ring.mark)) await folder.removeEntry(name).catch(() => {})
    const entry = await folder.getFileHandle(word, { create: true })
    const file = await (entry as unknown as { createSyncAccessHandle(): Promise<RingFile> }).createSyncAccessHandle()
    file.truncate(ringOffset(road, road.bands, 0))
    file.write(new TextEncoder().encode(word), { at: 0 })
    return { word, file }
  }
  return navigator.locks.request(ring.mark, make).catch(() => null)
}

/** One connection to the host, with the places that it has given back. */
class Connection {
  private readonly socket: WebSocket
  private readonly free: number[][]
  private readonly waiting: ReadBand[] = []
  private file: RingFile | null = null
  private isReady = false

  constructor(
    private readonly road: PaintRoad,
    private readonly pixels: Uint32Array<ArrayBuffer>,
  ) {
    this.free = Array.from({ length: road.bands }, () => Array.from({ length: ring.places }, (_, place) => place))
    this.socket = new WebSocket(road.address)
    this.socket.onopen = async () => {
      const made = await makeRing(road)
      this.file = made?.file ?? null
      this.tell({ kind: 'ring', word: made?.word ?? null })
    }
    this.socket.onmessage = ({ data }: MessageEvent<string>) => this.hear(JSON.parse(data) as HostNotice)
    // The browser's network process can end and come back under a living page.
    this.socket.onclose = () => {
      this.isReady = false
      this.closeFile()
      for (const read of this.waiting.splice(0)) this.take(read)
      setTimeout(() => (connection = new Connection(road, pixels)), reconnectMs)
    }
  }
  private tell = (notice: PageNotice) => this.socket.send(JSON.stringify(notice))
  private closeFile(): void {
    this.file?.close()
    this.file = null
  }

  private hear(notice: HostNotice): void {
    if (notice.kind === 'free') {
      this.free[notice.band]!.push(notice.place)
      for (const read of this.waiting.splice(0)) this.take(read)
    } else if (notice.kind === 'ring') {
      if (!notice.isFound) this.closeFile()
      this.isReady = true
      tellPage({ kind: 'force' })
    } else tellPage(notice)
  }

  /** The page gets its buffer back only when the picture is on its way: so a slow host slows the painting. */
  take(read: ReadBand): void {
    const { band, paintedAt, buffer } = read
    if (this.isReady) {
      const place = this.free[band]!.shift()
      if (place === undefined) return void this.waiting.push(read)
      fitPixels(read, this.pixels, this.road)
      this.send({ kind: 'paint', band, place, paintedAt })
    }
    tellPage({ kind: 'buffer', band, buffer }, [buffer])
  }
  private send(notice: Extract<PageNotice, { kind: 'paint' }>): void {
    try {
      this.file?.write(this.pixels, { at: ringOffset(this.road, notice.band, notice.place) })
    } catch {
      // A full disk: the next connection gets no file, and sends over the socket.
      return this.socket.close()
    }
    this.tell(notice)
    if (!this.file) this.socket.send(this.pixels)
  }
}

let connection: Connection | undefined
addEventListener('message', ({ data }: MessageEvent<ToWorker>) => {
  if ('road' in data) connection = new Connection(data.road, new Uint32Array(data.road.width * data.road.height))
  else connection?.take(data)
})
