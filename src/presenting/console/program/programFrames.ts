import { desktopApi } from '../../../../bridge/contract.ts'
import { openSideRoad } from '../../../services/app/sideRoad.ts'
import { beginRead, endRead } from '../../output/capture/readCanvas.ts'
import { mirrorLiveOutput, readLiveOutput } from './liveOutput.ts'

/** A guest sees the room's picture on a phone. On a slow machine they get fewer, and the console stays quick. */
const feed = { fps: 15, maxWidth: 960, quality: 0.7, mostOfTheTime: 1 / 4 }
/** Somebody who has just joined must see a picture that rests, too. */
const restingMs = 1000
const { channel } = desktopApi.guests.programFeed.sendFrame

/** Until the function that it answers is called. */
export function sendProgramFrames(): () => void {
  let [isReading, isOwed, dueAt, sentAt] = [false, true, 0, 0]

  /** Right after a paint. The pixels are waited for, packed and sent beside this page's own work. */
  async function captureProgramFrame(canvas: HTMLCanvasElement): Promise<void> {
    const startedAt = performance.now()
    isOwed = isReading || startedAt < dueAt
    const gl = canvas.getContext('webgl2')
    const { width, height } = canvas
    const fence = !isOwed && gl && beginRead(gl, width, height)
    if (!fence) return
    isReading = true
    const pixels = new ArrayBuffer(width * height * 4)
    const isRead = await endRead(gl, fence, pixels).finally(() => (isReading = false))
    sentAt = performance.now()
    dueAt = startedAt + Math.max(1000 / feed.fps, (sentAt - startedAt) / feed.mostOfTheTime)
    const picture = { pixels, width, height, maxWidth: feed.maxWidth, quality: feed.quality }
    if (isRead) openSideRoad()?.send({ picture, channel }, [pixels])
  }
  const takeQuietly = (canvas: HTMLCanvasElement) =>
    void captureProgramFrame(canvas).catch((error: unknown) =>
      console.warn('[programFeed] A picture was left out:', error),
    )

  const stopMirror = mirrorLiveOutput(takeQuietly)
  const timer = setInterval(() => {
    const now = performance.now()
    if (!isReading && now >= dueAt && (isOwed || now - sentAt > restingMs)) readLiveOutput(takeQuietly)
  }, 1000 / feed.fps)
  return () => {
    clearInterval(timer)
    stopMirror()
  }
}
