import type { GuestReturnAudio } from '../../../services/liveInputs/guestReturnAudio.ts'
import { guestSound } from './guestSound.ts'

const levelEveryMs = 100

interface GuestVoiceOptions {
  inputKey: string
  returnAudio: Pick<GuestReturnAudio, 'setVoice'>
  onChange: () => void
  reportLevel: (peakDbfs: number) => void
}
/** The sound of a call, from its first track to the end of its last. */
export function createGuestVoice({ inputKey, returnAudio, onChange, reportLevel }: GuestVoiceOptions) {
  let current: MediaStream | null = null
  let stopConfiguration: (() => void) | null = null
  let levels: ReturnType<typeof setInterval> | undefined

  const stopLevels = () => {
    clearInterval(levels)
    levels = undefined
  }
  const release = () => {
    if (current) guestSound.release(current)
    current = null
  }
  function end(stream: MediaStream): void {
    if (stream !== current) return
    release()
    returnAudio.setVoice(null)
    stopLevels()
    onChange()
  }
  return {
    isPresent: (): boolean => current !== null,
    take(stream: MediaStream): void {
      const tracks = stream.getAudioTracks()
      if (!tracks.length || stream === current) return
      release()
      current = stream
      guestSound.attachStream(stream, inputKey)
      returnAudio.setVoice(stream)
      stopConfiguration ??= guestSound.startConfiguration(inputKey)
      levels ??= setInterval(() => {
        const peak = guestSound.sourcePeakDbfs(inputKey)
        if (peak > -Infinity) reportLevel(peak)
      }, levelEveryMs)
      for (const track of tracks) track.addEventListener('ended', () => end(stream), { once: true })
      onChange()
    },
    stop(): void {
      stopLevels()
      stopConfiguration?.()
      release()
    },
  }
}
