import { paintRoadName, type PaintRoad } from '../../../../bridge/paintRoad.ts'
import { beginRead, endRead } from './readCanvas.ts'
import type { FromWorker, ToWorker } from './paintRoad.worker.ts'

/** A frame that is due before the page's next one goes now. */
const earlyMs = 6
const buffersPerBand = 2

/** Null in a window that the host doesn't capture. */
export const findPaintRoad = (): PaintRoad | null =>
  (globalThis as Partial<Record<typeof paintRoadName, PaintRoad>>)[paintRoadName] ?? null

let worker: Worker | undefined
function startWorker(road: PaintRoad): Worker {
  const started = new Worker(new URL('./paintRoad.worker.ts', import.meta.url), { type: 'module' })
  started.postMessage({ road } satisfies ToWorker)
  return started
}

/** Sends what one canvas shows to the host, at the rate that the host asks for. */
export class BandCapture {
  private readonly buffers = Array.from({ length: buffersPerBand }, () => new ArrayBuffer(0))
  private readonly worker: Worker
  private periodMs: number
  private dueAt = 0
  private isReading = false

  constructor(
    road: PaintRoad,
    private readonly band: number,
    private readonly paintAgain: () => void,
  ) {
    this.periodMs = 1000 / road.fps
    this.worker = worker ??= startWorker(road)
    this.worker.addEventListener('message', this.hear)
  }
  end = (): void => this.worker.removeEventListener('message', this.hear)

  private hear = ({ data }: MessageEvent<FromWorker>): void => {
    if (data.kind === 'rate') this.periodMs = 1000 / data.fps
    else if (data.kind === 'force') this.paintAgain()
    else if (data.band === this.band) this.buffers.push(data.buffer)
  }

  /** Drawing on while a read is under way would hold the page up for both. */
  mayPaint = (): boolean => !this.isReading && this.buffers.length > 0 && performance.now() >= this.dueAt - earlyMs

  /** Right after a paint. */
  async read(canvas: HTMLCanvasElement): Promise<void> {
    const paintedAt = Date.now()
    const gl = canvas.getContext('webgl2')
    const { width, height } = canvas
    const fence = gl && beginRead(gl, width, height)
    if (!fence) return
    this.dueAt = Math.max(this.dueAt + this.periodMs, performance.now() + this.periodMs / 2)
    this.isReading = true
    const spare = this.buffers.pop()!
    const buffer = spare.byteLength === width * height * 4 ? spare : new ArrayBuffer(width * height * 4)
    const isRead = await endRead(gl, fence, buffer).finally(() => (this.isReading = false))
    const picture: ToWorker = { band: this.band, paintedAt, buffer, width, height }
    if (isRead) this.worker.postMessage(picture, [buffer])
    else this.buffers.push(buffer)
  }
}
