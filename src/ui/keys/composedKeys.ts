/**
 * While an input method (Japanese, Chinese) makes a word, the keys are its own: Enter ends the word, and not the name
 * that is being typed; Escape and the arrows go through its suggestions.
 */
export function leaveKeysToInputMethod(page: Window): void {
  const keep = (event: KeyboardEvent) => {
    if (event.isComposing && (event.target as Element).matches('input, textarea')) event.stopPropagation()
  }
  page.addEventListener('keydown', keep, true)
}
