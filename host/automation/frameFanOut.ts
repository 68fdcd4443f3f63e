import { internalApi } from '../../bridge/contract.ts'
import type { Host } from '../host.ts'
import { sendIfAlive } from '../ipc/router.ts'
import type { Win } from '../shell/shell.ts'
import { readBitmap, type Bitmap } from '../orvane/windowFrames.ts'

/** A frame that was not acknowledged by then counts as lost. */
const lostAfterMs = 1000

interface Subscriber {
  window: Win
  inFlight: boolean
  sentAt: number
  lastSeq: number
  sent: number
  skipped: number
}
type FanOutHost = Pick<Host, 'router' | 'shell' | 'pageAddress'>

const pidsOf = async (windows: Win[]) =>
  (await Promise.all(windows.filter(({ destroyed }) => !destroyed).map((win) => win.process()))).flatMap((found) =>
    found ? [found.pid] : [],
  )

/** Measures what it costs to hand every frame of one window to many. */
export function createFrameFanOut({ router, shell, pageAddress }: FanOutHost) {
  let hub: Win | null = null
  const outputs: Subscriber[] = []
  let seq = 0
  let hubPaints = 0
  let readbackMsSamples: number[] = []

  router.listen(internalApi.fanOutAck, ({ win }, acknowledged) => {
    const output = outputs.find(({ window }) => window === win)
    if (output?.lastSeq === acknowledged) output.inFlight = false
  })

  const distribute = (bitmap: Bitmap) => {
    const sentAt = Date.now()
    seq += 1
    for (const output of outputs.filter(({ window }) => !window.destroyed)) {
      if (output.inFlight && sentAt - output.sentAt < lostAfterMs) {
        output.skipped += 1
        continue
      }
      Object.assign(output, { inFlight: true, sentAt, lastSeq: seq, sent: output.sent + 1 })
      sendIfAlive(output.window, internalApi.fanOutFrame, { seq, sentAt, ...bitmap })
    }
  }
  const open = (route: string, width: number, height: number) =>
    shell.open({ url: pageAddress(route), bounds: { width, height }, show: false, focus: false, offscreen: true })
  const resetOutputs = async () => {
    await Promise.all(outputs.splice(0).map(({ window }) => window.close(true)))
  }
  const closeHub = async () => {
    await hub?.close(true)
    hub = null
  }

  return {
    async startHub(width: number, height: number, framesPerSecond: number, videoPath: string): Promise<void> {
      await closeHub()
      hub = await open(`/frame-hub?${new URLSearchParams({ video: videoPath }).toString()}`, width, height)
      const everyMs = 1000 / Math.min(Math.max(Math.round(framesPerSecond), 1), 240)
      let nextAt = 0
      await hub.frames({ alpha: false }, (png) => {
        const now = performance.now()
        // A screen's own beat is never exact.
        if (now < nextAt - everyMs / 4) return
        nextAt = Math.max(nextAt, now - everyMs) + everyMs
        hubPaints += 1
        void readBitmap(png).then((bitmap) => {
          readbackMsSamples.push(performance.now() - now)
          distribute(bitmap)
        })
      })
    },
    async armOutputs(count: number, width: number, height: number): Promise<void> {
      for (let opened = 0; opened < count; opened += 1) {
        const window = await open('/frame-output', width, height)
        outputs.push({ window, inFlight: false, sentAt: 0, lastSeq: 0, sent: 0, skipped: 0 })
      }
    },
    resetOutputs,
    getStats: () => ({
      hubPaints,
      readbackMsSamples: [...readbackMsSamples],
      outputs: outputs.map(({ sent, skipped }) => ({ sent, skipped })),
    }),
    async getPids() {
      const [hubPid = null] = hub ? await pidsOf([hub]) : []
      return { main: process.pid, hub: hubPid, outputs: await pidsOf(outputs.map(({ window }) => window)) }
    },
    async stopAll(): Promise<void> {
      await Promise.all([closeHub(), resetOutputs()])
      seq = 0
      hubPaints = 0
      readbackMsSamples = []
    },
    distribute,
  }
}
