import type { TriviaGamePhase } from '../../hooks/editorStore/audienceRecords.ts'

export interface TriviaGameState {
  phase: TriviaGamePhase
  countdownSecondsLeft: number
  isPaused: boolean
}
interface RunnerOptions {
  getCountdownSeconds: () => number
  onCountdownElapsed: () => void
  /** Takes the game one step further: to the next phase or question. */
  advance: () => void
  /** The time until the next step; null when the operator takes it. */
  readHandoff: () => number | null
  onPhaseChange: (state: TriviaGameState) => void
}
const idle: TriviaGameState = { phase: 'idle', countdownSecondsLeft: 0, isPaused: false }

/** Counts down to the first question, and hands over from each step to the next. */
export class TriviaGameRunner {
  private readonly options: RunnerOptions
  private state = idle
  /** The one thing that is to happen next. While the game is paused it has no timer. */
  private waiting: {
    armedDelayMs: number
    armedAt: number
    act: () => void
    timer?: ReturnType<typeof setTimeout>
  } | null = null

  constructor(options: RunnerOptions) {
    this.options = options
  }
  getState = (): TriviaGameState => this.state

  start(): void {
    if (this.state.phase === 'idle') this.runCountdown(Math.max(0, Math.round(this.options.getCountdownSeconds())))
  }
  /** After every step. A new step replaces what was left of the one before, also during a pause. */
  reschedule(): void {
    if (this.state.phase !== 'live') return
    const delayMs = this.options.readHandoff()
    if (delayMs === null) this.cancel()
    else this.wait(delayMs, this.options.advance)
  }
  next(): void {
    if (this.state.phase === 'countdown') return this.runCountdown(0)
    if (this.state.phase !== 'live') return
    this.cancel()
    this.options.advance()
  }
  pause(): void {
    if (this.state.isPaused || !['countdown', 'live'].includes(this.state.phase)) return
    this.applyLifecycle({ isPaused: true })
    if (!this.waiting) return
    const pausedRemainingMs = Math.max(0, this.waiting.armedDelayMs - (Date.now() - this.waiting.armedAt))
    this.wait(pausedRemainingMs, this.waiting.act)
  }
  resume(): void {
    if (!this.state.isPaused) return
    this.applyLifecycle({ isPaused: false })
    if (this.waiting) this.wait(this.waiting.armedDelayMs, this.waiting.act)
  }
  gameFinal(): void {
    if (this.state.phase !== 'live') return
    this.cancel()
    this.applyLifecycle({ ...idle, phase: 'complete' })
  }
  gameInterrupted(): void {
    if (this.state.phase === 'live') this.reset()
  }
  reset(): void {
    this.cancel()
    if (this.state.phase !== 'idle') this.applyLifecycle(idle)
  }

  private runCountdown(secondsLeft: number): void {
    this.cancel()
    this.applyLifecycle({ phase: secondsLeft > 0 ? 'countdown' : 'live', countdownSecondsLeft: secondsLeft })
    if (secondsLeft > 0) this.wait(1000, () => this.runCountdown(secondsLeft - 1))
    else this.options.onCountdownElapsed()
  }
  private wait(leftMs: number, act: () => void): void {
    this.cancel()
    const fire = () => {
      this.waiting = null
      act()
    }
    this.waiting = {
      armedDelayMs: leftMs,
      armedAt: Date.now(),
      act,
      ...(!this.state.isPaused && { timer: setTimeout(fire, leftMs) }),
    }
  }
  private cancel(): void {
    clearTimeout(this.waiting?.timer)
    this.waiting = null
  }
  private applyLifecycle(changed: Partial<TriviaGameState>): void {
    this.state = { ...this.state, ...changed }
    this.options.onPhaseChange(this.state)
  }
}
