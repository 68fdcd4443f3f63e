import type { SinkOpenResult } from '../../bridge/areas/outputs.ts'
import type { RenderWindowAcquirer } from '../orvane/osrAcquire.ts'
import type { CaptureSpec } from '../orvane/paintFrame.ts'
import type { AttachedSender } from '../orvane/sinkOutputs.ts'
import { countFrames, type OnStats } from '../orvane/sinkStatistics.ts'
import type { VirtualcamBridge } from './virtualcamAddon.ts'

const SINK_RETRY_MS = 2000

export interface VirtualcamSender extends AttachedSender {
  reconnect: () => SinkOpenResult
}

function openSink(camera: VirtualcamBridge): SinkOpenResult {
  try {
    const result = camera.openSink()
    if (result.ok && !result.alreadyOpen) console.log(`[virtualcam] sink open on "${result.streamName}"`)
    return result
  } catch (error) {
    console.error('[virtualcam] openSink threw:', error)
    return { ok: false, reason: 'open-threw', message: error instanceof Error ? error.message : '', streamName: '' }
  }
}

/** A camera that isn't there yet doesn't stop the start: it is looked for again as long as frames come. */
export async function attachVirtualcamSender(
  acquire: RenderWindowAcquirer,
  { camera, onStats, ...capture }: CaptureSpec & { camera: VirtualcamBridge; onStats?: OnStats },
): Promise<VirtualcamSender> {
  let triedAt = 0
  const tryOpen = () => {
    triedAt = Date.now()
    return openSink(camera)
  }
  let sink = tryOpen()
  const window = await acquire(capture).catch((error: unknown) => {
    camera.closeSink()
    throw error
  })
  const counts = { framesSent: 0, droppedFrames: 0 }
  const count = countFrames(onStats, () => ({ ...counts, sinkOpen: sink.ok, sinkReason: sink.ok ? '' : sink.reason }))
  const removeSink = window.addSink((frame) => {
    if (!sink.ok && Date.now() - triedAt >= SINK_RETRY_MS) sink = tryOpen()
    const isTaken = sink.ok && camera.enqueueFrame(frame.bitmap(), frame.width, frame.height)
    counts[isTaken ? 'framesSent' : 'droppedFrames']++
    count(frame)
  })
  return {
    window,
    reconnect() {
      camera.closeSink()
      return (sink = tryOpen())
    },
    async close() {
      removeSink()
      camera.closeSink()
    },
  }
}
