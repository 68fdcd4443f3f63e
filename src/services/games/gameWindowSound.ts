import { audioEngine } from '../audio/AudioEngine.ts'
import { gameAudioSourceId } from '../audio/audioRoutes.ts'

export interface GameWindowSound {
  setMuted(isMuted: boolean): void
  stop(): void
}

/** What a game plays by itself, beside its cues, joins the mix too. Null when its window can't be listened to. */
export async function tapGameWindowSound(source: string): Promise<GameWindowSound | null> {
  const { game } = globalThis.desktopAPI!.liveInputs
  const release = () => void game.releaseAudio(source).catch(() => {})
  try {
    const chromeMediaSourceId = await game.audioSource(source)
    if (!chromeMediaSourceId) return null
    const audio = { mandatory: { chromeMediaSource: 'tab', chromeMediaSourceId } } as MediaTrackConstraints
    const stream = await navigator.mediaDevices.getUserMedia({ audio, video: false })
    const track = stream.getAudioTracks()[0]!
    audioEngine.attachStream(stream, gameAudioSourceId)
    return {
      setMuted: (isMuted) => void (track.enabled = !isMuted),
      stop() {
        audioEngine.release(stream)
        track.stop()
        release()
      },
    }
  } catch (error) {
    console.warn("[crowdGame] the game window's own sound is not in the mix:", error)
    release()
    return null
  }
}
