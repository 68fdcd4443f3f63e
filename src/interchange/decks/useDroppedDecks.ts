import { useEffect } from 'react'
import { deckEndings, requestDeckImport, showsImportSheet, useImportRequest, type DeckKind } from './importRequest.ts'

function takeDeck(event: DragEvent): void {
  const { dataTransfer, target } = event
  // An open import dialog has a drop zone of its own.
  if (useImportRequest.getState().kind || showsImportSheet()) return
  for (const [kind, ending] of Object.entries(deckEndings)) {
    const file = Array.from(dataTransfer?.files ?? []).find(({ name }) => ending.test(name))
    if (!file) continue
    event.preventDefault()
    event.stopPropagation()
    // What lit up under the drag hears of no drop, and would stay lit.
    target?.dispatchEvent(new DragEvent('dragleave', { bubbles: true, dataTransfer }))
    return requestDeckImport(kind as DeckKind, file)
  }
}

/** While it is dragged a file has no name yet: all are let in, and none may be opened in place of the editor. */
function acceptFiles(event: DragEvent): void {
  if (event.dataTransfer?.types.includes('Files')) event.preventDefault()
}

/** A presentation of another program is imported wherever in the window it is dropped. */
export function useDroppedDecks(): void {
  useEffect(() => {
    const listening = new AbortController()
    const { signal } = listening
    addEventListener('drop', takeDeck, { capture: true, signal })
    addEventListener('dragover', acceptFiles, { signal })
    addEventListener('drop', acceptFiles, { signal })
    return () => listening.abort()
  }, [])
}
