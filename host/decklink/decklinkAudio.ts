import type { SendAudio } from '../audio/ndiAudioWire.ts'
import type { DecklinkBridge } from './decklinkAddon.ts'

const DECKLINK_AUDIO_SAMPLE_RATE = 48_000
const LOG_EVERY_FAILURES = 500

/** Nothing where the card can't carry sound: the picture goes on without. */
export function enableDecklinkAudio(card: DecklinkBridge, id: number): SendAudio | undefined {
  if (!card.enableAudio || !card.scheduleAudio) {
    console.warn('[decklink] this addon build has no embedded audio — rebuild it to get sound; picture unaffected')
    return undefined
  }
  try {
    card.enableAudio(id)
  } catch (error) {
    console.warn('[decklink] embedded audio could not start on this output; picture unaffected:', error)
    return undefined
  }
  let rejected = 0
  return ({ sampleRate, data, noChannels, noSamples }) => {
    if (sampleRate !== DECKLINK_AUDIO_SAMPLE_RATE) return void (rejected += 1)
    try {
      card.scheduleAudio!(id, data, noChannels, noSamples)
    } catch (error) {
      if (rejected++ % LOG_EVERY_FAILURES === 0) console.warn('[decklink] audio block rejected:', error)
    }
  }
}
