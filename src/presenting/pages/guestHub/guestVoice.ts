import type { GuestReturnAudio } from '../../../services/liveInputs/guestReturnAudio.ts'
import { audioEngine } from '../../../services/audio/AudioEngine.ts'
import { buildGuestAudioSinkPlan } from '../../../services/audio/audioPlanBuilders.ts'
import { configurePageSound, followAudioPlans } from '../../../services/audio/pageSound.ts'

const levelEveryMs = 100

const followRouting = (inputKey: string) =>
  followAudioPlans(({ plans, devices, guests, ...mix }) =>
    configurePageSound(buildGuestAudioSinkPlan(Object.values(plans), inputKey, devices, guests[inputKey], mix)),
  )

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
    if (current) audioEngine.release(current)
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
      audioEngine.attachStream(stream, inputKey)
      returnAudio.setVoice(stream)
      stopConfiguration ??= followRouting(inputKey)
      levels ??= setInterval(() => {
        const peak = audioEngine.sourcePeakDbfs(inputKey)
        if (peak > -Infinity) reportLevel(peak)
      }, levelEveryMs)
      for (const track of tracks) track.addEventListener('ended', () => end(stream), { once: true })
      onChange()
    },
    drop(): void {
      if (current) end(current)
    },
    stop(): void {
      stopLevels()
      stopConfiguration?.()
      release()
    },
  }
}
