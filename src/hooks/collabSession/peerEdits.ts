import type { WebsocketProvider } from 'y-websocket'
import type * as Y from 'yjs'
import { refreshStoreSlidesFromCollabDocument } from '../collabDocument/slideSync.ts'
import { saveState } from '../saving/saveState.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { watchPeerFields } from './peerFileFields.ts'

/** The layers on the canvas follow at once; reading all slides for each letter that a peer types would stop the window. */
const peerEditTiming = { refreshMs: 120 }

/** Brings what others do to a file into the store's slides, and has the host save it. */
export function watchPeerEdits(fileId: string, doc: Y.Doc, provider: WebsocketProvider): { stop(): void } {
  const fields = watchPeerFields(fileId, doc, provider)
  let timer: ReturnType<typeof setTimeout> | undefined
  const refresh = () => {
    clearTimeout(timer)
    timer = undefined
    refreshStoreSlidesFromCollabDocument(fileId)
    fields.take()
    useEditorStore.getState().triggerAutoSave()
  }
  const onUpdate = (_update: Uint8Array, origin: unknown) => {
    if (origin !== provider) return
    // At once: the window may close before the slides are read.
    saveState.markDirty(fileId)
    timer ??= setTimeout(refresh, peerEditTiming.refreshMs)
  }
  doc.on('update', onUpdate)
  return {
    stop() {
      doc.off('update', onUpdate)
      // A file that was closed must not come back into the store.
      if (timer && !doc.isDestroyed) refresh()
      else clearTimeout(timer)
      fields.stop()
    },
  }
}
