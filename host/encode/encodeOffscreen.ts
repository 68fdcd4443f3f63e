import type { RenderWindowAcquirer } from '../orvane/osrAcquire.ts'
import type { AttachedSender } from '../orvane/sinkOutputs.ts'
import { countFrames, type OnStats } from '../orvane/sinkStatistics.ts'
import { buildEncodeArgs, type EncodeOptions } from './encodeArguments.ts'
import { FfmpegFeed } from './ffmpegFeed.ts'
import { joinTake } from './takeFile.ts'

export interface EncoderSetup extends EncodeOptions {
  program: string
  onDied: (reason: string) => void
}

export function createFfmpegEncoder(setup: EncoderSetup): FfmpegFeed {
  const { target } = setup
  const ofTarget = target.kind === 'file' ? { filePath: target.path } : { secret: target.streamKey.trim() }
  return new FfmpegFeed({ ...setup, ...ofTarget, values: buildEncodeArgs(setup), hasSound: true })
}

interface EncodeSender extends AttachedSender {
  /** After `close`. The file can be played before, and a long one takes minutes. */
  finishFile: () => Promise<void>
}

export async function attachEncodeSender(
  acquire: RenderWindowAcquirer,
  setup: EncoderSetup & { onStats: OnStats },
): Promise<EncodeSender> {
  const { width, height, fps, onStats, program, target, container = 'mp4' } = setup
  const window = await acquire({ width, height, fps })
  let encoder: FfmpegFeed
  try {
    encoder = createFfmpegEncoder(setup)
  } catch (error) {
    window.release()
    throw error
  }
  const { frames } = encoder
  const count = countFrames(onStats, () => ({
    framesSent: frames.framesOut,
    droppedFrames: frames.droppedFrames,
    bitrateKbps: encoder.bitrateKbps,
  }))
  let hasPicture = false
  const removeSink = window.addSink((frame) => {
    // The wall's clock may have been set back since.
    const lateMs = frame.repeat || !frame.paintedAt ? 0 : Math.max(0, Date.now() - frame.paintedAt)
    encoder.pushFrame(frame.repeat && hasPicture ? null : frame.bitmap(), lateMs)
    hasPicture = true
    count(frame)
  })
  return {
    window,
    sendAudio: (block) => encoder.pushAudio(block),
    async close() {
      removeSink()
      await encoder.stop()
    },
    async finishFile() {
      if (target.kind === 'file' && encoder.frames.framesOut) await joinTake(program, target.path, container)
    },
  }
}
