const listeners = new Set<() => void>()

/** The page's road to the host broke and is being built anew. Pushes of that moment are lost: ask for what they told. */
export function onLinkBreak(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}
export const tellLinkBreak = (): void => listeners.forEach((listener) => listener())
