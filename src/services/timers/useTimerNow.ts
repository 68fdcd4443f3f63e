import { useEffect, useState } from 'react'
import { isTimerMoving, msToNextTimerTick, type LocalTimer } from './localTimer.ts'

/** The time; the caller is drawn anew whenever the display of one of these timers changes. */
export function useTimerNow(timers: readonly LocalTimer[]): number {
  const [now, setNow] = useState(Date.now)
  const waitMs = Math.min(...timers.filter(isTimerMoving).map((timer) => msToNextTimerTick(timer, now)))
  useEffect(() => {
    if (!Number.isFinite(waitMs)) return undefined
    const timer = setTimeout(() => setNow(Math.max(now + waitMs, Date.now())), now + waitMs - Date.now())
    return () => clearTimeout(timer)
  }, [now, waitMs])
  return now
}
