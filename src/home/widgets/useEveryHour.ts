import { useEffect, useEffectEvent } from 'react'

const hourMs = 3_600_000

/** For what gets old on a computer that is left on: on Sunday, Home must not show the Sunday before. */
export function useEveryHour(run: () => void): void {
  const act = useEffectEvent(run)
  useEffect(() => {
    const timer = setInterval(() => act(), hourMs)
    return () => clearInterval(timer)
  }, [])
}
