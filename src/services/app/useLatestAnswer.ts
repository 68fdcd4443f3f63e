import { useEffect, useEffectEvent, useState } from 'react'

interface Latest<Question, Answer> {
  /** What the answer is to: an older question until the newest is answered. */
  asked: Question | null
  answer: Answer | null
  error: unknown
  isPending: boolean
}

/** Asks once the question has stood still for a while, and drops answers to questions that are over. Null asks nothing. */
export function useLatestAnswer<Question, Answer>(
  question: Question | null,
  ask: (question: Question, isWanted: () => boolean) => Promise<Answer>,
  delayMs = 0,
): Latest<Question, Answer> {
  const none = { asked: null, answer: null, error: null }
  const [latest, setLatest] = useState<Omit<Latest<Question, Answer>, 'isPending'>>(none)
  const askNow = useEffectEvent(ask)
  useEffect(() => {
    if (question === null) return undefined
    let isWanted = true
    const timer = setTimeout(() => {
      askNow(question, () => isWanted).then(
        (answer) => isWanted && setLatest({ asked: question, answer, error: null }),
        (error: unknown) => isWanted && setLatest({ asked: question, answer: null, error }),
      )
    }, delayMs)
    return () => {
      isWanted = false
      clearTimeout(timer)
    }
  }, [question, delayMs])
  return question === null ? { ...none, isPending: false } : { ...latest, isPending: latest.asked !== question }
}
