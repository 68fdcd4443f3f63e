import type { ReturnAudioBlock } from '../../../bridge/areas/liveInputs.ts'
import { desktopApi } from '../../../bridge/contract.ts'
import { captureBlocks, ensureAudioWorkletModule, wireAudio, type AudioBlock } from '../audio/blockCapture.ts'
import playerAddress from './guestReturnPlayer.worklet.ts?worker&url'

export interface GuestReturnGraph {
  /** Carries the mix. */
  track: MediaStreamTrack | null
  play(block: ReturnAudioBlock): void
  clear(): void
  /** Of the guest; null ends it. */
  captureVoice(stream: MediaStream | null): void
  dispose(): void
}

/** `onVoice` hears the guest only in a page without a host. */
export async function buildGuestReturnGraph(onVoice: (block: AudioBlock) => void): Promise<GuestReturnGraph> {
  if (!('AudioContext' in globalThis)) throw new Error('this runtime has no Web Audio')
  const context = new AudioContext({ sampleRate: wireAudio.sampleRate, latencyHint: 'interactive' })
  try {
    await Promise.all([context.audioWorklet.addModule(playerAddress), ensureAudioWorkletModule(context)])
  } catch (error) {
    void context.close()
    throw error
  }
  const player = new AudioWorkletNode(context, 'hesk-guest-return-player', {
    numberOfInputs: 0,
    numberOfOutputs: 1,
    outputChannelCount: [wireAudio.channels],
  })
  const destination = new MediaStreamAudioDestinationNode(context)
  player.connect(destination)
  const resume = () => void context.resume().catch(() => {})
  resume()
  let endVoice = () => {}
  return {
    track: destination.stream.getAudioTracks()[0] ?? null,
    play({ producerId, noSamples, data }) {
      // A copy of its own, at the start of its memory, which the audio thread takes over.
      const { buffer } = data.slice()
      player.port.postMessage({ producerId, noSamples, data: buffer }, [buffer])
    },
    clear: () => player.port.postMessage({ clear: true }),
    captureVoice(stream) {
      endVoice()
      endVoice = () => {}
      if (!stream?.getAudioTracks().length) return
      const source = new MediaStreamAudioSourceNode(context, { mediaStream: stream })
      endVoice = captureBlocks(source, { member: desktopApi.guests.sendReturnAudio, onBlock: onVoice })
      resume()
    },
    dispose() {
      endVoice()
      player.disconnect()
      for (const track of destination.stream.getTracks()) track.stop()
      void context.close()
    },
  }
}
