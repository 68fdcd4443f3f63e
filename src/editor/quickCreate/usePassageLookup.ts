import { useEffect, useMemo, useState } from 'react'
import type { ScripturePassage } from '../../content/scripture/passages.ts'
import { parsePassageReference } from '../../content/scripture/references.ts'
import {
  chosenTranslation,
  lookupScripturePassage,
  rememberTranslation,
} from '../../services/scripture/scriptureService.ts'
import { useLatestAnswer } from '../../services/app/useLatestAnswer.ts'

export interface PassageLookup {
  /** Of the reference as it stands now. */
  passage: ScripturePassage | null
  error: string | null
  isPending: boolean
  translation: string | null
  setTranslation: (code: string) => void
  /** Without waiting for a pause, and again after a failure. */
  askNow: () => void
}
const lookupDelayMs = 450

export function usePassageLookup(reference: string): PassageLookup {
  const [translation, setTranslation] = useState<string | null>(null)
  const [urged, setUrged] = useState<{ reference: string } | null>(null)
  useEffect(() => void chosenTranslation().then((code) => setTranslation((chosen) => chosen ?? code)), [])
  const question = useMemo(
    () => (translation && parsePassageReference(reference) ? { reference, translation, urged } : null),
    [reference, translation, urged],
  )
  const delayMs = urged?.reference === reference ? 0 : lookupDelayMs
  const ask = (asked: NonNullable<typeof question>) => lookupScripturePassage(asked.reference, asked.translation)
  const { answer, error, isPending } = useLatestAnswer(question, ask, delayMs)
  const message = (error instanceof Error && error.message) || `Could not look up “${reference.trim()}”.`
  return {
    passage: isPending ? null : answer,
    error: error && !isPending ? message : null,
    isPending,
    translation,
    setTranslation(code) {
      setTranslation(code)
      rememberTranslation(code)
    },
    askNow: () => setUrged({ reference }),
  }
}
