import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { HeskFile } from '../../../model/records.ts'
import { ovcRefreshFromSavedFile } from './deck.ts'

const { getState } = useEditorStore

/** On the canvas, or on the page of a song or document. */
function isTyping(): boolean {
  const { editorMode, isTextEditing } = getState()
  if (editorMode === 'design') return isTextEditing
  return editorMode === 'document' && Boolean(globalThis.document?.activeElement?.matches(':read-write'))
}

/** By file id. */
const held = new Map<string, HeskFile>()
let stopWaiting: (() => void) | null = null

const refresh = (fileId: string, content: HeskFile) =>
  void ovcRefreshFromSavedFile(fileId, content).catch((error: unknown) => {
    console.error('[ovc] The saved presentation could not be taken in:', error)
  })

async function sendWhenTyped(): Promise<void> {
  if (isTyping() || !stopWaiting) return
  stopWaiting()
  stopWaiting = null
  // The last letters are in no save yet; that one takes the place of what is held.
  await getState().flushAutoSaveNow()
  for (const [fileId, content] of Array.from(held)) refreshWhenTyped(fileId, content)
}

function waitForEndOfTyping(): () => void {
  const look = () => void setTimeout(() => void sendWhenTyped().catch(() => {}))
  const unsubscribe = useEditorStore.subscribe((state, before) => {
    if (state.isTextEditing !== before.isTextEditing || state.editorMode !== before.editorMode) look()
  })
  globalThis.document?.addEventListener('focusout', look)
  return () => {
    unsubscribe()
    globalThis.document?.removeEventListener('focusout', look)
  }
}

/** Saving goes on while somebody types, but the room gets the words only when they are finished. */
export function refreshWhenTyped(fileId: string, content: HeskFile): void {
  if (isTyping()) {
    held.set(fileId, content)
    stopWaiting ??= waitForEndOfTyping()
  } else {
    held.delete(fileId)
    refresh(fileId, content)
  }
}
