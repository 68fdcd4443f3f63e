import { useEffect, useState } from 'react'

/**
 * What `ask` answers; undefined until it has, and when it fails. A new function asks anew, and an answer that comes
 * after that is dropped. `keepsFormer` shows the last answer meanwhile.
 */
export function useAnswer<T>(ask: (() => Promise<T>) | null, { keepsFormer = false } = {}): T | undefined {
  const [answered, setAnswered] = useState<{ ask: unknown; answer: T } | null>(null)
  useEffect(() => {
    let isWanted = true
    ask?.().then(
      (answer) => isWanted && setAnswered({ ask, answer }),
      (error: unknown) => console.warn('[media] A list could not be read:', error),
    )
    return () => void (isWanted = false)
  }, [ask])
  return keepsFormer || answered?.ask === ask ? answered?.answer : undefined
}

/** As `useAnswer`, but not before the element that gets `place` has come near the eye: lists can be long. */
export function useAnswerWhenSeen<T>(ask: (() => Promise<T>) | null | undefined) {
  const [element, place] = useState<Element | null>(null)
  const [isSeen, setSeen] = useState(false)
  useEffect(() => {
    if (!element || isSeen) return undefined
    const watch = new IntersectionObserver((entries) => entries.some((one) => one.isIntersecting) && setSeen(true))
    watch.observe(element)
    return () => watch.disconnect()
  }, [element, isSeen])
  return [useAnswer(isSeen && ask ? ask : null, { keepsFormer: true }), place] as const
}
