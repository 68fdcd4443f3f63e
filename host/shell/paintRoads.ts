import { randomBytes } from 'node:crypto'
import { open, type FileHandle } from 'node:fs/promises'
import { WebSocketServer, type WebSocket } from 'ws'
import {
  paintRoadName,
  ring,
  ringOffset,
  type HostNotice,
  type PageNotice,
  type PaintRoad,
} from '../../bridge/paintRoad.ts'
import { ownOrigin, type AddressServer } from './addressServer.ts'
import type { ChromiumWindow } from './chromiumWindow.ts'
import { findRingFiles, removeRingFile, removeRingFiles } from './paintRingFiles.ts'
import type { Paint, PaintOptions, PaintStream } from './shell.ts'

const prefix = '/@paints/'
type PaintNotice = Extract<PageNotice, { kind: 'paint' }>
const isBelow = (value: number, limit: number) => Number.isInteger(value) && value >= 0 && value < limit

/** One window's pictures, over all the pages that it loads. */
class PaintReceiver {
  private socket: WebSocket | null = null
  /** Each band goes into the two by turns: its last picture stays whole while the next is read. */
  private readonly strips: Buffer[]
  private readonly turns: number[] = []
  private readonly bandBytes: number
  private work: Promise<unknown> = Promise.resolve()

  constructor(
    readonly road: PaintRoad,
    private readonly findRing: (word: string) => Promise<string | undefined>,
    private readonly receive: (paint: Paint) => void,
  ) {
    this.bandBytes = road.width * road.height * 4
    this.strips = [0, 1].map(() => Buffer.alloc(this.bandBytes * road.bands))
  }

  tell(notice: HostNotice, socket = this.socket): void {
    if (socket && socket.readyState === socket.OPEN) socket.send(JSON.stringify(notice))
  }
  end(): void {
    this.socket?.terminate()
    this.socket = null
  }

  connect(socket: WebSocket): void {
    this.end()
    this.socket = socket
    let file: { path: string; handle: FileHandle } | null = null
    let announced: PaintNotice | null = null
    const take = async (data: Buffer, isPicture: boolean) => {
      if (isPicture) return announced && this.deliver(socket, announced, (band) => data.copy(band))
      const notice = JSON.parse(data.toString()) as PageNotice
      if (notice.kind === 'ring') {
        file ??= await this.openRing(notice.word)
        return this.tell({ kind: 'ring', isFound: file !== null }, socket)
      }
      if (!file) return (announced = notice)
      const at = ringOffset(this.road, notice.band, notice.place)
      return this.deliver(socket, notice, async (band) => (await file!.handle.read(band, 0, band.length, at)).bytesRead)
    }
    socket.on('error', () => socket.terminate())
    socket.on('message', (data: Buffer, isPicture) => this.inOrder(() => take(data, isPicture)))
    socket.on('close', () =>
      this.inOrder(async () => {
        await file?.handle.close()
        if (file) await removeRingFile(file.path)
      }),
    )
    this.tell({ kind: 'rate', fps: this.road.fps })
  }

  private inOrder(step: () => Promise<unknown>): void {
    this.work = this.work.then(step).catch((error: unknown) => console.error('[shell] A paint was lost:', error))
  }

  private async openRing(word: string | null) {
    const path = word && (await this.findRing(word))
    const handle = path ? await open(path).catch(() => null) : null
    if (path && handle) return { path, handle }
    console.warn(
      "[shell] The file of a captured page's pictures was not found: they come over a socket, which is slower.",
    )
    return null
  }

  private async deliver(
    socket: WebSocket,
    { band, place, paintedAt }: PaintNotice,
    fill: (band: Buffer) => number | Promise<number>,
  ): Promise<void> {
    const { width, height, bands } = this.road
    if (!isBelow(band, bands) || !isBelow(place, ring.places)) return
    const turn = 1 - (this.turns[band] ?? 0)
    const bitmap = this.strips[turn]!
    try {
      if ((await fill(bitmap.subarray(band * this.bandBytes, (band + 1) * this.bandBytes))) !== this.bandBytes) return
    } finally {
      this.tell({ kind: 'free', band, place }, socket)
    }
    this.turns[band] = turn
    if (socket === this.socket) this.receive({ width, height: height * bands, band, bitmap, paintedAt })
  }
}

/** How the pictures of captured pages reach the host. `docs/window-layer.md` has the reasons and the figures. */
export function createPaintRoads(server: AddressServer, profileFolder: string) {
  const sockets = new WebSocketServer({ noServer: true, maxPayload: 1024 ** 3 })
  const receivers = new Map<string, PaintReceiver>()
  const swept = removeRingFiles(profileFolder)
  const findRing = async (word: string) => (await findRingFiles(profileFolder, word))[0]

  server.acceptSockets(prefix, (request, socket, head, word) => {
    const receiver = receivers.get(word)
    if (receiver) sockets.handleUpgrade(request, socket, head, (opened) => receiver.connect(opened))
    else socket.end('HTTP/1.1 403 Forbidden\r\n\r\n')
  })

  return async (win: ChromiumWindow, options: PaintOptions, receive: (paint: Paint) => void): Promise<PaintStream> => {
    const { width, height, bands = 1, fps, transparent = false } = options
    const word = randomBytes(16).toString('hex')
    const address = `${ownOrigin.replace('http', 'ws')}${prefix}${word}`
    const road: PaintRoad = { address, width, height: height / bands, bands, fps, transparent }
    const receiver = new PaintReceiver(road, findRing, receive)
    receivers.set(word, receiver)
    win.on('closed', () => {
      receivers.delete(word)
      receiver.end()
    })
    await swept
    await win.send('Page.addScriptToEvaluateOnNewDocument', {
      source: `globalThis.${paintRoadName} = ${JSON.stringify(road)}`,
    })
    return {
      setRate(rate) {
        road.fps = rate
        receiver.tell({ kind: 'rate', fps: rate })
      },
      force: () => receiver.tell({ kind: 'force' }),
    }
  }
}
export type PaintRoads = ReturnType<typeof createPaintRoads>
