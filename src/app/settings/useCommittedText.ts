import { useRef, useState, type KeyboardEvent } from 'react'

/** A text field that saves when it is left: Enter leaves it, Escape takes back what was typed. */
export function useCommittedText(committed: string, commit: (text: string) => unknown) {
  /** Null while nobody types. */
  const [typed, setTyped] = useState<string | null>(null)
  const isCancelled = useRef(false)
  return {
    value: typed ?? committed,
    onChange: (event: { target: { value: string } }) => setTyped(event.target.value),
    onBlur: () => {
      const text = isCancelled.current ? null : typed
      isCancelled.current = false
      setTyped(null)
      if (text !== null && text.trim() !== committed) commit(text.trim())
    },
    onKeyDown: (event: KeyboardEvent<HTMLElement>) => {
      if (event.key !== 'Enter' && event.key !== 'Escape') return
      isCancelled.current = event.key === 'Escape'
      // The dialog around the field would close.
      event.stopPropagation()
      ;(event.target as HTMLElement).blur()
    },
  }
}
