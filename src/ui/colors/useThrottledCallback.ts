import { useEffect, useRef } from 'react'

/** At once, then at most once in each interval; the last value always arrives. */
export function throttle<T>(callback: (value: T) => void, intervalMs: number) {
  let [calledAt, waiting, timer] = [
    -Infinity,
    null as { value: T } | null,
    0 as unknown as ReturnType<typeof setTimeout>,
  ]
  const pass = (value: T) => {
    clearTimeout(timer)
    waiting = null
    calledAt = performance.now()
    callback(value)
  }
  const flush = () => waiting && pass(waiting.value)
  const call = (value: T) => {
    const restMs = calledAt + intervalMs - performance.now()
    if (restMs <= 0) return pass(value)
    if (!waiting) timer = setTimeout(flush, restMs)
    waiting = { value }
  }
  return Object.assign(call, { flush })
}

export function useThrottledCallback<T>(callback: (value: T) => void, intervalMs = 33) {
  const latest = useRef(callback)
  const throttled = useRef<ReturnType<typeof throttle<T>> | null>(null)
  useEffect(() => {
    latest.current = callback
  })
  useEffect(() => {
    const own = throttle<T>((value) => latest.current(value), intervalMs)
    throttled.current = own
    return () => void own.flush()
  }, [intervalMs])
  return {
    call: (value: T) => throttled.current?.(value),
    flush: () => void throttled.current?.flush(),
  }
}
