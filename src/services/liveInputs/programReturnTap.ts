import { desktopApi } from '../../../bridge/contract.ts'
import { audioEngine } from '../audio/AudioEngine.ts'
import { captureBlocks, ensureAudioWorkletModule } from '../audio/blockCapture.ts'

/** Two channels of this window's mix, from this one on, for the guests to hear. Answers the end of it. */
export function openProgramReturnTap(channel: number): () => void {
  const tap = audioEngine.createMixMinusTap(null, [channel, channel + 1])
  if (!tap) return () => {}
  let isClosed = false
  let stopCapture: (() => void) | undefined
  ensureAudioWorkletModule(tap.output.context)
    .then(() => isClosed || (stopCapture = captureBlocks(tap.output, { member: desktopApi.guests.sendReturnAudio })))
    .catch((error: unknown) => console.warn('[guestReturn] program capture unavailable', error))
  return () => {
    isClosed = true
    stopCapture?.()
    tap.dispose()
  }
}
