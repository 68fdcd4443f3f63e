import { readLiveOutput, watchLiveOutput } from './liveOutput.ts'

/** A guest sees the room's picture on a phone. */
const feed = { fps: 15, maxWidth: 960, quality: 0.7 }
const canvas = new OffscreenCanvas(1, 1)

export type SendFrame = (data: Uint8Array, width: number, height: number) => void

/** Sends the program as it is now, unless nothing is drawn. */
async function captureProgramFrame(sendFrame: SendFrame): Promise<void> {
  const isRead = readLiveOutput((program) => {
    const scale = Math.min(1, feed.maxWidth / program.width)
    const side = (length: number) => Math.max(1, Math.round(length * scale))
    Object.assign(canvas, { width: side(program.width), height: side(program.height) })
    canvas.getContext('2d')!.drawImage(program, 0, 0, canvas.width, canvas.height)
  })
  if (!isRead) return
  const { width, height } = canvas
  const picture = await canvas.convertToBlob({ type: 'image/jpeg', quality: feed.quality })
  sendFrame(new Uint8Array(await picture.arrayBuffer()), width, height)
}

/** Until the function that it answers is called. */
export function sendProgramFrames(sendFrame: SendFrame): () => void {
  const stopWatching = watchLiveOutput()
  let isBusy = false
  const timer = setInterval(() => {
    if (isBusy) return
    isBusy = true
    captureProgramFrame(sendFrame)
      .catch((error: unknown) => console.warn('[programFeed] A picture was left out:', error))
      .finally(() => (isBusy = false))
  }, 1000 / feed.fps)
  return () => {
    clearInterval(timer)
    stopWatching()
  }
}
