import type { SoundKitName } from '../../content/games/catalogue.ts'
import { audioEngine } from '../audio/AudioEngine.ts'
import { gameAudioSourceId } from '../audio/audioRoutes.ts'
import { createSoundKit } from './soundKits.ts'

/** A game that floods the console with cues must not slow it down. A roll is hundreds of sounds. */
const BUDGET_PER_SECOND = 60
const costOf = (cue: string) => (cue === 'drumroll' ? 30 : 1)

/** Plays one game's cues wherever the slides' sound goes. Null where there is no sound at all. */
export function createGameSoundPlayer(kitName: SoundKitName) {
  const context = audioEngine.available ? audioEngine.context() : null
  if (!context) return null
  const [level, bus] = [new GainNode(context), context.createMediaStreamDestination()]
  level.connect(bus)
  audioEngine.attachStream(bus.stream, gameAudioSourceId)
  const { cues, stop } = createSoundKit(kitName, level)
  const mutes = { operator: false, game: false }
  const mute = (by: keyof typeof mutes, isMuted: boolean) => {
    mutes[by] = isMuted
    level.gain.setTargetAtTime(mutes.operator || mutes.game ? 0 : 1, context.currentTime, 0.03)
  }
  let budget = { second: 0, spent: 0 }
  return {
    setMuted: (isMuted: boolean): void => mute('operator', isMuted),
    play(cue: string, args: unknown[]): void {
      const second = Math.floor(performance.now() / 1000)
      if (budget.second !== second) budget = { second, spent: 0 }
      if (cue === 'toggleMute') return mute('game', !mutes.game)
      if (!Object.hasOwn(cues, cue) || (!cue.startsWith('stop') && budget.spent >= BUDGET_PER_SECOND)) return
      budget.spent += costOf(cue)
      cues[cue]!(...args)
    },
    end(): void {
      stop?.()
      level.disconnect()
      audioEngine.release(bus.stream)
    },
  }
}
