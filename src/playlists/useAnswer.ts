import { useEffect, useState } from 'react'

type Outcome<Value> = { value?: Value; error?: unknown }

/**
 * What `ask` answers, asked again whenever it is another function; an answer to an earlier one is never shown. Null
 * asks nothing.
 */
export function useAnswer<Value>(ask: (() => Promise<Value>) | null): Outcome<Value> & { isLoading: boolean } {
  const [answered, setAnswered] = useState<{ ask: unknown; outcome: Outcome<Value> } | null>(null)
  useEffect(() => {
    let isCurrent = true
    void ask?.().then(
      (value) => isCurrent && setAnswered({ ask, outcome: { value } }),
      (error: unknown) => isCurrent && setAnswered({ ask, outcome: { error: error ?? new Error() } }),
    )
    return () => {
      isCurrent = false
    }
  }, [ask])
  return answered?.ask === ask ? { ...answered.outcome, isLoading: false } : { isLoading: ask !== null }
}
