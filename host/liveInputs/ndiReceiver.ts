import type { LoadNdi } from '../ndi/ndiBindings.ts'
import type { FrameSink, StartSource } from './frameRelay.ts'
import type { NdiFinder } from './ndiFinder.ts'

const VIDEO_TIMEOUT_MS = 1000
const REJECT_FLOOR_MS = 50
const NDI_NO_FRAME_MS = 3000
const RECEIVER_RESTART_BACKOFF_MS = [10_000, 20_000, 30_000]

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms).unref())

/** Receives a source, and starts over for as long as it has never given a picture. */
export function createNdiReceiveService(load: LoadNdi, finder: Pick<NdiFinder, 'resolveSource'>): StartSource {
  async function receive(name: string, sink: FrameSink, stop: AbortSignal, patienceMs: number): Promise<void> {
    const ndi = await load()
    const source = await finder.resolveSource(name)
    if (!source?.urlAddress) throw new Error('It is not on the network.')
    if (stop.aborted) return
    const receiver = await ndi.createReceiver(source, 'Hesk Editor')
    let [lastFrameAt, giveUpAt] = [Date.now(), Date.now() + patienceMs]
    const goesOn = () => !stop.aborted && Date.now() < giveUpAt
    while (goesOn()) {
      const askedAt = Date.now()
      const frame = await receiver.video(VIDEO_TIMEOUT_MS).catch(() => null)
      if (frame) {
        const { xres: width, yres: height, lineStrideBytes, fourCC, data: buffer } = frame
        ;[lastFrameAt, giveUpAt] = [Date.now(), Infinity]
        sink.frame({ width, height, lineStrideBytes, fourCC, buffer })
        continue
      }
      if (Date.now() - lastFrameAt >= NDI_NO_FRAME_MS) sink.state('no-frames')
      if (Date.now() - askedAt < REJECT_FLOOR_MS) await pause(REJECT_FLOOR_MS)
    }
    await receiver.destroy()
  }
  async function keepReceiving(name: string, sink: FrameSink, stop: AbortSignal): Promise<void> {
    for (let restartAttempt = 0; !stop.aborted; restartAttempt++) {
      const backoffMs = RECEIVER_RESTART_BACKOFF_MS[restartAttempt] ?? RECEIVER_RESTART_BACKOFF_MS.at(-1)!
      await receive(name, sink, stop, backoffMs).catch(() => {
        sink.state('no-frames')
        return pause(backoffMs)
      })
    }
  }
  return (name, sink) => {
    const stopper = new AbortController()
    void keepReceiving(name, sink, stopper.signal)
    return () => stopper.abort()
  }
}
