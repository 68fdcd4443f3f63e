const healthCheckMs = 10_000

export interface Turn {
  /** False once another began: whatever this one still learns is not told. */
  isCurrent(): boolean
  after(delayMs: number, step: () => Promise<void>): void
}

/** A connection does one thing at a time. Beginning a turn ends the one before, with the timer that it waits for. */
export function createTurns(): () => Turn {
  let current: Turn
  let timer: ReturnType<typeof setTimeout> | undefined
  return () => {
    clearTimeout(timer)
    const turn: Turn = {
      isCurrent: () => current === turn,
      after(delayMs, step) {
        if (turn.isCurrent()) timer = setTimeout(() => void step(), delayMs)
      },
    }
    return (current = turn)
  }
}

/** Asks now and then, until the program doesn't answer. */
export function watchHealth(turn: Turn, probe: () => Promise<unknown>, onLost: () => void): void {
  turn.after(healthCheckMs, async () => {
    if (await probe()) watchHealth(turn, probe, onLost)
    else if (turn.isCurrent()) onLost()
  })
}
