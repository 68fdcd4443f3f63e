import { fourCCs } from '../../bridge/pixelFormats.ts'
import type { RenderWindowAcquirer } from '../orvane/osrAcquire.ts'
import type { CaptureSpec } from '../orvane/paintFrame.ts'
import type { AttachedSender } from '../orvane/sinkOutputs.ts'
import { captureFigures, countFrames, type OnStats } from '../orvane/sinkStatistics.ts'
import { registerLocalNdiSender, unregisterLocalNdiSender, type NdiBindings } from './ndiBindings.ts'
import { bgraToUyvy, unpremultiplyBGRA, uyvyWidth } from './ndiPixels.ts'

type Format = 'bgra' | 'uyvy'
type Send = (bgra: Uint8Array, width: number, height: number, fps: number) => Promise<unknown>

export async function createNdiSender(ndi: NdiBindings, name: string, { format = 'bgra' }: { format?: Format } = {}) {
  const sender = await ndi.createSender(name)
  registerLocalNdiSender(name)
  const send: Send = (bgra, width, height, fps) => {
    const xres = format === 'uyvy' ? uyvyWidth(width) : width
    const pixels =
      format === 'uyvy'
        ? { fourCC: fourCCs.UYVY, lineStrideBytes: xres * 2, data: bgraToUyvy(bgra, width, height) }
        : { fourCC: fourCCs.BGRA, lineStrideBytes: xres * 4, data: bgra }
    const rate = { frameRateN: Math.round(fps * 1000), frameRateD: 1000 }
    return sender.video({ xres, yres: height, pictureAspectRatio: width / height, ...rate, ...pixels })
  }
  return {
    send,
    sendAudio: sender.audio,
    async destroy(): Promise<void> {
      unregisterLocalNdiSender(name)
      await sender.destroy().catch(() => {})
    },
  }
}

/** Sends one frame at a time and queues none: the picture is never more than a frame late. */
export function createFramePump(options: { send: Send; prepare?: (copy: Uint8Array) => void; poolSize?: number }) {
  const { send, prepare, poolSize = 4 } = options
  let ring: Uint8Array[] = []
  let copies = 0
  let last: Uint8Array | null = null
  let isInFlight = false

  function copyOf(bitmap: Uint8Array, length: number): Uint8Array {
    if ((ring[0]?.length ?? 0) < length) ring = Array.from({ length: poolSize }, () => new Uint8Array(length))
    const copy = ring[copies++ % poolSize]!.subarray(0, length)
    copy.set(bitmap.subarray(0, length))
    prepare?.(copy)
    return copy
  }
  const pump = {
    sent: 0,
    dropped: 0,
    push(bitmap: Uint8Array, width: number, height: number, fps: number, repeat = false): void {
      if (isInFlight) {
        pump.dropped++
        // Its repeats must bring it, or the last picture of a transition would never be sent.
        if (!repeat) last = null
        return
      }
      const length = width * height * 4
      if (!repeat || last?.length !== length) last = copyOf(bitmap, length)
      isInFlight = true
      pump.sent++
      const settle = () => (isInFlight = false)
      send(last, width, height, fps).then(settle, settle)
    },
  }
  return pump
}

interface NdiSetup extends CaptureSpec {
  ndi: NdiBindings
  name: string
  alpha: boolean
  format?: Format
  onStats?: OnStats
}
export async function attachNdiSender(acquire: RenderWindowAcquirer, setup: NdiSetup): Promise<AttachedSender> {
  const { ndi, name, width, height, fps, alpha, format, onStats } = setup
  const sender = await createNdiSender(ndi, name, { format: alpha ? 'bgra' : format })
  const window = await acquire({ width, height, fps }).catch(async (error: unknown) => {
    await sender.destroy()
    throw error
  })
  const pump = createFramePump({ send: sender.send, ...(alpha && { prepare: unpremultiplyBGRA }) })
  const count = countFrames(onStats, () => ({
    framesSent: pump.sent,
    droppedFrames: pump.dropped,
    ...captureFigures(window),
  }))
  const removeSink = window.addSink((frame) => {
    pump.push(frame.bitmap(), frame.width, frame.height, fps, frame.repeat)
    count(frame)
  })
  return {
    window,
    sendAudio: sender.sendAudio,
    close() {
      removeSink()
      return sender.destroy()
    },
  }
}
