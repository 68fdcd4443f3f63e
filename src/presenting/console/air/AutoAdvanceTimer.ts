export interface AutoAdvanceInput {
  enabled: boolean
  intervalMs: number
  loopAtEnd: boolean
  slideCount: number
  currentIndex: number
  /** The slide's own time on screen. */
  currentDwellMs?: number
  currentMode?: 'afterVideo'
}
export interface AutoAdvancePlan {
  action: 'advance' | 'stop'
  nextIndex: number
  delayMs: number
}

/** Where a presentation goes by itself, and when; null when it stays. */
export function planAutoAdvance(input: AutoAdvanceInput): AutoAdvancePlan | null {
  const { enabled, intervalMs, loopAtEnd, slideCount, currentIndex, currentDwellMs = 0 } = input
  const delayMs = currentDwellMs > 0 ? currentDwellMs : intervalMs
  if (!enabled || slideCount <= 1 || !(delayMs > 0)) return null
  if (currentIndex < slideCount - 1) return { action: 'advance', nextIndex: currentIndex + 1, delayMs }
  if (loopAtEnd) return { action: 'advance', nextIndex: 0, delayMs }
  return { action: 'stop', nextIndex: currentIndex, delayMs }
}

export interface AutoAdvanceOptions {
  read(): AutoAdvanceInput | null
  /** Epoch milliseconds of the next advance; null when none is planned. */
  onSchedule(at: number | null): void
  advance(index: number): void
  onArmed?(input: AutoAdvanceInput): void
  now?(): number
  setTimer?(run: () => void, ms: number): unknown
  clearTimer?(timer: never): void
}

export class AutoAdvanceTimer {
  private readonly options: Required<AutoAdvanceOptions>
  private timer: unknown = null

  constructor(options: AutoAdvanceOptions) {
    this.options = {
      onArmed: () => {},
      now: () => Date.now(),
      setTimer: (run, ms) => setTimeout(run, ms),
      clearTimer: (timer) => clearTimeout(timer),
      ...options,
    }
  }

  reschedule(): void {
    this.dispose()
    const { read, onArmed, onSchedule, now, setTimer, advance } = this.options
    const input = read()
    if (input) onArmed(input)
    const plan = input && input.currentMode !== 'afterVideo' ? planAutoAdvance(input) : null
    if (plan?.action !== 'advance') return onSchedule(null)
    onSchedule(now() + plan.delayMs)
    this.timer = setTimer(() => {
      this.timer = null
      advance(plan.nextIndex)
    }, plan.delayMs)
  }
  notifyVideoEnded(): void {
    const { read, onSchedule, advance } = this.options
    const input = read()
    const plan = input && planAutoAdvance(input)
    this.dispose()
    if (plan?.action === 'advance') advance(plan.nextIndex)
    else onSchedule(null)
  }
  stop(): void {
    this.dispose()
    this.options.onSchedule(null)
  }
  dispose(): void {
    if (this.timer !== null) this.options.clearTimer(this.timer as never)
    this.timer = null
  }
}
